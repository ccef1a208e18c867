// Finds what one rule looks for in a line. A number is often followed by another one, which the pattern then takes for its end.
import type { Rule } from './presetRules';

const MOST_MATCHES_A_LINE = 2000;
const ALPHANUMERIC = /[\p{L}\p{N}]/u;
/** How far back a rule looks, in UTF-16 units. */
const LOOKS_BACK = 2;

export function matchesOf(rule: Rule, line: string): RegExpExecArray[] {
  const text = rule.without?.reduce((rest, other) => withoutMatches(other, rest), line) ?? line;
  const search = new RegExp(rule.expression);
  const readings: Readings = new Map();
  const found: RegExpExecArray[] = [];
  for (let count = 0, match = search.exec(text); match && count < MOST_MATCHES_A_LINE; match = search.exec(text)) {
    const accepted = rule.isValid ? readAt(rule, text, match.index, readings) : match;
    if (accepted && accepted[0]) {
      count++;
      found.push(accepted);
      search.lastIndex = accepted.index + accepted[0].length;
    } else search.lastIndex = match.index + 1;
  }
  return found;
}

/** By its start, the match that is accepted there, if any. */
type Readings = Map<number, RegExpExecArray | undefined>;

/** The longest match from `start` on, or else a shorter one that ends with a word: best where the next one begins. */
function readAt(rule: Rule, text: string, start: number, readings: Readings): RegExpExecArray | undefined {
  if (readings.has(start)) return readings.get(start);
  readings.set(start, undefined);
  const longest = matchBetween(rule, text, start, text.length);
  let accepted = longest && isAccepted(rule, longest) ? longest : undefined;
  if (longest && !accepted) {
    const shorter = wordEnds(text, start, start + longest[0].length)
      .map(end => matchBetween(rule, text, start, end))
      .filter(match => match !== undefined && isAccepted(rule, match));
    accepted = shorter.find(match => readAt(rule, text, nextWord(text, match!), readings)) ?? shorter[0];
  }
  readings.set(start, accepted);
  return accepted;
}

const isAccepted = ({ isValid }: Rule, match: RegExpExecArray) => isValid?.(match[0].trim(), match) !== false;

function nextWord(text: string, { index, 0: piece }: RegExpExecArray): number {
  const end = index + piece.length;
  return end + text.slice(end).search(/\S|$/);
}

/** The last first. */
function wordEnds(text: string, start: number, before: number): number[] {
  const ends: number[] = [];
  for (let end = before - 1; end > start; end--) {
    if (ALPHANUMERIC.test(text[end - 1]!) && !ALPHANUMERIC.test(text[end]!)) ends.push(end);
  }
  return ends;
}

function matchBetween({ expression }: Rule, text: string, start: number, end: number): RegExpExecArray | undefined {
  const from = Math.max(0, start - LOOKS_BACK);
  const here = new RegExp(expression, expression.flags.replace('g', 'y'));
  here.lastIndex = start - from;
  const match = here.exec(text.slice(from, end));
  if (!match || (end < text.length && from + here.lastIndex !== end)) return undefined;
  match.index = start;
  return match;
}

/** Letters take their places, so that nothing begins or ends beside them. */
function withoutMatches(rule: Rule, text: string): string {
  let rest = text;
  for (const { index, 0: piece } of matchesOf(rule, text)) {
    rest = rest.slice(0, index) + 'x'.repeat(piece.length) + rest.slice(index + piece.length);
  }
  return rest;
}
