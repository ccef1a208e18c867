// Makes a table of one shaded cell of each coloured box that holds nothing but its own text.
import type { Box, WordTable } from '../../../../shared/word/pageLayout';
import { area } from '../../../base/geometry';
import { height, holds, holdsCentre, meet, overlapY, sharedArea, width } from '../../measures/boxes';
import { sameColour } from '../../measures/colours';
import { isNear } from '../../measures/numbers';
import type { Fill } from '../../scan/primitives';
import { freeFills, type PageWork } from '../pageWork';
import { fillCells } from './fillCells';

export function filledBoxes(work: PageWork): void {
  const candidates = freeFills(work)
    .filter(({ rect }) => area(rect) < area(work.page) / 2 && width(rect) > 8 && height(rect) > 6)
    .sort((a, b) => area(a.rect) - area(b.rect));

  for (const fill of candidates) {
    const { rect, color } = fill;
    if (work.taken.tables.some(({ bbox }) => meet(bbox, rect)) || isStripe(fill, work.fills) || !holdsOwnText(rect, work))
      continue;
    const table: WordTable = {
      type: 'table',
      id: work.nextId(),
      bbox: rect,
      xs: [rect[0], rect[2]],
      ys: [rect[1], rect[3]],
      cells: [{ row: 0, col: 0, rowSpan: 1, colSpan: 1, bbox: rect, borders: {}, fill: color, blocks: [] }],
      ruled: true,
      rtl: false,
      box: true,
    };
    fillCells(table, work);
    work.usedFills.add(fill);
    work.taken.tables.push(table);
  }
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

function holdsOwnText(rect: Box, { paragraphs, taken }: PageWork): boolean {
  const near = paragraphs.filter(({ bbox, lines }) => meet(rect, bbox, 1) && lines.some(line => !taken.lines.has(line)));
  const own = near.filter(({ bbox }) => holdsCentre(rect, bbox, 1));
  if (!own.length || !own.every(({ lines }) => lines.every(line => holds(rect, line.bbox, 1)))) return false;
  if (own.some(a => own.some(b => a !== b && overlapY(a.bbox, b.bbox) > 1))) return false;
  const strangers = near.filter(paragraph => !own.includes(paragraph)).flatMap(({ lines }) => lines);
  return !strangers.some(line => !taken.lines.has(line) && sharedArea(line.bbox, rect) > 1);
}
