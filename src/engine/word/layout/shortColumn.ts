// Finds the last page of a text in two columns, whose right column ends early. Taken for something beside the text, its few
// lines would be mixed into the left column.
import type { Box, WordBlock } from '../../../shared/word/pageLayout';
import { boxAround, byTopThenLeft, height, width } from '../../base/boxes';
import { isNear, largest, smallest, sum } from '../../base/numbers';
import { isParagraph } from '../measures/blocks';
import { isRunningText, LOWEST_COLUMNS, type Columns } from './arrange';

interface Parted {
  above: WordBlock[];
  columns: Columns;
  below: WordBlock[];
}

/** In text sizes: the right column begins as high as the left one, apart from the space above a heading. */
const SAME_TOP = 2;
/** Of the left column's height, which running text fills. */
const MOSTLY = 0.5;

/** Lines that all ended on purpose, as those of a recipe, fill no column from which text would go on in the next. */
const flowsOn = (block: WordBlock) => isParagraph(block) && (block.entry === true || block.lines.some(line => line.softEnd));

export function shortColumn(blocks: WordBlock[], body: number, pageWidth: number): Parted | undefined {
  const isInLeftHalf = ({ bbox }: WordBlock) => bbox[2] < pageWidth / 2 + body && width(bbox) > pageWidth / 4;
  const texts = blocks.filter(block => isRunningText(block) && isInLeftHalf(block));
  if (!texts.some(flowsOn)) return undefined;
  const [left, top, edge] = boxAround(texts);
  const isAcross = ({ bbox }: WordBlock) => bbox[0] < edge && bbox[2] > edge + 1;
  const [ceiling, floor] = [
    largest([-Infinity, ...blocks.filter(block => isAcross(block) && block.bbox[1] < top).map(({ bbox }) => bbox[3])]),
    smallest([Infinity, ...blocks.filter(block => isAcross(block) && block.bbox[1] > top).map(({ bbox }) => bbox[1])]),
  ];
  const between = blocks.filter(({ bbox }) => bbox[1] >= ceiling - 1 && bbox[1] < floor);
  const lists = [between.filter(({ bbox }) => bbox[0] < edge), between.filter(({ bbox }) => bbox[0] >= edge)].map(list =>
    list.sort(byTopThenLeft),
  );
  const [first, second] = lists as [WordBlock[], WordBlock[]];
  if (!first.length || !second.length || second.some(isRunningText)) return undefined;

  const [own, beside] = [boxAround(first), boxAround(second)] as [Box, Box];
  const start = beside[0];
  const end = start + edge - left;
  const isPage =
    height(own) >= LOWEST_COLUMNS * body &&
    sum(texts.map(({ bbox }) => height(bbox))) >= MOSTLY * height(own) &&
    isNear(beside[1], own[1], SAME_TOP * body) &&
    beside[2] <= end + body;
  if (!isPage) return undefined;
  const columns: Columns = {
    way: 'columns',
    columns: [
      [own[0], edge],
      [start, end],
    ],
    lists,
  };
  return {
    above: blocks.filter(({ bbox }) => bbox[1] < ceiling - 1),
    columns,
    below: blocks.filter(({ bbox }) => bbox[1] >= floor),
  };
}
