// Sorts runs into rows that share a baseline. Small raised or lowered marks join the row of the word that they follow.
import { WITH_SIGNS_AROUND } from '../../shared/text/indic';
import { boxTagOf } from '../../shared/text/ownBoxes';
import type { TextDirection } from '../../shared/text/paragraphs';
import type { Rect } from '../base/geometry';
import { lineDirection } from './lineText';
import { boxAround, dominantOf, leftToRight, type PlacedRun } from './runs';
import { firstOf, within } from './sortedLists';

/** Of Hebrew and Arabic, and of Indic scripts and their kin. */
const VOWEL_SIGN = new RegExp(
  `^(?:[\\u0591-\\u05c7\\u0610-\\u061a\\u064b-\\u065f\\u0670\\u06d6-\\u06ed]|(?=${WITH_SIGNS_AROUND.source})\\p{M})+$`,
  'u',
);

export type Row = PlacedRun[];
/** By tag, the frame in which each of our own text boxes stood before it was first set anew. */
export type StoodPlaces = ReadonlyMap<string, Rect>;
/** By tag, in which direction our own text boxes were set. */
export type WrittenDirections = ReadonlyMap<string, TextDirection>;

/** In text sizes: how far two baselines may differ and still be one. */
export const SAME_BASELINE = 0.3;
/** In text sizes: letters that were set on one line. */
const LEVEL = 0.02;
/** A mark is at most this share of its text's size. */
export const MARK_SIZE = 0.85;
/** Latin letters among Japanese ones are set a little larger. */
const SAME_SIZE = 1.1;
/** In text sizes: how far a mark may stand over the letter before it. */
const DEEPEST_OVERLAP = 0.4;
/** In text sizes, above the baseline. Only the limits of a sum stand higher. */
const HIGHEST_MARK = 0.7;
/** In text sizes: how far the next letter may be, with a blank between. */
const WITHIN_LINE = 0.5;
/** In text sizes, between two words of a justified line. */
const WIDEST_SPACE = 1.5;

/** The runs must be sorted by baseline, then by left edge. */
export function baselineRowsOf(runs: readonly PlacedRun[]): Row[] {
  const rows: Row[] = [];
  for (const run of runs) {
    const near = within(rows, row => row[0]!.baseline, run.baseline - (SAME_BASELINE / MARK_SIZE ** 2) * run.size, Infinity);
    const row = firstOf(
      near,
      row =>
        run.baseline - row[0]!.baseline <= SAME_BASELINE * Math.min(run.size, row[0]!.size) ||
        // The row may begin with the line of another column. Small capitals stay beside the large ones of their word.
        run.baseline - row.at(-1)!.baseline <= LEVEL * run.size,
    );
    if (row) row.push(run);
    else rows.push([run]);
  }
  return attachMarks(withVowelSigns(rows));
}

/** Some fonts have vowel signs and tone marks drawn well above or below their letter's baseline. */
function withVowelSigns(rows: Row[]): Row[] {
  const isSign = ({ run }: PlacedRun) => run.glyphs.length > 0 && run.glyphs.every(({ unicode }) => VOWEL_SIGN.test(unicode));
  const [signs, others] = [rows.filter(row => row.every(isSign)), rows.filter(row => !row.every(isSign))];
  if (!signs.length) return rows;
  for (const sign of signs.flat()) {
    const isUnder = ({ left, right }: PlacedRun) => left - sign.size / 2 < sign.left && sign.left < right + sign.size / 2;
    const distance = (row: Row) => Math.abs(row[0]!.baseline - sign.baseline);
    const near = others.filter(row => distance(row) < sign.size && row.some(isUnder));
    if (near.length) near.reduce((best, row) => (distance(row) < distance(best) ? row : best)).push(sign);
    else others.push([sign]);
  }
  return others.sort((a, b) => a[0]!.baseline - b[0]!.baseline);
}

export function isMarkText(text: string): boolean {
  return (
    text !== '' &&
    /^[[(]?[\p{N}\p{L}\p{Sm}*∗†‡§¶®™©#,./·\-–′°◦∘]{0,6}[\])]?$/u.test(text) &&
    (text.match(/\p{L}/gu)?.length ?? 0) <= 3
  );
}

interface Target {
  row: Row;
  size: number;
  baseline: number;
}

function attachMarks(rows: Row[]): Row[] {
  if (rows.length < 2) return rows;
  const targets = rows
    .map((row): Target => ({ ...dominantOf(row), row }))
    .filter(({ size }) => size > 0)
    .sort((a, b) => a.baseline - b.baseline);
  const moved = new Set<PlacedRun>();
  /** An exponent's own exponent may have joined it before it went to its word. */
  const isLeftBehind = (row: Row) => row.every(run => moved.has(run));
  // A mark may follow another mark, in either reading direction. Above a sum may stand a fraction of the line before, which
  // is only seen once its parts have been found.
  for (const isTurned of [false, true]) {
    for (const row of rows) {
      for (const run of isTurned ? leftToRight(row).reverse() : leftToRight(row)) {
        const target = (!moved.has(run) || isLeftBehind(row)) && bestTarget(run, row, targets, moved, isTurned);
        if (!target) continue;
        row.splice(row.indexOf(run), 1);
        target.row.push(run);
        moved.add(run);
      }
    }
  }
  return rows.filter(row => row.length > 0);
}

/** A slightly lowered mark is in the row of its word already. */
function followsLarger(mark: PlacedRun, row: Row): boolean {
  return row.some(
    ({ size, right }) => mark.size <= MARK_SIZE * size && mark.left - right >= -0.3 * size && mark.left - right <= 0.1 * size,
  );
}

/** Programs draw each letter of some scripts by itself. Near a watermark it would look like an exponent of that. */
function isOfWord(mark: PlacedRun, row: Row): boolean {
  const reach = WITHIN_LINE * mark.size;
  return row.some(
    ({ run, text, size, left, right }) =>
      run !== mark.run &&
      (run.climbs || (WITH_SIGNS_AROUND.test(text) && /\p{L}/u.test(text))) &&
      mark.size > MARK_SIZE * size &&
      Math.max(left, mark.left) - Math.min(right, mark.right) < reach,
  );
}

function bestTarget(
  mark: PlacedRun,
  ownRow: Row,
  targets: Target[],
  moved: ReadonlySet<PlacedRun>,
  mayBeLimit: boolean,
): Target | undefined {
  const near = within(targets, target => target.baseline, mark.baseline - 2.2 * mark.size, mark.baseline + 2.8 * mark.size);
  const score = ({ baseline, size }: Target) => Math.abs(baseline - mark.baseline) / size + (baseline < mark.baseline ? 1 : 0);
  const isLimit = ({ baseline, size }: Target) => baseline - mark.baseline > HIGHEST_MARK * size;
  const [best] = [...near]
    .filter(target => target.row !== ownRow && (mayBeLimit || !isLimit(target)))
    .filter(target => isMarkOf(mark, ownRow, target, moved) || isMarkInColumn(mark, ownRow, target, moved))
    .sort((a, b) => score(a) - score(b));
  // Asked last: few runs are marks, and a row of vowelled Arabic has a run for each letter.
  return best && !followsLarger(mark, ownRow) && !isOfWord(mark, ownRow) ? best : undefined;
}

/** The row may hold the line of another column too, which stands a little higher or lower than that of the mark's own word. */
function isMarkInColumn(mark: PlacedRun, ownRow: Row, target: Target, moved: ReadonlySet<PlacedRun>): boolean {
  const word = target.row.find(
    ({ size, left, right }) =>
      left < mark.left && mark.size <= MARK_SIZE * size && Math.abs(mark.left - right) <= WITHIN_LINE * size,
  );
  return (
    word !== undefined &&
    word.baseline !== target.baseline &&
    isMarkOf(mark, ownRow, { ...target, baseline: word.baseline }, moved)
  );
}

/** The minus of a negative exponent stands between a tall bracket and the digits. */
function startOfExponent(mark: PlacedRun, row: Row): number {
  const before = row.find(
    ({ baseline, left, right }) =>
      baseline === mark.baseline && left < mark.left && Math.abs(mark.left - right) <= 0.1 * mark.size,
  );
  return before ? startOfExponent(before, row) : mark.left;
}

function isMarkOf(mark: PlacedRun, ownRow: Row, { row, size, baseline }: Target, moved: ReadonlySet<PlacedRun>): boolean {
  const above = baseline - mark.baseline;
  // A letter that is lowered within its word, as in some logos, may have been parted from it by a raised one.
  const isLowered = above < 0 && -above <= SAME_BASELINE * size && mark.size <= SAME_SIZE * size;
  if (!(mark.size > 0 && (mark.size <= MARK_SIZE * size || isLowered)) || above === 0 || !isMarkText(mark.text.trim()))
    return false;
  const sharedWidth = (word: PlacedRun) => Math.min(word.right, mark.right) - Math.max(word.left, mark.left);
  const isBehind = ({ right }: PlacedRun) =>
    right <= mark.left + 0.1 * size && Math.abs(startOfExponent(mark, ownRow) - right) <= 0.1 * size;
  const isAtLarge = (word: PlacedRun) => word.isLargeSign && (sharedWidth(word) > 0 || isBehind(word));
  if (row.some(isAtLarge)) return above <= 2 * size && -above <= 1.5 * size;
  if (row.some(word => word.isLargeSign && sharedWidth(word) > -0.3 * size)) return above <= size && -above <= 0.6 * size;
  if (above > HIGHEST_MARK * size || -above > 0.4 * size) return false;
  const isClose = (gap: number) => gap >= -DEEPEST_OVERLAP * size && gap <= 0.5 * size;
  const follows =
    lineDirection(row) === 'ltr'
      ? (word: PlacedRun) => mark.right > word.right && isClose(mark.left - word.right)
      : (word: PlacedRun) => mark.left < word.left && isClose(word.left - mark.right);
  // A raised and a lowered mark share their place.
  const standsOpposite = (word: PlacedRun) =>
    word.size <= MARK_SIZE * size && (word.baseline - baseline) * Math.sign(above) > 0.12 * size && isMarkText(word.text.trim());
  const covers = (word: PlacedRun) => sharedWidth(word) > DEEPEST_OVERLAP * size && !standsOpposite(word);
  // Small lines beside a title share its row, but the letters above them are no marks of theirs.
  const takesMarks = (word: PlacedRun) =>
    isLowered || mark.size <= MARK_SIZE * word.size || moved.has(word) || followsLarger(word, row);
  // The shorter part of a fraction stands over the middle of the other.
  const isOfFraction = (word: PlacedRun) => moved.has(word) && standsOpposite(word) && sharedWidth(word) > 0;
  // As in "the ¹H spectrum", whose spaces may be wide. A number before a whole line is that of a note.
  const leads = (word: PlacedRun) =>
    Math.abs(word.left - mark.right) <= 0.1 * size &&
    row.some(before => mark.left > before.right && mark.left - before.right <= WIDEST_SPACE * size);
  return row.some(word => ((follows(word) || leads(word)) && takesMarks(word)) || isOfFraction(word)) && !row.some(covers);
}

/** The runs of our own boxes, by tag. */
export function runsByBox(runs: readonly PlacedRun[]): Map<string, PlacedRun[]> {
  const boxes = new Map<string, PlacedRun[]>();
  for (const placed of runs) {
    const tag = boxTagOf(placed.run);
    if (tag && boxes.has(tag)) boxes.get(tag)!.push(placed);
    else if (tag) boxes.set(tag, [placed]);
  }
  return boxes;
}

export const isPageRun = ({ run }: PlacedRun) => boxTagOf(run) === undefined;

/** An own box takes part only where the text that it replaced stood, so that its neighbours are read as before. */
export function rowsWithOwnLines(runs: readonly PlacedRun[], stood: StoodPlaces): Row[] {
  const standsInPlace = ({ run, baseline, size }: PlacedRun) => {
    const frame = stood.get(boxTagOf(run)!);
    return frame !== undefined && baseline >= frame[1] - SAME_BASELINE * size && baseline <= frame[3] + SAME_BASELINE * size;
  };
  const rows = baselineRowsOf(runs.filter(run => isPageRun(run) || standsInPlace(run)));
  return stood.size === 0 ? rows : rows.map(withoutBoxesOnText);
}

function withoutBoxesOnText(row: Row): Row {
  const pageRuns = row.filter(isPageRun);
  const standsFree = (box: Row) => {
    const [left, , right] = boxAround(box);
    return !pageRuns.some(run => left < run.right - 0.5 && right > run.left + 0.5);
  };
  return [...pageRuns, ...[...runsByBox(row).values()].filter(standsFree).flat()];
}
