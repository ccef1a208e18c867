// Sets what a page holds below one another: its text, the lines between, its tables, and the pictures that move with them.
import type { LayoutBand, Span, WordBlock, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { expand } from '../../base/geometry';
import { isParagraph } from '../measures/blocks';
import { inside } from '../measures/boxes';
import { isWhite } from '../measures/colours';
import type { NextId } from '../scan/primitives';
import { wordFont } from '../scan/wordFonts';
import { bandsOf } from './bands';
import { boxesBesideText } from './boxesBesideText';
import { freePictures, freeRules, type PageWork } from './pageWork';
import type { PanelEdge } from './panels';
import { splitAtMeantEnds, type CellRoom } from './paragraphs/splitAtMeantEnds';
import { liesOnPicture, placePictures, shadingOnLostGrounds } from './placePictures';
import { inArea } from './sideBySide';
import { segments } from './tables/grid';
import { linesBesideTables } from './tables/linesBesideTables';

const SHORTEST_SEPARATOR = 30;

/** Some pictures keep their places on the page instead. */
export function setInBands(
  text: WordParagraph[],
  formulas: WordTable[],
  work: PageWork,
  panels: PanelEdge[],
): { bands: LayoutBand[]; pinned: WordPicture[] } {
  const { paragraphs, pictures, shapes, fills, taken, page, body, nextId } = work;
  if (![paragraphs, pictures, shapes, fills].flat().length) return { bands: [], pinned: [] };
  const free = freePictures(work);
  const placed = placePictures(free, text, work);
  const shaded = shadingOnLostGrounds(placed, work);
  const flow = text
    .map(shaded)
    .map(paragraph => (free.some(picture => liesOnPicture(paragraph, picture)) ? { ...paragraph, onPicture: true } : paragraph));
  const boxes = boxesBesideText(
    taken.tables.map(table => withEntries(table, shaded)),
    flow,
    body,
  );
  const blocks = linesBesideTables([...flow, ...formulas, ...separators(work), ...boxes.rest, ...placed.inline], nextId);
  const bands = bandsOf(blocks, [...placed.floats, ...boxes.floats], { body, pageWidth: page[2], panels, nextId });
  return { bands: bands.map(band => withMeantEnds(band, body, nextId)), pinned: placed.pinned };
}

/** A cell with a ground of its own keeps its text as it is. */
const withEntries = (table: WordTable, change: (paragraph: WordParagraph) => WordParagraph): WordTable => ({
  ...table,
  cells: table.cells.map(cell =>
    cell.fill ? cell : { ...cell, blocks: cell.blocks.map(block => (isParagraph(block) ? change(block) : block)) },
  ),
});

/** The level rules that nothing has used become paragraphs with a border. A white one would only take up room. */
function separators(work: PageWork): WordParagraph[] {
  const drawn = work.pictures.filter(({ drawing }) => drawing);
  const covered = [...work.taken.tables.map(({ bbox }) => expand(bbox, 2)), ...drawn.map(({ bbox }) => bbox)];
  const visible = freeRules(work).filter(({ color }) => !isWhite(color));
  return segments(visible, false)
    .map(({ start, end, position, width, color }) => ({ x0: start, x1: end, y0: position, width, color }))
    .filter(({ x0, x1, y0 }) => x1 - x0 >= SHORTEST_SEPARATOR && !covered.some(box => inside(box, (x0 + x1) / 2, y0)))
    .map(({ x0, x1, y0, width, color }) => {
      const half = Math.max(width, 0.5) / 2;
      return {
        type: 'paragraph',
        id: work.nextId(),
        bbox: [x0, y0 - half, x1, y0 + half],
        lines: [],
        rtl: false,
        align: 'left',
        leading: 0,
        size: 1,
        ...wordFont(),
        bold: false,
        rule: { width, color },
      };
    });
}

/** Its paragraphs end where a line ended on purpose. */
function withMeantEnds(band: LayoutBand, body: number, nextId: NextId): LayoutBand {
  function cut(block: WordBlock, room?: CellRoom): WordBlock[] {
    if (isParagraph(block)) return splitAtMeantEnds(block, nextId, room);
    if (block.type === 'picture') return [block];
    const cells = block.cells.map(cell => {
      const inside: Span = [block.xs[cell.col]! + 2, block.xs[cell.col + cell.colSpan]! - 2];
      // A table of one row without rules only holds the page's columns, which are as wide as their longest line.
      const room = { inside, isColumn: !block.ruled && block.ys.length === 2 };
      return { ...cell, blocks: inArea(cell.blocks, inside, body, nextId).flatMap(entry => cut(entry, room)) };
    });
    return [{ ...block, cells }];
  }
  const parts = band.blocks.map(block => cut(block));
  return { ...band, blocks: parts.flat(), column: parts.flatMap((blocks, index) => blocks.map(() => band.column[index]!)) };
}
