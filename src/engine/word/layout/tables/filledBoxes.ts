// Makes a table of one shaded cell of each coloured box that holds nothing but its own text, and tables of it.
import type { Border, Box, WordCell, WordLine } from '../../../../shared/word/pageLayout';
import { byTop, height, holds, holdsCentre, meet, overlapX, overlapY, sharedArea, width } from '../../../base/boxes';
import { sameColour } from '../../../base/colours';
import { area } from '../../../base/geometry';
import { stretches } from '../../../base/groups';
import { isNear } from '../../../base/numbers';
import type { Fill } from '../../../drawn/drawing';
import { segments, type Segment } from '../../../drawn/grid';
import { standLevel } from '../../measures/rows';
import { isAsLongAs } from '../drawings';
import { freeFills, freeLines, freePictures, freeRules, ownWork, take, type OwnWork, type PageWork } from '../pageWork';
import { byBaseline, lineSize } from '../paragraphs/lineMeasures';
import { fillCells } from './fillCells';

/** In points. */
const BORDER_REACH = 4;
/** In text sizes. */
const FARTHEST_NEXT = 10;

export function filledBoxes(before: PageWork): PageWork {
  const work = ownWork(before);
  const candidates = freeFills(work)
    .filter(({ rect }) => area(rect) < area(work.page) / 2 && width(rect) > 8 && height(rect) > 6)
    .sort((a, b) => area(a.rect) - area(b.rect));

  for (const fill of candidates) {
    const { rect, color } = fill;
    const met = work.tables.filter(({ bbox }) => meet(bbox, rect));
    const isLaidOver = met.length > 0 && freePictures(work).some(({ bbox }) => holdsCentre(rect, bbox));
    if (
      isLaidOver ||
      !met.every(({ bbox, box }) => !box && holds(rect, bbox, 2)) ||
      isStripe(fill, work.fills) ||
      startsRow(rect, work) ||
      !holdsOwnText(rect, work)
    )
      continue;
    const cell = {
      row: 0,
      col: 0,
      rowSpan: 1,
      colSpan: 1,
      bbox: rect,
      borders: takeBorders(rect, work),
      fill: color,
      blocks: [],
    };
    const [xs, ys] = [
      [rect[0], rect[2]],
      [rect[1], rect[3]],
    ];
    const table = fillCells(
      { type: 'table', id: work.nextId(), bbox: rect, xs, ys, cells: [cell], ruled: true, rtl: false, box: true },
      work,
    );
    const cells = table.cells.map(own => ({ ...own, blocks: [...own.blocks, ...met].sort(byTop) }));
    take([fill], work);
    work.tables = [...work.tables.filter(other => !met.includes(other)), { ...table, cells }];
  }
  return work;
}

/** The lines along its sides, be it only one, as on the left of a note. */
function takeBorders(box: Box, work: OwnWork): WordCell['borders'] {
  const [left, top, right, bottom] = box;
  const along = (vertical: boolean, position: number, from: number, to: number): Border | undefined => {
    const isSide = ({ start, end, ...segment }: Segment) =>
      isNear(segment.position, position, BORDER_REACH) && isNear(start, from, BORDER_REACH) && isNear(end, to, BORDER_REACH);
    const side = segments(freeRules(work), vertical).find(isSide);
    take(side?.rules ?? [], work);
    return side && { width: side.width, color: side.color };
  };
  return {
    top: along(false, top, left, right),
    bottom: along(false, bottom, left, right),
    left: along(true, left, top, bottom),
    right: along(true, right, top, bottom),
  };
}

/** One of the stripes of a table, or of the bars of a chart. */
function isStripe(fill: Fill, fills: Fill[]): boolean {
  const own = fill.rect;
  const apart = (other: Box, from: 0 | 1, to: 2 | 3) =>
    Math.min(Math.abs(other[from] - own[to]), Math.abs(own[from] - other[to]));
  const isStacked = (other: Box) =>
    isNear(other[0], own[0], 1) && isNear(other[2], own[2], 1) && apart(other, 1, 3) <= 2 * height(own);
  const standsBeside = (other: Box) => isNear(other[3], own[3], 1) && apart(other, 0, 2) <= 2 * width(own);
  return fills.some(
    other => other !== fill && (isStacked(other.rect) || standsBeside(other.rect)) && sameColour(other.color, fill.color),
  );
}

/** The ground of a command that stands before what it does, and of no more than its letters. */
function startsRow(rect: Box, work: PageWork): boolean {
  const lines = freeLines(work).map(({ line }) => line);
  const [own, more] = lines.filter(({ bbox }) => holdsCentre(rect, bbox));
  if (!own || more || !isAsLongAs(own, rect)) return false;
  const isNext = ({ bbox, baseline }: WordLine) =>
    bbox[0] > rect[2] && bbox[0] < rect[2] + FARTHEST_NEXT * work.body && standLevel(baseline, own.baseline, work.body);
  return lines.some(isNext);
}

function holdsOwnText(rect: Box, { paragraphs, taken, tables }: PageWork): boolean {
  const near = paragraphs.filter(({ bbox, lines }) => meet(rect, bbox, 1) && lines.some(line => !taken.has(line)));
  const own = near.filter(({ bbox }) => holdsCentre(rect, bbox, 1));
  const holdsTable = tables.some(({ bbox }) => holds(rect, bbox, 2));
  if (!(own.length || holdsTable) || !own.every(({ lines }) => lines.every(line => holds(rect, line.bbox, 1)))) return false;
  const free = paragraphs.flatMap(({ lines }) => lines).filter(line => !taken.has(line));
  if (own.some(a => own.some(b => a !== b && overlapY(a.bbox, b.bbox) > 1)) && !isPanel(rect, free)) return false;
  const strangers = near.filter(paragraph => !own.includes(paragraph)).flatMap(({ lines }) => lines);
  return !strangers.some(line => !taken.has(line) && sharedArea(line.bbox, rect) > 1);
}

/** Whether it holds labels and values of its own. A table's shaded rows have entries in several columns from the first on. */
function isPanel(rect: Box, lines: WordLine[]): boolean {
  const levels = levelsOf(lines.filter(({ bbox }) => holdsCentre(rect, bbox)));
  // As one high row below columns, it would be sent to the next page.
  const standsBeside = lines.some(({ bbox }) => overlapY(bbox, rect) > 1 && !overlapX(bbox, rect));
  return levels[0]?.length === 1 && standsBeside;
}

const levelsOf = (lines: WordLine[]) =>
  stretches(lines.toSorted(byBaseline), ({ baseline }, [first]) => standLevel(baseline, first!.baseline, lineSize(first!)));
