// Finds what parts the runs of one row: the starts of columns, and the rules of tables.
import { boxTagOf } from '../../shared/text/ownBoxes';
import type { Rect } from '../base/geometry';
import type { PathObject } from '../content/model';
import type { Row, StoodPlaces } from './rows';
import { glyphSpans, isLetter, leftToRight, type PlacedRun } from './runs';
import { firstOf, indexBy } from './sortedLists';

// How far apart words stand, in text sizes, from the closest to the furthest.
/** Text that runs over the edge of its cell has a rule within a word. */
const WITHIN_WORD = 0.1;
/** A word that only happens to stand below a column's start is no further from the one before it. */
const LEAST_GAP = 0.3;
/** Typewriters' spaces are the widest that no justified line has stretched. */
export const WIDEST_SPACE = 0.6;
/** Between a note in the margin and the text, which goes on below where it begins beside it. */
const MARGIN_GAP = 0.63;
/** The spaces of a justified line are narrower where it has four words or more. */
export const WIDEST_STRETCHED = 1.2;
/** Only lines of two or three words, in the narrowest columns, are stretched further than this. */
export const COLUMN_GAP = 2;

// How wide and how far away things are that show a column, in text sizes.
/** Two or three words: the cells of a table are often narrower. */
export const NARROWEST_COLUMN = 6;
/** Three lines up and down. Text that is further away may have other columns. */
const NEARBY_ROWS = 4;
/** Six lines, or four rows of a table with room between them. */
export const COLUMN_REACH = 8;

const ROWS_OF_TEXT = 3;
/** In points: programs place the starts of a column more evenly than the ends of its lines. */
const [SAME_START, IN_LINE] = [0.1, 0.3];
/** In text sizes: a lower rule parts nothing. */
const HEIGHT_OF_RULING = 0.8;
/** In points: a filled shape that is thicker is a ground. */
const THICKEST_RULE = 3;

/** Dots that lead to a page's number. */
const [BEGINS_WITH_DOTS, ENDS_WITH_DOTS] = [/^\s*\.\s*(\.|$)/, /(^|\.)\s*\.\s*$/];
const PAGE_NUMBER = /^\s*[\divxlc]+\s*$/i;

/** Asked of two runs of one row. */
export type IsParted = (before: PlacedRun, after: PlacedRun) => boolean;

interface Gap {
  /** Where the text before it ends, and where the text after it begins. */
  left: number;
  x: number;
  y: number;
  size: number;
}

const isNearbyRow = (y: number, other: number, size: number) => y !== other && Math.abs(y - other) <= NEARBY_ROWS * size;

/** Answers whether a column begins between two runs, as the rows nearby show it. */
export function columnIndex(rows: readonly Row[], stood: StoodPlaces, isDrawnApart: IsParted): IsParted {
  const gaps = rows.map(row => gapsOf(row.map(run => withExtent(run, stood))));
  const narrowGaps = gaps.flatMap(({ narrow }) => narrow);
  const starts = [...gaps.flatMap(({ wide }) => wide), ...repeated(narrowGaps), ...gutters(narrowGaps, rows)];
  const startsNear = indexBy(starts, start => start.x);
  const endsNear = indexBy(rows.flatMap(endsBeforeGaps), end => end.x);
  const stretches = rows.flatMap(stretchesOf);
  const stretchStartsNear = indexBy(stretches, ([first]) => first.left);
  const stretchEndsNear = indexBy(stretches, ([, last]) => last.right);
  const isMarginNote = (before: PlacedRun, after: PlacedRun) => {
    if (!standApart(before, after) || !/^[^[]*\p{L}{2}/u.test(before.text)) return false;
    const isOtherRow = (top: number, other: number) => top !== other && Math.abs(top - other) <= COLUMN_REACH * after.size;
    const begins = [...stretchStartsNear(after.left, IN_LINE)].filter(([{ top }]) => isOtherRow(top, after.top));
    const ends = [...stretchEndsNear(before.right, IN_LINE)].filter(([, { top }]) => isOtherRow(top, before.top));
    return Math.max(begins.length, ends.length) >= ROWS_OF_TEXT;
  };
  return (before, after) => {
    const { left, top, size } = after;
    // Behind names of one length the dots begin at one place, and the numbers behind them always do.
    const isLed = BEGINS_WITH_DOTS.test(after.text) || (ENDS_WITH_DOTS.test(before.text) && PAGE_NUMBER.test(after.text));
    if (isLed && left - before.right <= COLUMN_GAP * size) return false;
    // The gap before a column's indented first line goes on over the words that stand there in its other lines.
    const beginsThere = (start: Gap) =>
      Math.abs(start.x - left) <= 0.3 * Math.min(size, start.size) &&
      (left - before.right > WIDEST_SPACE * size || start.left > before.left);
    // The indented first line of a paragraph begins behind its column's start, and leaves the whole gutter free.
    const leavesFree = (start: Gap) =>
      left - before.right > WIDEST_SPACE * size &&
      start.x < left &&
      (start.left >= before.right - 0.5 * size || left - before.right >= WIDEST_STRETCHED * size) &&
      start.x > before.right;
    const nearby = [...startsNear(left, COLUMN_GAP * size)].filter(start => isNearbyRow(top, start.y, size));
    // Figures are held at their ends: there, the columns show where they end. So do rows of dots, which lead to a page's number.
    const ends = [...endsNear(before.right, IN_LINE)].filter(({ y }) => Math.abs(y - top) <= COLUMN_REACH * size);
    if (
      left - before.right > WIDEST_SPACE * size &&
      !/\.\s*$/.test(before.text) &&
      ends.length > 2 &&
      ends.some(({ y }) => y === top)
    )
      return true;
    if (isMarginNote(before, after)) return true;
    // The notes at the foot of two columns may have no other line that shows these.
    if (left - before.right > WIDEST_STRETCHED * size && isDrawnApart(before, after)) return true;
    // A wrapped line keeps its last space. What goes on in its own line would begin right behind that.
    const isCell =
      left - before.right > WITHIN_WORD * size &&
      left - endOfLetters(before) > LEAST_GAP * size &&
      nearby.some(start => Math.abs(start.x - left) <= SAME_START && start.left > before.left);
    return isCell || (left - before.right > LEAST_GAP * size && nearby.some(start => beginsThere(start) || leavesFree(start)));
  };
}

/** Answers whether the page draws other rows between two runs of one. */
export function drawingOrder(rows: readonly Row[]): IsParted {
  const drawn = rows.flatMap(row => row.map(run => ({ run, row }))).sort((a, b) => a.run.run.z - b.run.run.z);
  const places = new Map(drawn.map(({ run }, place) => [run, place]));
  return (before, after) => {
    const [first, last] = [before, after].map(run => places.get(run) ?? NaN).sort((a, b) => a - b) as [number, number];
    const row = drawn[first]?.row;
    return row !== undefined && drawn[first + 1]!.row !== row && drawn[last - 1]?.row !== row;
  };
}

function endOfLetters({ run, right }: PlacedRun): number {
  if (isLetter(run.glyphs.at(-1)!)) return right;
  const spans = glyphSpans(run);
  return right - (spans.at(-1)![1] - (spans[run.glyphs.findLastIndex(isLetter)] ?? spans[0]!)[1]);
}

/** An own box counts as wide as the text that it replaced. */
function withExtent(placed: PlacedRun, stood: StoodPlaces): PlacedRun {
  const frame = stood.get(boxTagOf(placed.run) ?? '');
  return frame ? { ...placed, left: frame[0], right: frame[2] } : placed;
}

function gapsOf(row: Row): { wide: Gap[]; narrow: Gap[] } {
  const wide: Gap[] = [];
  const narrow: Gap[] = [];
  let held: Gap[] = [];
  row.sort((a, b) => a.left - b.left);
  let from = row[0]?.left ?? 0;
  let reach = from;
  const endStretch = () => {
    narrow.push(...held.filter(({ x, size }) => reach - x >= NARROWEST_COLUMN * size));
    held = [];
  };
  for (const { left, right, top, size } of row) {
    const gap = { left: reach, x: left, y: top, size };
    if (left - reach > COLUMN_GAP * size) {
      endStretch();
      wide.push(gap);
      from = left;
    } else if (left - reach > WIDEST_SPACE * size && reach - from >= NARROWEST_COLUMN * size) held.push(gap);
    reach = Math.max(reach, right);
  }
  endStretch();
  return { wide, narrow };
}

/** Where text ends before something else in its row. The first of a row may be the number of an item or of a chapter. */
function endsBeforeGaps(row: Row): { x: number; y: number }[] {
  const ends: { x: number; y: number }[] = [];
  let reach = Infinity;
  for (const { left, right, top, size } of leftToRight(row)) {
    if (left - reach > WIDEST_SPACE * size) ends.push({ x: reach, y: top });
    reach = reach === Infinity ? right : Math.max(reach, right);
  }
  return ends.slice(1);
}

function rowStartsOf(rows: readonly Row[]): { x: number; y: number }[] {
  return rows.flatMap(row => leftToRight(row).slice(0, 1)).map(({ left, top }) => ({ x: left, y: top }));
}

/** As a note in the margin and the text do, but no dots and what they lead to. */
function standApart(before: PlacedRun, after: PlacedRun): boolean {
  const isWide = after.left - before.right >= MARGIN_GAP * after.size;
  return isWide && !ENDS_WITH_DOTS.test(before.text) && !BEGINS_WITH_DOTS.test(after.text);
}

/** The first and the last run of each part of a row that stands apart. */
function stretchesOf(row: Row): [first: PlacedRun, last: PlacedRun][] {
  const stretches: [PlacedRun, PlacedRun][] = [];
  for (const run of leftToRight(row)) {
    const open = stretches.at(-1);
    if (!open || standApart(open[1], run)) stretches.push([run, run]);
    else if (run.right > open[1].right) open[1] = run;
  }
  return stretches;
}

/** The gaps that two rows nearby have at the same place. */
function repeated(gaps: Gap[]): Gap[] {
  const gapsNear = indexBy(gaps, gap => gap.x);
  return gaps.filter(({ left, x, y, size }) => {
    const isAlike = (other: Gap) => isNearbyRow(y, other.y, size) && Math.abs(other.left - left) <= 0.25 * size;
    return [...gapsNear(x, 0.25 * size)].filter(isAlike).length >= 2;
  });
}

/**
 * Ragged columns, and columns at different steps, repeat no gap. But a gutter ends where the rows around it begin, or go on
 * after a gutter of their own.
 */
function gutters(narrow: Gap[], rows: readonly Row[]): Gap[] {
  const wideEnough = narrow.filter(({ left, x, size }) => x - left >= WIDEST_STRETCHED * size);
  const startsNear = indexBy([...rowStartsOf(rows), ...wideEnough], start => start.x);
  return wideEnough.flatMap(gap => {
    const nearby = [...startsNear(gap.x, 0.25 * gap.size)].filter(({ y }) => isNearbyRow(gap.y, y, gap.size));
    return nearby.length >= 2 ? [{ ...gap, y: nearby[0]!.y }] : [];
  });
}

/** Many programs fill their rules. */
export const isRule = ({ paint }: PathObject, thickness: number) =>
  Boolean(paint.stroke || (paint.fill && thickness <= THICKEST_RULE));

/** Answers whether a rule, or the side of a frame, stands between two runs. `leastSize` is that of the smallest text. */
export function rulingIndex(ruledBoxes: readonly Rect[], leastSize: number): IsParted {
  const highBoxes = ruledBoxes.filter(([, top, , bottom]) => bottom - top > HEIGHT_OF_RULING * leastSize);
  const edges = highBoxes.flatMap(([left, top, right, bottom]) => [left, right].map(x => ({ x, top, bottom })));
  const edgesNear = indexBy(edges, edge => edge.x);
  return (before, after) => {
    const y = (Math.max(before.top, after.top) + Math.min(before.bottom, after.bottom)) / 2;
    const size = Math.min(before.size, after.size);
    if (after.left - before.right <= WITHIN_WORD * size) return false;
    const near = edgesNear((before.right + after.left) / 2, Math.max(1.5, (after.left - before.right) / 2));
    return firstOf(near, ({ top, bottom }) => top <= y && y <= bottom && bottom - top > HEIGHT_OF_RULING * size) !== undefined;
  };
}
