// Joins paragraphs of which one goes on in the other.
import type { WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { overlap, overlapX, width } from '../../measures/boxes';
import { joinPairs } from '../../measures/groups';
import { isNear, largest, spread, toHalfPoints } from '../../measures/numbers';
import { hasInk, lineText } from '../../measures/texts';
import type { NextId, Rule } from '../../scan/primitives';
import { readNumber } from '../lists/readNumber';
import { ownedLines, type OwnedLine } from '../pageWork';
import {
  byBaseline,
  emsToSpare,
  endOf,
  isPlainText,
  lineSize,
  lookKey,
  meanStep,
  remake,
  startAligned,
  startOf,
} from './lineMeasures';

/** In text sizes. */
const NARROWEST_COLUMN = 12;

const isUsable = (paragraph: WordParagraph) => isPlainText(paragraph) && !paragraph.side && paragraph.align !== 'centre';

export function joinLines(paragraphs: WordParagraph[], rules: Rule[], nextId: NextId): WordParagraph[] {
  const all = ownedLines(paragraphs);
  const owners = new Map(all.map(({ line, paragraph }) => [line, paragraph]));
  const pitches = pitchesOf(all.map(({ line }) => line));

  /** Beside the cells of a table's row, that is. Another column of running text says nothing about this one. */
  const standsBesideOthers = (own: WordLine) =>
    all.some(
      ({ line, paragraph }) =>
        Math.abs(line.baseline - own.baseline) < 2 &&
        paragraph !== owners.get(own) &&
        !overlapX(line.bbox, own.bbox) &&
        columnEnd(line, paragraph.rtl, all) - startOf(line, paragraph.rtl) < NARROWEST_COLUMN * lineSize(line),
    );

  function goesOn(above: WordParagraph, below: WordParagraph): boolean {
    const last = above.lines.at(-1)!;
    const first = below.lines[0]!;
    const drop = first.baseline - last.baseline;
    if (drop <= 0) return false;
    const size = lineSize(last);
    if (drop <= 0.8 * size || drop > 3 * size + 0.5) return false;
    const step = pitches.get(toHalfPoints(size));
    if (step === undefined || step > 2.4 * size || drop > 1.08 * step + 0.5) return false;

    const { rtl } = above;
    const start = above.hang ?? startOf(above.lines[1] ?? last, rtl);
    const indent = start - startOf(first, rtl);
    if (Math.abs(indent) > 2 && !(above.lines.length === 1 && above.hang === undefined && indent > 0 && indent <= 4 * size))
      return false;
    if (!isNear(lineSize(first), size, 0.3) || lookKey(first.runs.find(hasInk)) !== lookKey(last.runs.findLast(hasInk)))
      return false;
    if (startsItem(first) || standsBesideOthers(last) || standsBesideOthers(first)) return false;

    const end = columnEnd(above.hang === undefined ? last : first, rtl, all);
    if (end - start < NARROWEST_COLUMN * size || (emsToSpare(end - endOf(last, rtl), last, first) ?? 0) > 0.5) return false;
    return !isParted(above, below, rules, all);
  }

  const join = (above: WordParagraph, below: WordParagraph) =>
    above.rtl === below.rtl && isUsable(above) && isUsable(below) && goesOn(above, below)
      ? joined(above, below, nextId())
      : undefined;
  return joinPairs(paragraphs, join, 'any order');
}

function startsItem(line: WordLine): boolean {
  const text = lineText(line).trim();
  return readNumber(text) !== undefined || /^[•◦▪■●○☐☑☒\-–*·]\s/.test(text);
}

/** How far the lines reach that start where this one does. */
function columnEnd(own: WordLine, rtl: boolean, all: OwnedLine[]): number {
  const column = all.filter(({ line, paragraph }) => paragraph.rtl === rtl && isNear(startOf(line, rtl), startOf(own, rtl), 2));
  return largest(column.map(({ line }) => endOf(line, rtl)));
}

/** For each text size, the smallest step from a line to the one under it. */
function pitchesOf(lines: WordLine[]): Map<number, number> {
  const sorted = lines.toSorted(byBaseline);
  const pitches = new Map<number, number>();
  sorted.forEach((upper, index) => {
    const size = toHalfPoints(lineSize(upper));
    for (let next = index + 1; next < sorted.length; next++) {
      const lower = sorted[next]!;
      const step = lower.baseline - upper.baseline;
      if (step > 3 * size) return;
      if (step < 0.8 * size || !isNear(lineSize(lower), size, 0.3)) continue;
      if (overlapX(upper.bbox, lower.bbox) < Math.min(width(upper.bbox), width(lower.bbox)) / 2) continue;
      pitches.set(size, Math.min(step, pitches.get(size) ?? Infinity));
      return;
    }
  });
  return pitches;
}

/** Whether a rule or a third paragraph's line lies between them. */
function isParted(above: WordParagraph, below: WordParagraph, rules: Rule[], all: OwnedLine[]): boolean {
  const last = above.lines.at(-1)!;
  const first = below.lines[0]!;
  const crosses = (x0: number, x1: number) =>
    overlap(Math.max(last.bbox[0], first.bbox[0]), Math.min(last.bbox[2], first.bbox[2]), x0, x1) > 0;
  const lowestRule = first.baseline - 0.6 * lineSize(last);
  const ruleParts = ({ vertical, x0, x1, y0 }: Rule) => !vertical && y0 > last.baseline && y0 < lowestRule && crosses(x0, x1);
  const lineParts = ({ line: { baseline, bbox } }: OwnedLine) =>
    baseline > last.baseline + 1 && baseline < first.baseline - 1 && crosses(bbox[0], bbox[2]);
  return rules.some(ruleParts) || all.some(lineParts);
}

function joined(above: WordParagraph, below: WordParagraph, id: number): WordParagraph {
  const { rtl } = above;
  const lines = [...above.lines, ...below.lines];
  const ends = lines.slice(0, -1).map(line => endOf(line, rtl));
  const starts = lines.slice(1).map(line => startOf(line, rtl));
  const ragged = above.lines.length > 1 ? above.align : startAligned(rtl);
  const align = spread(ends) <= 1.5 && spread(starts) <= 1.5 ? 'justified' : ragged;
  return { ...remake(above, lines, id), leading: meanStep(lines), align };
}
