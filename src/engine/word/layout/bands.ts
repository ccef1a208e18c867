// Cuts a page into bands, and decides for each how what stands side by side in it is written.
import type { LayoutBand, Span, WordBlock, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { isParagraph, paragraphsInCells, WRAP_DISTANCE } from '../measures/blocks';
import { boxAround, byTop, byTopThenLeft, gutters, height, meet, middleX, overlapY } from '../measures/boxes';
import { stretches } from '../measures/groups';
import { smallest, sum } from '../measures/numbers';
import { wordsIn } from '../measures/texts';
import type { NextId } from '../scan/primitives';
import { areOneLine, joinSideBySide, rowTable, slabsOf, untangled } from './sideBySide';

export interface FloatingPicture {
  picture: WordPicture;
  /** The paragraph beside which it stands. */
  anchor: WordParagraph;
}

interface Setting {
  body: number;
  pageWidth: number;
  nextId: NextId;
}

const MOST_COLUMNS = 4;
/** In text sizes. */
const RAGGED_EDGE = 3;
/** In text sizes. No text can flow through narrower ones, such as a column of check boxes. */
const NARROWEST_COLUMN = 3;
/** In text sizes. What follows a wider one, as a page number does, is in no column. */
const WIDEST_BREAK = 10;
/** In points. */
const USUAL_LINE = 14;
const leastGutter = (body: number) => Math.max(6, 0.8 * body);

export function bandsOf(blocks: WordBlock[], floats: FloatingPicture[], setting: Setting): LayoutBand[] {
  const bands = runsOfSlabs(blocks, setting.body).map(run => bandOf(run.blocks, run.gaps.length > 0, setting));
  for (const float of floats) placeFloat(bands, float);

  const isPlain = (band: LayoutBand) => band.columns.length === 1;
  bands.sort((a, b) => a.top - b.top);
  return stretches(bands, (band, [first]) => isPlain(band) && isPlain(first!)).map(group => group.reduce(mergeBands));
}

/** A band of one column. */
export function singleBand(blocks: WordBlock[]): LayoutBand {
  const [left, top, right, bottom] = boxAround(blocks);
  return {
    columns: [[left, right]],
    blocks: blocks.toSorted(byTopThenLeft),
    column: blocks.map(() => 0),
    breaks: false,
    top,
    bottom,
  };
}

/** Slabs stay together while they keep to the gutters of the first. */
function runsOfSlabs(blocks: WordBlock[], body: number): { blocks: WordBlock[]; gaps: Span[] }[] {
  const least = leastGutter(body);
  const slabs = slabsOf(blocks).map(slab => ({ blocks: slab, gaps: gutters(slab, least) }));

  /** The lines of a ragged column end now here, now there, so a later one may reach a little into the gutter. */
  function crosses({ bbox }: WordBlock, [from, to]: Span): boolean {
    const furthest = Math.max(from + 0.5, Math.min(from + RAGGED_EDGE * body, to - least));
    return bbox[0] < to - 0.5 && bbox[2] > furthest;
  }
  const runs = stretches(slabs, (slab, run) => {
    const { gaps } = run[0]!;
    if (!gaps.length) return !slab.gaps.length;
    const isNear = boxAround(slab.blocks)[1] - boxAround(run.at(-1)!.blocks)[3] <= WIDEST_BREAK * body;
    return isNear && !slab.blocks.some(block => gaps.some(gap => crosses(block, gap)));
  });
  return runs.map(run => ({ blocks: run.flatMap(slab => slab.blocks), gaps: run[0]!.gaps }));
}

function bandOf(blocks: WordBlock[], hasGutters: boolean, { body, pageWidth, nextId }: Setting): LayoutBand {
  const box = boxAround(blocks);
  const span: Span = [box[0], Math.max(pageWidth - 36, box[2])];
  // One line of pieces makes no columns of what stands above and below it.
  const rows = slabsOf(blocks).filter(slab => slab.length > 1);
  const isLoneLine = rows.length === 1 && areOneLine(rows[0]!, () => 2);
  if (!hasGutters || isLoneLine) return singleBand(joinSideBySide(blocks, span, nextId));

  const edges = [box[0], ...gutters(blocks, leastGutter(body)).flat(), box[2]];
  const columns = edges.flatMap((edge, index): Span[] => (index % 2 ? [] : [[edge, edges[index + 1]!]]));
  const standIn = ([x0, x1]: Span) => blocks.filter(({ bbox }) => middleX(bbox) >= x0 - 0.5 && middleX(bbox) <= x1 + 0.5);
  const lists = columns.map(column => joinSideBySide(standIn(column), column, nextId).sort(byTop));

  if (columns.length > MOST_COLUMNS || lists.some(list => !list.length)) {
    return singleBand(untangled(blocks, span, nextId));
  }
  const withNotes = bandWithSideNotes(columns, lists);
  if (withNotes) return withNotes;

  const narrowest = smallest(columns.map(([x0, x1]) => x1 - x0));
  const hasTable = narrowest >= 12 * body && blocks.some(block => block.type === 'table');
  const isTall = height(box) >= 8 * body && (hasTable || lists.every(list => sum(list.map(lineCount)) >= 3));
  const isForm = blocks.some(block => block.type === 'table' && block.ruled) && !blocks.some(isRunningText);
  if (!isTall || isForm || narrowest < NARROWEST_COLUMN * body) return singleBand([rowTable(columns, lists, nextId)]);
  const column = lists.flatMap((list, index) => list.map(() => index));
  return { columns, blocks: lists.flat(), column, breaks: true, top: box[1], bottom: box[3] };
}

const isRunningText = (block: WordBlock) => isParagraph(block) && block.lines.length >= 3 && wordsIn(block) > 15;

function lineCount(block: WordBlock): number {
  if (block.type === 'table') return block.ys.length;
  return isParagraph(block) ? block.lines.length : Math.floor(height(block.bbox) / USUAL_LINE);
}

function bandWithSideNotes(columns: Span[], lists: WordBlock[][]): LayoutBand | undefined {
  const [left = 0, right = 0] = columns.map(([x0, x1]) => x1 - x0);
  if (columns.length !== 2 || Math.max(left, right) < 2.2 * Math.min(left, right)) return undefined;
  const [notes = [], main = []] = left < right ? lists : lists.toReversed();
  const isStacked = !main.some(a => main.some(b => a !== b && overlapY(a.bbox, b.bbox) >= 1));
  if (!isStacked || sum(main.filter(isParagraph).map(lineCount)) < 4) return undefined;
  if (!notes.every(isParagraph) || notes.some(note => note.lines.length > 8)) return undefined;

  const band = singleBand(main);
  for (const note of notes.toReversed()) {
    note.side = true;
    const beside = band.blocks.findIndex(({ bbox }) => bbox[3] >= note.bbox[1]);
    insert(band, beside < 0 ? band.blocks.length : beside, note, 0);
  }
  return band;
}

function placeFloat(bands: LayoutBand[], { picture, anchor }: FloatingPicture): void {
  const holdsInCell = (block: WordBlock) => block.type === 'table' && paragraphsInCells(block).includes(anchor);
  const band = bands.find(({ blocks }) => blocks.includes(anchor)) ?? bands.find(({ blocks }) => blocks.some(holdsInCell));
  if (band) {
    const index = band.blocks.findIndex(block => block === anchor || holdsInCell(block));
    // Text runs around a picture, but a table would be pushed below it.
    const meetsTable = band.blocks.some(block => block.type === 'table' && meet(block.bbox, picture.bbox, WRAP_DISTANCE));
    insert(band, index, { ...picture, behind: meetsTable }, band.column[index]!);
  } else bands.push(singleBand([{ ...picture, float: false }]));
}

function insert(band: LayoutBand, index: number, block: WordBlock, column: number): void {
  band.blocks.splice(index, 0, block);
  band.column.splice(index, 0, column);
}

function mergeBands(upper: LayoutBand, lower: LayoutBand): LayoutBand {
  const [a, b] = [upper.columns[0]!, lower.columns[0]!];
  return {
    ...upper,
    columns: [[Math.min(a[0], b[0]), Math.max(a[1], b[1])]],
    blocks: [...upper.blocks, ...lower.blocks],
    column: [...upper.column, ...lower.column],
    bottom: Math.max(upper.bottom, lower.bottom),
  };
}
