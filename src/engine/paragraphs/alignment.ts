// Tells how a paragraph is aligned: from its own lines, or for a single line from the other lines of the page.
import type { Alignment, TextDirection } from '../../shared/text/paragraphs';
import { transformRect, union, type Matrix, type Rect } from '../base/geometry';
import { amountsBehind } from './amountsBehind';
import { DEEPEST_INDENT, hangsAtStop, NARROWEST_TEXT } from './blocks';
import { ONE_FIGURE } from './dividers';
import { areCentred, type Line } from './lines';
import { isLetter } from './runs';
import { firstOf, indexBy } from './sortedLists';

const EDGES = {
  left: (box: Rect) => box[0],
  right: (box: Rect) => box[2],
  centre: (box: Rect) => (box[0] + box[2]) / 2,
};
type Edge = keyof typeof EDGES;

/** In heights of the line: longer ones are running text, and end at one place by themselves. */
const LONGEST_LABEL = 15;
/** In text sizes: half a blank, by which a centred line misses the middle when one was left behind it. */
const HALF_BLANK = 0.15;
/** How many times as many lines must share one edge as another, to tell more. */
const MANY = 4;
/** In heights of the line: the rows of a table that are further away may be another's. */
const TABLE_HEIGHT = 20;

const startEdge = (direction: TextDirection): Edge => (direction === 'rtl' ? 'right' : 'left');

function spreadOf(lines: readonly Line[], edge: Edge): number {
  const places = lines.map(line => EDGES[edge](line.box));
  return Math.max(...places) - Math.min(...places);
}

/** For a paragraph of several lines. */
export function classifyAlignment(lines: readonly Line[], direction: TextDirection): Alignment {
  const spread = (edge: Edge) => spreadOf(lines, edge);
  const tolerance = Math.max(2, 0.3 * lines[0]!.runs[0]!.userSize);
  const start = startEdge(direction);
  // The middle of an item's two lines may be the same by chance.
  if (hangsAtStop(lines[0]!, lines[1]!)) return isStretched(lines, start, tolerance) ? 'justified' : start;
  // Two lines of a title may differ by less than a letter.
  if (areCentred(lines)) return 'centre';
  if ((spread('left') <= tolerance && spread('right') <= tolerance) || isStretched(lines, start, tolerance)) return 'justified';
  if (spread(start) <= 0.5) return start;
  if (spread('centre') <= tolerance) return 'centre';
  const names = start === 'left' ? namesOf(lines) : lines;
  const haveAmounts = names.at(-1)!.clusters.length < lines.at(-1)!.clusters.length;
  const areHeldAtEnd = [lines, names].some(some => isHeldAtEnd(some, start, tolerance));
  return areHeldAtEnd || (haveAmounts && areNamesHeldAtRight(names)) ? (start === 'left' ? 'right' : 'left') : start;
}

/** Without blanks at their ends, nor what a menu sets behind the last line of a dish's name: its weight and price. */
function namesOf(lines: readonly Line[]): Line[] {
  return lines.map((line, index) => {
    const { clusters, mainRun, rises, box } = line;
    const amounts = index === lines.length - 1 ? amountsBehind(clusters, mainRun, rises) : [];
    const name = clusters.slice(0, clusters.length - amounts.length);
    const end = name.findLast(({ text }) => text.trim())?.end;
    return end === undefined
      ? line
      : { ...line, clusters: name, box: [box[0], box[1], box[2] - clusters.at(-1)!.end + end, box[3]] };
  });
}

/** A row with a price is no running text, whose first line may be set in. */
const areNamesHeldAtRight = (names: readonly Line[]) => spreadOf(names, 'right') <= Math.min(1, spreadOf(names, 'left'));

/** A first line may be indented, and those behind it may hang: so only others that begin at different places tell, or short ones. */
function isHeldAtEnd(lines: readonly Line[], start: Edge, tolerance: number): boolean {
  const { userSize } = lines[0]!.mainRun;
  const areShort = lines.every(({ box }) => box[2] - box[0] < NARROWEST_TEXT * userSize);
  const isFree =
    lines.length > 2
      ? spreadOf(lines.slice(1), start) > tolerance
      : spreadOf(lines, start) > (areShort ? tolerance : DEEPEST_INDENT * userSize);
  return isFree && spreadOf(lines, start === 'left' ? 'right' : 'left') <= 1;
}

/** Whether all lines but the last, which may be short, end at one place. The first may be indented. */
function isStretched(lines: readonly Line[], start: Edge, tolerance: number): boolean {
  const end = start === 'left' ? 'right' : 'left';
  return lines.length > 2 && spreadOf(lines.slice(0, -1), end) <= 1 && spreadOf(lines.slice(1), start) <= tolerance;
}

/** Answers the alignment of a line that is a paragraph by itself. */
export function singleLineAligner(lines: readonly Line[], pageWidth: number, userToLayout: Matrix) {
  const align = alignerAmong(lines, pageWidth);
  const cut = new Map(lines.map(line => [line, withOneBlank(line, userToLayout)]));
  if (lines.every(line => cut.get(line) === line)) return align;
  const alignCut = alignerAmong([...cut.values()], pageWidth);
  return (line: Line, direction: TextDirection): Alignment =>
    alignCut(cut.get(line)!, direction) === 'centre' ? 'centre' : align(line, direction);
}

/** Word processors centre a line without the blanks behind it, but draw these, and one more that ends the paragraph. */
function withOneBlank(line: Line, userToLayout: Matrix): Line {
  const glyphs = line.runs.flatMap(run => run.glyphs);
  const [left, top, right, bottom] = line.box;
  if (line.direction === 'rtl') {
    const start = Math.min(...glyphs.filter(isLetter).map(({ bbox }) => transformRect(bbox, userToLayout)[0]));
    return start > left + 1 && start < right ? { ...line, box: [start, top, right, bottom] } : line;
  }
  const blanks = glyphs.slice(glyphs.findLastIndex(isLetter) + 1);
  if (blanks.length < 2 || blanks.length === glyphs.length) return line;
  return { ...line, box: [left, top, Math.min(right, transformRect(blanks[0]!.bbox, userToLayout)[2]), bottom] };
}

function alignerAmong(lines: readonly Line[], pageWidth: number) {
  const boxes = lines.map(line => line.box).filter(box => box.every(Number.isFinite));
  const allText = boxes.reduce(union, [Infinity, Infinity, -Infinity, -Infinity]);
  const near = { left: indexBy(boxes, EDGES.left), right: indexBy(boxes, EDGES.right), centre: indexBy(boxes, EDGES.centre) };

  /** "sure" when two other lines share the edge, or one that stands close. */
  function sharing(box: Rect, edge: Edge, tolerance: number): 'none' | 'some' | 'sure' {
    const otherThan = (...known: Rect[]) => firstOf(near[edge](EDGES[edge](box), tolerance), other => !known.includes(other));
    const first = otherThan(box);
    if (!first) return 'none';
    const distance = Math.max(first[1] - box[3], box[1] - first[3]);
    return distance <= 1.5 * (box[3] - box[1]) || otherThan(box, first) ? 'sure' : 'some';
  }

  /** Lines near by that share the edge and are of another length. Figures of one length share all edges, and tell nothing. */
  function telling(box: Rect, edge: Edge): number {
    const [length, height] = [box[2] - box[0], box[3] - box[1]];
    return [...near[edge](EDGES[edge](box), 1)].filter(
      line => Math.abs(line[2] - line[0] - length) > 2 && Math.abs(line[3] - box[3]) <= TABLE_HEIGHT * height,
    ).length;
  }

  return ({ box, text, mainRun }: Line, direction: TextDirection): Alignment => {
    const start = startEdge(direction);
    const end = start === 'left' ? 'right' : 'left';
    const slack = Math.max(1, HALF_BLANK * mainRun.userSize);
    const liesAt = (edge: Edge, x: number) => Math.abs(EDGES[edge](box) - x) <= slack;
    if (!box.every(Number.isFinite)) return start;
    // Running text ends at one place by itself.
    const isLabel = box[2] - box[0] <= LONGEST_LABEL * (box[3] - box[1]);
    const [atStart, atEnd] = isLabel ? [telling(box, start), telling(box, end)] : [Infinity, 0];
    // One of many may begin where another does by chance.
    if (atEnd >= MANY * atStart && sharing(box, end, 1) === 'sure' && (atEnd > 0 || ONE_FIGURE.test(text))) return end;
    const isCentredOnText = boxes.length > 1 && liesAt('centre', EDGES.centre(allText));
    const isInMiddle = liesAt('centre', pageWidth / 2) || isCentredOnText;
    const sharedEnd = sharing(box, end, 1);
    const sharedStart = sharing(box, start, 2);
    const mayBeTitle = isInMiddle && sharedStart !== 'sure';
    const atCentre = isLabel || mayBeTitle ? telling(box, 'centre') : 0;
    if (atCentre > 1 && (isLabel ? atStart === 0 : atCentre >= MANY * telling(box, start))) return 'centre';
    // A title may begin by chance where one line far below does.
    const isShort = box[0] > allText[0] + mainRun.userSize;
    const isTwin = (other: Rect) => other !== box && Math.abs(EDGES[end](other) - EDGES[end](box)) <= 2;
    const hasTwin = firstOf(near[start](EDGES[start](box), 2), isTwin) !== undefined;
    if (sharedStart === 'some' && sharedEnd !== 'sure' && isInMiddle && isShort && !hasTwin) return 'centre';
    if (sharedStart !== 'none') return start;
    // As the date of a letter does, whose ragged lines end short of their margin.
    const isInFarHalf = boxes.length > 1 && (start === 'left' ? box[0] > pageWidth / 2 : box[2] < pageWidth / 2);
    if (sharedEnd === 'sure' || ((sharedEnd === 'some' || isInFarHalf) && liesAt(end, EDGES[end](allText)))) return end;
    return isInMiddle || sharing(box, 'centre', 1) === 'sure' ? 'centre' : start;
  };
}
