// The tall panels of a page, such as the coloured side of a résumé. What stands on one is level only by chance with what stands
// beside it, and makes no rows with it.
import type { Box, Span, WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { boxAround, byLeft, byTop, gutters, height, middleY, overlapY, type Boxed } from '../../base/boxes';
import { expand, intersect, union } from '../../base/geometry';
import { groupBy, stretches } from '../../base/groups';
import { largest } from '../../base/numbers';
import { standLevel } from '../measures/rows';
import { isFigure, lineText } from '../measures/texts';
import type { PagePrimitives } from '../scan/primitives';
import { lineSize } from './paragraphs/lineMeasures';
import { cellLines } from './tables/splitColumnsOfCells';

/** In points. */
const SAME_START = 2;
const FEWEST_ENTRIES = 12;
/** Of the entries of either column: more are level than by chance, and make rows. */
const MOST_LEVEL = 0.5;
/** In text sizes. */
const FARTHEST_TITLE = 3;

/** An upright edge of a panel, as a box without a width. */
export type PanelEdge = Box;

/** Of the page's height. */
const LEAST_HEIGHT = 0.5;
/** Of the page's width, at either side: what is narrower than that holds no text. */
const LEAST_WIDTH = 0.1;

export function panelEdges({ width, height: pageHeight, fills, shapes, panels }: PagePrimitives): PanelEdge[] {
  const painted = [...fills.map(({ rect }) => rect), ...shapes.map(({ bbox }) => bbox), ...panels];
  const tall = painted
    .map(box => intersect(box, [0, 0, width, pageHeight]))
    .filter(box => height(box) >= LEAST_HEIGHT * pageHeight);
  return tall
    .flatMap(([left, top, right, bottom]) => [left, right].map((x): PanelEdge => [x, top, x, bottom]))
    .filter(([x]) => x > LEAST_WIDTH * width && x < (1 - LEAST_WIDTH) * width);
}

/** The edges between columns of short entries, as those of a menu or of a songbook's contents. Text that runs on shows its columns by itself. */
export function edgesOfColumns(paragraphs: WordParagraph[]): PanelEdge[] {
  const texts = paragraphs.filter(({ turned }) => !turned);
  const lines = texts.flatMap(paragraph => paragraph.lines);
  const entries = texts.filter(text => text.tabs || cellLines(text)).flatMap(paragraph => paragraph.lines);
  const fromLeft = entries.toSorted(byLeft);
  const edgeBefore = (column: WordLine[]): PanelEdge[] => {
    if (column.length < FEWEST_ENTRIES) return [];
    const start = column[0]!.bbox[0];
    const crossing = lines.filter(({ bbox }) => bbox[0] < start - 1 && bbox[2] > start);
    const isCrossed = (above: WordLine, below: WordLine) =>
      crossing.some(({ bbox }) => bbox[3] > above.bbox[1] && bbox[1] < below.bbox[3]);
    const parts = stretches(column.toSorted(byTop), (entry, above) => !isCrossed(above.at(-1)!, entry));
    return parts.flatMap((own): PanelEdge[] => {
      const [, top, , bottom] = headed(boxAround(own), lines, crossing);
      const before = entries.filter(({ bbox }) => bbox[2] <= start && middleY(bbox) > top && middleY(bbox) < bottom);
      const areFigures = 2 * own.filter(entry => isFigure(lineText(entry))).length > own.length;
      if (Math.min(own.length, before.length) < FEWEST_ENTRIES || !areApart(own, before) || areFigures) return [];
      const x = (boxAround(before)[2] + start) / 2;
      return [[x, top, x, bottom]];
    });
  };
  const alike = stretches(fromLeft, ({ bbox }, column) => bbox[0] - column.at(-1)!.bbox[0] <= SAME_START).flatMap(edgeBefore);
  if (alike.length) return alike;
  const gaps = gutters(lines, SAME_START);
  const slotOf = ({ bbox }: Boxed) => gaps.filter(([from]) => from < bbox[0]).length;
  return stretches(fromLeft, (entry, [first]) => slotOf(entry) === slotOf(first!))
    .filter(endAtOnePlace)
    .flatMap(edgeBefore);
}

/** The edges between the columns of running text. A table in one of them makes no rows with the text beside it. */
export function edgesBetweenTexts(texts: WordParagraph[], page: Box): PanelEdge[] {
  if (!texts.length) return [];
  const [, top, , bottom] = boxAround(texts);
  if (bottom - top < LEAST_HEIGHT * height(page)) return [];
  return gutters(texts, SAME_START).flatMap(([from, to]): PanelEdge[] => {
    const x = (from + to) / 2;
    const [before, behind] = [true, false].map(side => texts.filter(({ bbox }) => bbox[0] < x === side));
    const firstLines = (own: WordParagraph[]) => own.map(({ lines }) => lines[0]!);
    return areApart(firstLines(before!), firstLines(behind!)) ? [[x, top, x, bottom]] : [];
  });
}

function areApart(some: WordLine[], others: WordLine[]): boolean {
  const isLevel = (line: WordLine, own: WordLine[]) =>
    own.some(({ baseline }) => standLevel(baseline, line.baseline, lineSize(line)));
  const areFewLevel = (own: WordLine[], beside: WordLine[]) =>
    own.filter(line => isLevel(line, beside)).length < MOST_LEVEL * own.length;
  return areFewLevel(some, others) && areFewLevel(others, some);
}

function endAtOnePlace(column: WordLine[]): boolean {
  const [begin, end] = [0, 2].map(side =>
    largest(groupBy(column, ({ bbox }) => Math.round(bbox[side]! / SAME_START)).map(({ length }) => length)),
  );
  return end! >= FEWEST_ENTRIES && end! > begin!;
}

/** With the titles above it, and what follows close below. */
function headed(column: Box, lines: WordLine[], crossing: WordLine[]): Box {
  const reaches = (line: WordLine) =>
    overlapY(expand(line.bbox, FARTHEST_TITLE * lineSize(line)), column) > 0 &&
    (line.bbox[1] < column[1] || line.bbox[3] > column[3]);
  const more = lines.filter(line => !crossing.includes(line) && reaches(line));
  const whole = more.map(({ bbox }) => bbox).reduce(union, column);
  const isFree = !crossing.some(({ bbox }) => overlapY(bbox, whole) > 0);
  return more.length && isFree ? headed(whole, lines, crossing) : column;
}

/** Nothing runs across it, and something stands on either side. */
function partsAll(edge: PanelEdge, things: readonly Boxed[]): boolean {
  const beside = things.filter(({ bbox }) => overlapY(bbox, edge) >= 1);
  const before = beside.filter(({ bbox }) => bbox[2] < edge[0] + 1);
  const behind = beside.filter(({ bbox }) => bbox[0] > edge[0] - 1);
  return before.length > 0 && behind.length > 0 && before.length + behind.length === beside.length;
}

/** What stands on the same panel, or beside the same ones, from the left. What lies above or below them is a group of its own. */
export function byPanel<Thing extends Boxed>(
  things: readonly Thing[],
  edges: PanelEdge[],
): { things: Thing[]; isBeside: boolean }[] {
  const parting = edges.filter(edge => partsAll(edge, things));
  const placeOf = ({ bbox }: Boxed): Span | undefined => {
    const beside = parting.filter(edge => overlapY(bbox, edge) > height(bbox) / 2);
    return beside.length ? [beside.length, beside.filter(([x]) => x < bbox[0] + 1).length] : undefined;
  };
  return groupBy(things, thing => placeOf(thing)?.join()).map(group => ({
    things: group,
    isBeside: placeOf(group[0]!) !== undefined,
  }));
}
