// Cuts a page into bands: those that are set in columns, and those that are not.
import type { LayoutBand, Span, WordBlock, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { boxAround, byTopThenLeft, meet, overlapY } from '../../base/boxes';
import { stretches } from '../../base/groups';
import { largest, smallest } from '../../base/numbers';
import { extent, isParagraph, paragraphsInCells, WRAP_DISTANCE } from '../measures/blocks';
import type { NextId } from '../scan/primitives';
import { arrange, type Columns } from './arrange';
import type { PanelEdge } from './panels';
import { shortColumn } from './shortColumn';
import { inArea, written } from './sideBySide';

/** In points. */
const LEAST_BESIDE = 3;

export interface FloatingBlock {
  block: WordPicture | WordTable;
  /** The id of the paragraph beside which it stands. */
  anchor: number;
}

interface Setting {
  body: number;
  pageWidth: number;
  panels: PanelEdge[];
  nextId: NextId;
}

export function bandsOf(
  blocks: WordBlock[],
  floats: FloatingBlock[],
  { body, pageWidth, panels, nextId }: Setting,
): LayoutBand[] {
  const right = largest([pageWidth - 36, ...blocks.map(({ bbox }) => bbox[2])]);
  const span: Span = [smallest(blocks.map(({ bbox }) => bbox[0])), right];
  const parted = shortColumn(blocks, body, pageWidth);
  const arranged = parted
    ? [...arrange(parted.above, body, panels), parted.columns, ...arrange(parted.below, body, panels)]
    : arrange(blocks, body, panels);
  const bands = arranged.map(arrangement =>
    arrangement.way === 'columns' ? bandOfColumns(arrangement, body, nextId) : singleBand(written(arrangement, span, nextId)),
  );
  for (const float of floats) placeFloat(bands, float);

  const isPlain = (band: LayoutBand) => band.columns.length === 1;
  const topOf = ({ blocks }: LayoutBand) => smallest(blocks.map(topOfText));
  bands.sort((a, b) => topOf(a) - topOf(b));
  return stretches(bands, (band, [first]) => isPlain(band) && isPlain(first!)).map(group => group.reduce(mergeBands));
}

/** The box of a formula's font may reach far above its line, and so may a picture above the text beside which it floats. */
function topOfText(block: WordBlock): number {
  if (isParagraph(block)) return extent({ ...block, leading: block.size })[0];
  return block.float ? Infinity : block.bbox[1];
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

function bandOfColumns({ columns, lists }: Columns, body: number, nextId: NextId): LayoutBand {
  const [, top, , bottom] = boxAround(lists.flat());
  const parts = lists.map((list, index) => inArea(list, columns[index]!, body, nextId));
  const column = parts.flatMap((blocks, index) => blocks.map(() => index));
  return { columns, blocks: parts.flat(), column, breaks: true, top, bottom };
}

function placeFloat(bands: LayoutBand[], { block: float, anchor }: FloatingBlock): void {
  const holdsInCell = (block: WordBlock) => block.type === 'table' && paragraphsInCells(block).some(({ id }) => id === anchor);
  const isAnchor = ({ id }: WordBlock) => id === anchor;
  const band = bands.find(({ blocks }) => blocks.some(isAnchor)) ?? bands.find(({ blocks }) => blocks.some(holdsInCell));
  if (band) {
    const index = band.blocks.findIndex(block => isAnchor(block) || holdsInCell(block));
    // Text runs around a picture, but a table would be pushed below it, also from further right.
    const beside = bands.flatMap(({ blocks }) => blocks.filter(({ bbox }) => overlapY(bbox, float.bbox) > LEAST_BESIDE));
    const standsFirst = beside.every(({ bbox }) => bbox[0] >= float.bbox[2]);
    const meetsTable = bands.some(({ blocks }) =>
      blocks.some(
        block =>
          block.type === 'table' && (meet(block.bbox, float.bbox, WRAP_DISTANCE) || (standsFirst && beside.includes(block))),
      ),
    );
    insert(band, index, float.type === 'picture' ? { ...float, behind: meetsTable } : float, band.column[index]!);
  } else bands.push(singleBand([{ ...float, float: false }]));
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
