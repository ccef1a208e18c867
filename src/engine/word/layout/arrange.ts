// Decides how things that lie side by side are written. This is the only place that does; others write what it chose.
import type { Box, Span, WordBlock, WordParagraph } from '../../../shared/word/pageLayout';
import {
  boxAround,
  byLeft,
  byTopThenLeft,
  gutters,
  height,
  meet,
  middleX,
  middleY,
  overlapX,
  overlapY,
  type Boxed,
} from '../../base/boxes';
import { union } from '../../base/geometry';
import { neighbours, stretches } from '../../base/groups';
import { isNear, largest, smallest } from '../../base/numbers';
import { MOST_WORD_COLUMNS } from '../../drawn/grid';
import { isParagraph, leastBox, paragraphsInCells, picturesIn } from '../measures/blocks';
import { NARROWEST_GUTTER, standLevel } from '../measures/rows';
import { wordsIn } from '../measures/texts';
import { byPanel, type PanelEdge } from './panels';

export interface Columns {
  way: 'columns' | 'row';
  columns: Span[];
  /** What stands in each. */
  lists: WordBlock[][];
}

/** From what whoever goes on writing can best work with to what they can worst. */
export type Arrangement =
  /** One below the other. */
  | { way: 'flow'; blocks: WordBlock[] }
  /** Pieces of one line, parted by tabs. */
  | { way: 'line'; pieces: WordParagraph[] }
  /** Word's own columns, in which text goes on at the top of the next, or one row of a table without lines. */
  | Columns
  /** A table without lines in which each thing spans as many rows and columns as it needs. */
  | { way: 'grid'; blocks: WordBlock[] }
  /** Line by line, as the ingredients of a recipe that were typed with tabs: each block by itself would tear the rows apart. */
  | { way: 'lines'; blocks: WordBlock[] };

/** Blocks that keep to the same gutters. */
interface Run {
  blocks: WordBlock[];
  gaps: Span[];
}

/** More are the cells of rows, unless below their heads nothing stands level. */
const MOST_COLUMNS = 4;
/** In text sizes: a line of a ragged column reaches no further into the gutter. */
const RAGGED_EDGE = 3;
/** In text sizes: the highest gap within a column. What stands below a higher one, as a page number does, is in none. */
const WIDEST_BREAK = 10;
/** In text sizes: lower ones are entries beside each other, and no text that flows on from column to column. */
export const LOWEST_COLUMNS = 8;
/** Of the widest of Word's columns. */
const NARROWEST_COLUMN = 2 / 3;
/** In points. */
const LEAST_APART = 1;
/** In points. The lines below make up for less. */
const LEAST_DISPLACEMENT = 3;
/** In points. Set close, the lines of two paragraphs touch. */
const LEAST_WITHIN = 0.5;

const leastGutter = (body: number) => Math.max(6, NARROWEST_GUTTER * body);
const areApart = (row: WordBlock[]) => neighbours(row).every(([a, b]) => b.bbox[0] >= a.bbox[2] - 0.5);
const isRule = (block: WordBlock) => isParagraph(block) && block.rule !== undefined;
const isEntry = (block: WordBlock) => isParagraph(block) && block.entry === true;
export const isRunningText = (block: WordBlock) =>
  isEntry(block) || (isParagraph(block) && block.lines.length >= 3 && wordsIn(block) > 15);

/** From the top of the page, or of a cell. `body` is the size of most text. */
export function arrange(blocks: WordBlock[], body: number, panels: PanelEdge[] = []): Arrangement[] {
  const parts = byPanel(blocks, panels);
  const beside = parts.filter(({ isBeside }) => isBeside).map(({ things }) => ({ things, bbox: boxAround(things) }));
  // What stands below another panel may stand between the same edges as what is on it.
  const sides = stretches(beside.toSorted(byLeft), ({ bbox }, column) => bbox[0] < boxAround(column)[2] - 1);
  if (sides.length < 2) return runsOfSlabs(blocks, body).flatMap(run => arrangeRun(run, body));
  const onPanels = sides.map(column => column.flatMap(({ things }) => things));
  const columns = onPanels.map((list): Span => [boxAround(list)[0], boxAround(list)[2]]);
  const [, top, , bottom] = boxAround(onPanels.flat());
  const around = parts.flatMap(({ things, isBeside }) => (isBeside ? [] : things));
  // Below the end of a panel, a line may still stand beside what is on the next one.
  const standsIn = ({ bbox }: WordBlock, [from, to]: Span) =>
    bbox[0] >= from && bbox[2] <= to && middleY(bbox) > top && middleY(bbox) < bottom;
  const lists = onPanels.map((list, at) =>
    [...list, ...around.filter(block => standsIn(block, columns[at]!))].sort(byTopThenLeft),
  );
  const others = around.filter(block => !columns.some(column => standsIn(block, column)));
  return [{ way: holdFlowingText(columns, lists) ? 'columns' : 'row', columns, lists }, ...arrange(others, body)];
}

/** A formula reaches into the lines around it, but its number doesn't. */
function roomOf(block: WordBlock): Box {
  const numbers = block.type === 'table' && picturesIn([block]).some(({ formula }) => formula) ? paragraphsInCells(block) : [];
  return numbers.length ? boxAround(numbers) : leastBox(block);
}

/** The groups of blocks whose heights chain into one stretch of the page, from the top. */
function slabsOf(blocks: WordBlock[]): WordBlock[][] {
  const boxed = blocks.map(block => ({ block, bbox: roomOf(block) }));
  const overlapsSlab = ({ bbox }: Boxed, slab: Boxed[]) =>
    slab.some(earlier => bbox[1] < Math.max(earlier.bbox[3] - 1, earlier.bbox[1] + 0.1));
  return stretches(boxed.toSorted(byTopThenLeft), overlapsSlab).map(slab => slab.map(({ block }) => block));
}

/** Slabs stay together while they keep to the gutters of the first. */
function runsOfSlabs(blocks: WordBlock[], body: number): Run[] {
  const least = leastGutter(body);
  const slabs = slabsOf(blocks).map(slab => ({ blocks: slab, gaps: gutters(slab, least) }));

  /**
   * The lines of a ragged column end now here, now there, so a later one may reach a little into the gutter. The rule under a
   * title shows how wide the column is. What begins in the gutter, as the page's number does, is in no column.
   */
  function crosses(block: WordBlock, [from, to]: Span): boolean {
    const reach = isRule(block) || isEntry(block) ? Infinity : block.bbox[0] > from ? 0 : RAGGED_EDGE * body;
    const furthest = Math.max(from + 0.5, Math.min(from + reach, to - least));
    return block.bbox[0] < to - 0.5 && block.bbox[2] > furthest;
  }
  const runs = stretches(slabs, (slab, run) => {
    const { gaps } = run[0]!;
    if (!gaps.length) return !slab.gaps.length;
    const isClose = boxAround(slab.blocks)[1] - boxAround(run.at(-1)!.blocks)[3] <= WIDEST_BREAK * body;
    return isClose && !slab.blocks.some(block => gaps.some(gap => crosses(block, gap)));
  });
  return withHeads(
    runs.map(run => ({ blocks: run.flatMap(slab => slab.blocks), gaps: run[0]!.gaps })),
    body,
  );
}

/**
 * The titles of two columns are shorter than these, and stand level by chance. So are the short last lines and the items that
 * may stand at the head of columns, where their gutter looks wider.
 */
function withHeads(runs: Run[], body: number): Run[] {
  const isHeaded = (below: Run, above: Run) => {
    const { columns, lists } = columnsOf(below.blocks, leastGutter(body));
    const standsIn = ({ bbox }: WordBlock, isAtEdge: boolean) =>
      columns.some(([from, to]) => (isAtEdge ? isNear(bbox[0], from, 1) : bbox[0] > from - 1) && bbox[2] <= to + 1);
    const isTitle = (block: WordBlock) => isParagraph(block) && block.lines.length === 1 && standsIn(block, true);
    const areTitles = above.blocks.length === columns.length && above.blocks.every(isTitle);
    const areText = above.blocks.some(isRunningText) && above.blocks.every(block => standsIn(block, !isRunningText(block)));
    return (areTitles || (above.gaps.length > 0 && areText)) && holdFlowingText(columns, lists);
  };
  return stretches(runs, (run, heads) => heads.length === 1 && run.gaps.length > 0 && isHeaded(run, heads[0]!)).map(parts => ({
    blocks: parts.flatMap(({ blocks }) => blocks),
    gaps: parts.at(-1)!.gaps,
  }));
}

function arrangeRun({ blocks, gaps }: Run, body: number): Arrangement[] {
  const slabs = slabsOf(blocks);
  const eachAlone = () => slabs.flatMap(arrangeSlab);
  // Lines of pieces make no columns of what stands above and below them, unless they are the lines of an index.
  const isIndex = blocks.some(isEntry) && height(boxAround(blocks)) >= LOWEST_COLUMNS * body;
  if (!gaps.length || (!isIndex && slabs.every(slab => areOneLine(slab) || slab.length === 1))) return eachAlone();

  const { columns, lists } = columnsOf(blocks, leastGutter(body));
  if (columns.length < 2 || lists.some(list => list.every(isRule))) return eachAlone();
  if (columns.length > MOST_COLUMNS) {
    const alone = eachAlone();
    const isUnlevel = alone.some(({ way }) => way === 'grid') && !alone.slice(1).some(({ way }) => way === 'line');
    if (!isUnlevel) return alone;
  }
  if (holdFlowingText(columns, lists)) return [{ way: 'columns', columns, lists }];
  const end = endOfList(lists);
  const below = blocks.filter(({ bbox }) => bbox[1] >= end);
  if (below.length) return [blocks.filter(block => !below.includes(block)), below].flatMap(part => arrange(part, body));
  return rowsOfLabels(lists).map(row => ({ way: 'row', columns, lists: row }));
}

/** Where the first column goes on below the others with what stands further out than a list's items, as the next heading does. */
function endOfList([items = [], ...others]: WordBlock[][]): number {
  const floor = largest(others.flat().map(({ bbox }) => bbox[3]));
  const next = items.findIndex(({ bbox }) => bbox[1] >= floor);
  const left = smallest(items.slice(0, next).map(({ bbox }) => bbox[0]));
  const outside = items.slice(next).find(({ bbox }) => bbox[0] < left - LEAST_DISPLACEMENT);
  return next > 0 && outside ? outside.bbox[1] : Infinity;
}

/** Dates and the like stay beside what they belong to, however much is added above. */
function rowsOfLabels(lists: WordBlock[][]): WordBlock[][][] {
  const [labels = [], texts = [], more] = lists;
  const isLabel = (label: WordBlock) =>
    isParagraph(label) && label.lines.length === 1 && texts.some(text => areLevel(label, text));
  if (more || !labels.every(isLabel)) return [lists];

  const rowOf = (top: number) => labels.filter(({ bbox }) => bbox[1] <= top + LEAST_DISPLACEMENT).length;
  const isWhole = ({ bbox }: WordBlock) => rowOf(bbox[1]) > 0 && rowOf(bbox[1]) === rowOf(bbox[3] - 2 * LEAST_DISPLACEMENT);
  if (!texts.every(isWhole)) return [lists];
  return labels.map((label, row) => [[label], texts.filter(({ bbox }) => rowOf(bbox[1]) === row + 1)]);
}

function areLevel(a: WordBlock, b: WordBlock): boolean {
  const [one, other] = [a, b].map(block => (isParagraph(block) ? block.lines[0]?.baseline : undefined));
  return isParagraph(a) && standLevel(one ?? NaN, other ?? NaN, a.size);
}

function columnsOf(blocks: WordBlock[], narrowestGutter: number): Pick<Columns, 'columns' | 'lists'> {
  const [left, , right] = boxAround(blocks);
  const edges = [left, ...gutters(blocks, narrowestGutter).flat(), right];
  const columns = edges.flatMap((edge, index): Span[] => (index % 2 ? [] : [[edge, edges[index + 1]!]]));
  const standIn = ([x0, x1]: Span) => blocks.filter(({ bbox }) => middleX(bbox) >= x0 - 0.5 && middleX(bbox) <= x1 + 0.5);
  return { columns, lists: columns.map(column => standIn(column).sort(byTopThenLeft)) };
}

/** Anything else would run on into the next column as soon as somebody adds a line. */
function holdFlowingText(columns: Span[], lists: WordBlock[][]): boolean {
  const widths = columns.map(([x0, x1]) => x1 - x0);
  return smallest(widths) > NARROWEST_COLUMN * largest(widths) && lists.every(list => list.some(isRunningText));
}

function arrangeSlab(slab: WordBlock[]): Arrangement[] {
  const row = slab.toSorted(byLeft);
  if (row.length > 1 && areApart(row) && row.length <= MOST_WORD_COLUMNS && !row.some(isRule)) {
    if (areOneLine(row)) return [{ way: 'line', pieces: row }];
    return [{ way: 'row', columns: row.map(({ bbox }): Span => [bbox[0], bbox[2]]), lists: row.map(block => [block]) }];
  }
  // Of several things beside one, none has to stand level with another.
  const besideOne = columnsOf(slab, LEAST_APART);
  const rules = besideOne.lists.find(list => list.every(isRule)) ?? [];
  const areApartFromRules = !slab.some(isRule) || rules.some(rule => slab.some(text => standsAmid(rule, text)));
  if (besideOne.lists.length === 2 && besideOne.lists.some(list => list.length === 1) && areApartFromRules) {
    return [{ way: 'row', ...besideOne }];
  }
  if (areTorn(slab)) return [{ way: 'lines', blocks: slab }];
  const lines = levelBlocks(slab);
  if (
    displace(lines, () => true) &&
    displace(
      slab.map(block => [block]),
      (a, b) => overlapX(a, b) < 1,
    )
  ) {
    return [{ way: 'grid', blocks: slab }];
  }
  return linesOf(slab);
}

/** Whether one of them stands beside a line of another, within its box. No table holds both. */
const areTorn = (slab: WordBlock[]) =>
  slab.some(block => isParagraph(block) && !isRunningText(block) && slab.some(other => standsAmidLines(other, block)));

/** As an answer behind the first of several questions does, above the end of a longer one. */
export const standsAmidLines = ({ bbox }: Boxed, { bbox: whole, lines }: WordParagraph) =>
  lines.length > 1 && meet(bbox, whole, -LEAST_WITHIN) && !lines.some(line => meet(line.bbox, bbox, -LEAST_WITHIN));

/** As the first lines to write on beside a question that is as high as all of them. */
const standsAmid = ({ bbox: [, y] }: WordBlock, text: WordBlock) =>
  isParagraph(text) && text.lines.length > 1 && y > text.bbox[1] && y < text.lines.at(-1)!.bbox[1];

function levelBlocks(slab: WordBlock[]): WordBlock[][] {
  return stretches(slab, (block, [first]) => areOneLine([first!, block])).flatMap(level =>
    areApart(level.toSorted(byLeft)) ? [level] : level.map(block => [block]),
  );
}

/** One below the other, but for the pieces of one line. */
export const linesOf = (slab: WordBlock[]): Arrangement[] =>
  levelBlocks(slab).map(line =>
    areOneLine(line) && line.length > 1 ? { way: 'line', pieces: line } : { way: 'flow', blocks: line },
  );

/** Single lines that read from the left and share a baseline. */
function areOneLine(blocks: WordBlock[]): blocks is WordParagraph[] {
  if (!blocks.every(isParagraph) || blocks.some(({ lines, rtl }) => lines.length !== 1 || rtl)) return false;
  return blocks.every(block => standLevel(block.lines[0]!.baseline, blocks[0]!.lines[0]!.baseline, block.size));
}

/** Whether two of the rows for which `counts` holds need the same stretch of the page's height. */
function displace(rows: WordBlock[][], counts: (a: Box, b: Box) => boolean): boolean {
  const boxes = rows.map(row => row.map(leastBox).reduce(union));
  return boxes.some((a, index) => boxes.slice(index + 1).some(b => overlapY(a, b) > LEAST_DISPLACEMENT && counts(a, b)));
}
