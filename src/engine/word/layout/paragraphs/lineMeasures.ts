// Measures of lines and paragraphs in their reading direction, and the making of a paragraph from lines.
import type { Alignment } from '../../../../shared/text/paragraphs';
import type { WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { boxAround, type Boxed } from '../../../base/boxes';
import { stretches } from '../../../base/groups';
import { commonest, toHalfPoints } from '../../../base/numbers';
import type { Rule } from '../../../drawn/drawing';
import { hasInk, runsOf } from '../../measures/texts';
import type { NextId } from '../../scan/primitives';

/** In points: the letters of a tight cell may touch its line. */
const RULE_REACH = 2;

/** Places along the reading direction: a larger one lies further on, also where the text reads from the right. */
export const startOf = ({ bbox }: Boxed, rtl: boolean) => (rtl ? -bbox[2] : bbox[0]);
export const endOf = ({ bbox }: Boxed, rtl: boolean) => (rtl ? -bbox[0] : bbox[2]);
export const startAligned = (rtl: boolean): Alignment => (rtl ? 'right' : 'left');
export const farAligned = (rtl: boolean): Alignment => (rtl ? 'left' : 'right');

export const lineSize = ({ runs }: WordLine) => runs.reduce((size, run) => Math.max(size, run.size), 0);
export const byBaseline = (a: WordLine, b: WordLine) => a.baseline - b.baseline;
export const meanStep = (lines: readonly WordLine[]) => (lines.at(-1)!.baseline - lines[0]!.baseline) / (lines.length - 1);

/** Level text of the page itself. */
export const isPlainText = ({ lines, rule, field, turned }: WordParagraph) => lines.length > 0 && !rule && !field && !turned;

export function remake(source: WordParagraph, lines: WordLine[], id: number): WordParagraph {
  const bbox = boxAround(lines);
  const made = { ...source, id, lines, bbox };
  if (made.numberStop !== undefined) made.numberStop += source.bbox[0] - bbox[0];
  if (lines.length === 1 && source.lines.length > 1) made.align = startAligned(source.rtl);
  if (lines[0] !== source.lines[0]) {
    delete made.numberStop;
    delete made.marker;
    if (made.hang !== undefined) delete made.tabs;
    delete made.hang;
  }
  return made;
}

/** The same paragraph, with what `change` makes of each line. */
export function withLines(paragraph: WordParagraph, change: (line: WordLine) => WordLine): WordParagraph {
  const lines = paragraph.lines.map(change);
  return lines.every((line, index) => line === paragraph.lines[index]) ? paragraph : { ...paragraph, lines };
}

/** What is left of the paragraphs without these lines. */
export function withoutLines(paragraphs: WordParagraph[], gone: ReadonlySet<object>, nextId: NextId): WordParagraph[] {
  return paragraphs.flatMap(paragraph => {
    const lines = paragraph.lines.filter(line => !gone.has(line));
    if (lines.length === paragraph.lines.length) return paragraph;
    return lines.length ? remake(paragraph, lines, nextId()) : [];
  });
}

/** For a part of a table's column, whose leading is still the step between the rows. */
export function withOwnLeading(part: WordParagraph): WordParagraph {
  return part.lines.length > 1 ? { ...part, leading: meanStep(part.lines) } : part;
}

/** Cuts before each line for which `cutsBefore` holds. A single line is not justified; other alignments stay. */
export function cutParagraph(
  source: WordParagraph,
  cutsBefore: (line: WordLine, above: WordLine, index: number) => boolean,
  nextId: NextId,
): WordParagraph[] {
  const parts = stretches(source.lines, (line, part, index) => !cutsBefore(line, part.at(-1)!, index));
  if (parts.length <= 1) return [source];
  return parts.map(lines => ({
    ...remake(source, lines, nextId()),
    align: lines.length === 1 && source.align === 'justified' ? startAligned(source.rtl) : source.align,
  }));
}

/** Whether an upright line parts two pieces of text that stand level, as cells. */
export function isRuledBetween(before: WordLine, after: WordLine, rules: Rule[]): boolean {
  const [from, to] = [before.bbox[2] - RULE_REACH, after.bbox[0] + RULE_REACH];
  return rules.some(({ vertical, x0, y0, y1 }) => vertical && x0 > from && x0 < to && y0 < after.baseline && y1 > after.bbox[1]);
}

export function bodySize(paragraphs: WordParagraph[]): number {
  const sizeOf = (run: WordRun) => toHalfPoints(run.size);
  const main = commonest(paragraphs.flatMap(runsOf), sizeOf, run => run.text.length);
  return main ? sizeOf(main) : 11;
}

function wordWidth({ runs, rtl }: WordLine): number | undefined {
  const run = runs.find(hasInk);
  if (!run) return undefined;
  const letters = [...run.text];
  const from = letters.findIndex(letter => /\S/.test(letter));
  const space = letters.findIndex((letter, index) => index > from && /\s/.test(letter));
  const to = space < 0 ? letters.length : space;
  if (!rtl && run.xs?.length === letters.length) return (run.xs[to] ?? run.x1) - run.xs[from]!;
  return ((run.x1 - run.x0) * (to - from)) / letters.length;
}

/** How many ems would be left of `room` behind `line`, had the first word of `next` been set there. */
export function emsToSpare(room: number, line: WordLine, next: WordLine): number | undefined {
  const word = wordWidth(next);
  return word === undefined ? undefined : (room - word) / lineSize(line) - 0.28;
}
