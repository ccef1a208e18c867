// Turns what the user asks for into a search of one page's lines.
import { messageOf } from '../../../shared/errorCodes';
import type { TextLine } from '../../../shared/operations/core';
import { SPELLED_OTHERWISE, type FindSpec } from '../../../shared/operations/redact';
import { PRESETS, type PresetId } from '../../../shared/redactionPresets';
import { findText, LINE_END, type FindOptions, type Letter } from '../../search/findText';
import { withPlainFigures } from '../../search/foldText';
import { endOf, orderReadOn, readsOnElsewhere } from '../../search/readOn';
import { findOtherwise } from '../../search/spelledOtherwise';
import { isBlank } from '../textLines';
import { meet, withThoseAcrossLines, type LineMatch } from './acrossLines';
import { matchesOf } from './matchRule';
import { RULES, RULES_ACROSS_LINES, type Rule } from './presetRules';

/** Answers in the order of the lines, and within each from its start. Matches never overlap. */
export type PageSearch = (lines: TextLine[]) => LineMatch[];

type LabelledRule = Rule & { label: string };

class FindSpecError extends Error {}

export function compileSpec(spec: FindSpec): PageSearch {
  if (spec.kind === 'literal') {
    if (isBlank(spec.query)) throw new FindSpecError('Enter text to find.');
    return lines => matchTyped(lines, spec.query, spec);
  }
  if (spec.kind === 'regex') {
    const rule = patternRule(spec.pattern, spec.caseSensitive);
    return searchIn([rule], [rule]);
  }
  const plain = searchIn(presetRules(spec.presets, RULES), presetRules(spec.presets, RULES_ACROSS_LINES));
  return lines => plain(lines.map(line => ({ ...line, text: inPlainSigns(line.text) })));
}

function searchIn(rules: LabelledRule[], rulesAcross: LabelledRule[]): PageSearch {
  return lines => {
    const texts = lines.map(({ text }) => text);
    const found = texts.flatMap((text, line) => matchLine(text, line, rules));
    return withThoseAcrossLines(found, texts, text => matchLine(text, 0, rulesAcross));
  };
}

/** Numbers are kept together with blanks and hyphens of many kinds, and have other digits in Iran or Japan. Every unit keeps its place. */
function inPlainSigns(text: string): string {
  return withPlainFigures(text)
    .replace(/[\uff01-\uff5e]/g, wide => wide.normalize('NFKC'))
    .replace(/\s/g, ' ')
    .replace(/[\u00ad\u2010-\u2015\u2212]/g, '-');
}

function patternRule(pattern: string, caseSensitive = false): LabelledRule {
  if (!pattern) throw new FindSpecError('Enter a pattern.');
  let complaint = '';
  // The strict syntax refuses much that people write, such as "\-".
  for (const syntax of ['u', '']) {
    try {
      return { expression: new RegExp(pattern, `g${caseSensitive ? '' : 'i'}${syntax}`), label: 'Pattern' };
    } catch (error) {
      complaint = messageOf(error).replace(/^Invalid regular expression: \/.*\/\w*: /s, '');
    }
  }
  throw new FindSpecError(`The pattern is not valid: ${complaint}`);
}

function presetRules(ids: PresetId[], table: Partial<Record<PresetId, Rule[]>>): LabelledRule[] {
  const presets = ids.flatMap(id => PRESETS.filter(preset => preset.id === id));
  if (!presets.length) throw new FindSpecError('Choose at least one kind of information.');
  return presets.flatMap(({ id, label }) => (table[id] ?? []).map(rule => ({ ...rule, label })));
}

/** A match within another is dropped, and of equal ones that of the later rule. Those that overlap in part become one. */
function matchLine(text: string, line: number, rules: LabelledRule[]): LineMatch[] {
  const found: LineMatch[] = [];
  for (const rule of rules) {
    for (const { index, 0: piece } of matchesOf(rule, text)) {
      const range = trimmed(text, index, index + piece.length);
      if (range) found.push({ line, ...range, label: rule.label });
    }
  }
  const kept: LineMatch[] = [];
  for (const match of found.sort((a, b) => a.start - b.start || b.end - a.end)) {
    const last = kept.at(-1);
    if (!last || match.start >= last.end) kept.push(match);
    else last.end = Math.max(last.end, match.end);
  }
  return kept;
}

/**
 * As Find does it: also across the ends of lines, which gives a match on each of them. What stands there as typed comes before what is
 * spelled otherwise, whichever order of the lines shows it.
 */
function matchTyped(lines: TextLine[], query: string, options: FindOptions): LineMatch[] {
  const asListed = matchesInOrder(lines, [...lines.keys()], query, options);
  const elsewhere = matchesInOrder(lines, orderReadOn(lines), query, options).filter(readsOnElsewhere);
  if (!elsewhere.length) return asListed.flat();
  const isAsTyped = ([part]: LineMatch[]) => part?.label !== SPELLED_OTHERWISE;
  const found = asListed.filter(isAsTyped).flat();
  const isNew = (part: LineMatch) => !found.some(match => meet(match, part));
  found.push(...elsewhere.filter(isAsTyped).flat().filter(isNew));
  for (const match of [...asListed, ...elsewhere]) if (!isAsTyped(match) && match.every(isNew)) found.push(...match);
  return found.sort((a, b) => a.line - b.line || a.start - b.start);
}

/** Of each match, its parts on the lines that it covers. */
function matchesInOrder(lines: TextLine[], order: number[], query: string, options: FindOptions): LineMatch[][] {
  const letters: (Letter & { line: number; start: number })[] = [];
  for (const [place, line] of order.entries()) {
    let start = 0;
    for (const { c, isDoubtful, isRaised, isInvisible } of lines[line]!.chars) {
      letters.push({ c, isDoubtful, isRaised, isInvisible, line, start });
      start += c.length;
    }
    const next = lines[order[place + 1] ?? -1];
    letters.push({ ...endOf(lines[line]!, next), line, start });
  }
  const asTyped = findText(letters, query, options);
  const otherwise = findOtherwise(letters, query, options, asTyped);
  return [...asTyped, ...otherwise].map(({ first, last }, place) => {
    if (goesOn(query[0], letters[first - 1]?.c) || goesOn(query.at(-1), letters[last + 1]?.c)) return [];
    const found = letters.slice(first, last + 1).filter(({ c }) => c !== LINE_END);
    const ends = found.filter(({ line }, at) => line !== found[at + 1]?.line);
    return ends.flatMap(({ line, start, c }) => {
      const range = trimmed(lines[line]!.text, found.find(letter => letter.line === line)!.start, start + c.length);
      return range ? [{ line, ...range, label: place < asTyped.length ? query : SPELLED_OTHERWISE }] : [];
    });
  });
}

/**
 * Find overlooks spaces at the ends of a query. Here they mean that the word ends there: before a comma, too, since many programs
 * copy a blank along with a word.
 */
function goesOn(endOfQuery = '', neighbour = ''): boolean {
  return isBlank(endOfQuery) && /[\p{L}\p{M}\p{N}]/u.test(neighbour);
}

function trimmed(text: string, from: number, to: number): { start: number; end: number } | undefined {
  const piece = text.slice(from, to);
  const start = from + piece.length - piece.trimStart().length;
  return isBlank(piece) ? undefined : { start, end: from + piece.trimEnd().length };
}
