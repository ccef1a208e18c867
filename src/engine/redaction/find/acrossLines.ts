// Finds the numbers and addresses that a line's end divides, as in a narrow column.
import type { LineRange } from '../../../shared/operations/redact';

/** Without white space at its ends. */
export interface LineMatch extends LineRange {
  label: string;
}

/** Of each line, in UTF-16 units. No number and hardly an address is longer. */
const LOOKS_AT = 80;
/** An address may be divided there, which takes no blank away. But one of the web ends before "@name". */
const isWithinWord = (before: string, after: string) =>
  /[\p{L}\p{N}]-$|@$/u.test(before.trimEnd()) || (/^\s*@/.test(after) && !/:\/\/\S*\s*$/.test(before));

/**
 * Each gives a match on both lines. Shorter ones of another kind give way to it, and it to those of its own: but not to the end of an
 * address that begins on the line before.
 */
export function withThoseAcrossLines(found: LineMatch[], texts: string[], search: (text: string) => LineMatch[]): LineMatch[] {
  const divided = texts.slice(1).flatMap((second, line) => matchesAcross(texts[line]!, second, line, search));
  const isEndOf = ([{ line }, end]: [LineMatch, LineMatch], match: LineMatch) =>
    isWithinWord(texts[line]!, texts[line + 1]!) && match.line === end.line && match.start === end.start && match.end === end.end;
  const added = divided.filter(
    parts => !found.some(match => parts.some(part => meet(part, match) && part.label === match.label) && !isEndOf(parts, match)),
  );
  if (!added.length) return found;
  const parts = added.flat();
  const others = found.filter(match => !parts.some(part => meet(part, match)));
  return [...others, ...parts].sort((a, b) => a.line - b.line || a.start - b.start);
}

function matchesAcross(
  first: string,
  second: string,
  line: number,
  search: (text: string) => LineMatch[],
): [LineMatch, LineMatch][] {
  const end = first.trimEnd().length;
  const start = second.length - second.trimStart().length;
  const from = Math.max(0, end - LOOKS_AT);
  const before = first.slice(from, end) + (isWithinWord(first, second) ? '' : ' ');
  return search(before + second.slice(start, start + LOOKS_AT))
    .filter(match => match.start < end - from && match.end > before.length && (match.start > 0 || from === 0))
    .map(match => [
      { ...match, line, start: from + match.start, end },
      { ...match, line: line + 1, start, end: start + match.end - before.length },
    ]);
}

export function meet(a: LineMatch, b: LineMatch): boolean {
  return a.line === b.line && a.start < b.end && b.start < a.end;
}
