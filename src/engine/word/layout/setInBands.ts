// Sets what a page holds below one another: its text, the lines between, its tables, and the pictures that move with them.
import type { LayoutBand, Span, WordBlock, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { QUANTITY } from '../../paragraphs/softEnds';
import { isParagraph, paragraphsInCells } from '../measures/blocks';
import { standLevel } from '../measures/rows';
import { lineText } from '../measures/texts';
import { standsAmidLines } from './arrange';
import { overlapX } from '../../base/boxes';
import { isWhite } from '../../base/colours';
import { Grid } from '../../base/Grid';
import type { Fill } from '../../drawn/drawing';
import type { NextId } from '../scan/primitives';
import { bandsOf } from './bands';
import { boxesBesideText } from './boxesBesideText';
import { freeFills, freePictures, type PageWork } from './pageWork';
import type { PanelEdge } from './panels';
import { withHighlights } from './paragraphs/marks';
import { splitAtMeantEnds, type CellRoom } from './paragraphs/splitAtMeantEnds';
import { liesOnPicture, placePictures, shadingOnLostGrounds } from './placePictures';
import { placeSeparators, separators, uprightLines } from './separators';
import { inArea } from './sideBySide';
import { linesBesideTables } from './tables/linesBesideTables';

/** Some pictures keep their places on the page instead. */
export function setInBands(
  text: WordParagraph[],
  formulas: WordTable[],
  work: PageWork,
  panels: PanelEdge[],
): { bands: LayoutBand[]; pinned: WordPicture[] } {
  const { paragraphs, pictures, shapes, fills, page, body, nextId } = work;
  if (![paragraphs, pictures, shapes, fills].flat().length) return { bands: [], pinned: [] };
  const free = freePictures(work);
  const placed = placePictures(free, text, work);
  const readable = shadingOnLostGrounds(placed, work);
  const strokes = new Grid<Fill>(64);
  for (const fill of [...freeFills(work), ...work.leftInTables, ...work.strokes])
    if (!isWhite(fill.color)) strokes.add(fill.rect, fill);
  const shaded = (paragraph: WordParagraph) => withHighlights(readable(paragraph), strokes.near(paragraph.bbox));
  const [loose, tables] = partTables(work.tables, text);
  const flow = [...text, ...loose]
    .map(shaded)
    .map(paragraph => (free.some(picture => liesOnPicture(paragraph, picture)) ? { ...paragraph, onPicture: true } : paragraph));
  const { tables: ruled, between } = placeSeparators(
    tables.map(table => withEntries(table, shaded)),
    separators(work),
  );
  const boxes = boxesBesideText(ruled, flow, body);
  const parted = partBesideOthers(flow, nextId);
  const blocks = linesBesideTables(
    [...parted, ...formulas, ...between, ...boxes.rest, ...placed.inline, ...placed.inRows],
    nextId,
  );
  const bands = bandsOf(blocks, [...placed.floats, ...boxes.floats], { body, pageWidth: page[2], panels, nextId });
  return { bands: bands.map(band => withMeantEnds(band, body, nextId)), pinned: [...placed.pinned, ...uprightLines(work)] };
}

/**
 * What stands beside the first lines of a paragraph, above the end of a longer one, stays there only when each line is a paragraph of
 * its own: an answer behind the first of several questions, or the second column of ingredients above what to do with them.
 */
function partBesideOthers(flow: WordParagraph[], nextId: NextId): WordParagraph[] {
  return flow.flatMap(paragraph =>
    flow.some(other => standsAmidLines(other, paragraph) || areIngredients(paragraph, other))
      ? splitAtMeantEnds(paragraph, nextId)
      : paragraph,
  );
}

/** Typed with tabs, each row of them belongs to the recipe whose name stands above it. */
function areIngredients(own: WordParagraph, beside: WordParagraph): boolean {
  if (own.lines.length + beside.lines.length < 3 || overlapX(own.bbox, beside.bbox) > 0) return false;
  const amounts = ({ lines }: WordParagraph) => lines.filter(line => QUANTITY.test(lineText(line)));
  return amounts(own).some(line => amounts(beside).some(({ baseline }) => standLevel(line.baseline, baseline, own.size)));
}

/** The entries of those that in truth go on rows of the text beside them, and the other tables. */
function partTables(tables: readonly WordTable[], text: WordParagraph[]): [WordParagraph[], WordTable[]] {
  const goesOn = (table: WordTable) =>
    !table.ruled && paragraphsInCells(table).some(entry => text.some(paragraph => standsAmidLines(entry, paragraph)));
  const [loose, whole] = [tables.filter(goesOn), tables.filter(table => !goesOn(table))];
  return [loose.flatMap(paragraphsInCells), whole];
}

/** A cell with a ground of its own keeps its text as it is. */
const withEntries = (table: WordTable, change: (paragraph: WordParagraph) => WordParagraph): WordTable => ({
  ...table,
  cells: table.cells.map(cell =>
    cell.fill ? cell : { ...cell, blocks: cell.blocks.map(block => (isParagraph(block) ? change(block) : block)) },
  ),
});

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
