// Foresees which lines Word sets beside or below others than the page: what overlapped there can't in Word, and moves down. It only
// tells.
import type { Box, PageLayout, Span, WordBlock, WordLine, WordTable } from '../../../shared/word/pageLayout';
import { byLeft, byTop, holdsCentre, overlap, overlapX, type Boxed } from '../../base/boxes';
import { expand } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import { neighbours } from '../../base/groups';
import { isNear, largest } from '../../base/numbers';
import { lineSize } from '../layout/paragraphs/lineMeasures';
import { extent, isParagraph, paragraphsIn } from '../measures/blocks';
import { isFigure, LETTER_OR_DIGIT, lineText } from '../measures/texts';
import { borderAbove, bottomAfter, squeezed, stacked, stackHeight } from './heights';

// All in text sizes.
/** What stands further apart isn't read together. */
const NEAR = 12;
/** Baselines that differ by less are level on the page. */
const LEVEL = 0.3;
/** What moved by more no longer stands beside the other. */
const APART = 0.75;
/** Of a line's height. */
const MOST_COVERED = 0.3;
const ENDS_IN_FIGURE = /\s[\d.,]*\d\s*\p{Sc}?$/u;

interface Placed extends Boxed {
  /** In points: by how much it stands lower than on the page. */
  lower: number;
}

interface PlacedLine extends Placed {
  line: WordLine;
  size: number;
  /** What runs on from it. */
  next?: WordLine;
  /** Each of Word's columns is read by itself, and so is a block that keeps its place. */
  column: Span | WordBlock;
  /** Amid running text, which is not read together with what stands beside it. */
  isRunning: boolean;
}

interface PlacedCell extends Placed {
  lines: ReadonlySet<WordLine>;
}

export function withMovedLinesTold(page: PageLayout): PageLayout {
  const moved = page.scanned ? 0 : countMovedLines(page);
  return moved ? { ...page, readOtherwise: (page.readOtherwise ?? 0) + moved } : page;
}

/** In points: how far the page's text reaches beyond its foot, where Word begins another page. What keeps its place can't. */
export function overflowOf(page: PageLayout): number {
  const flowing = placesIn(page).lines.filter(({ column }) => Array.isArray(column));
  return largest(flowing.map(({ bbox, lower }) => bbox[3] + lower)) - page.height;
}

/** Of each box, how many lines Word sets lower than the page does. */
export function linesBelowPlace(page: PageLayout, boxes: Box[]): number[] {
  const below = placesIn(page).lines.filter(({ lower, size }) => lower > APART * size);
  return boxes.map(box => below.filter(({ bbox }) => holdsCentre(box, bbox)).length);
}

function countMovedLines(page: PageLayout): number {
  const { lines, cells, formulas } = placesIn(page);
  const [linesNear, cellsNear, formulasNear] = [gridOf(lines), gridOf(cells), gridOf(formulas)];
  const movesFrom = (one: PlacedLine, other: Placed) => !isNear(one.lower, other.lower, APART * one.size);

  function leavesRow(one: PlacedLine): boolean {
    const [, top, right, bottom] = one.bbox;
    const isBehind = ({ bbox, line, size }: PlacedLine) =>
      bbox[0] >= right - 1 && isNear(line.baseline, one.line.baseline, LEVEL * Math.min(size, one.size));
    const [next] = linesNear([right, top, right + NEAR * one.size, bottom])
      .filter(isBehind)
      .sort(byLeft);
    return next?.column === one.column && !next!.isRunning && !one.isRunning && movesFrom(one, next!);
  }
  function passesNext(one: PlacedLine): boolean {
    const [left, , right, bottom] = one.bbox;
    const isBelow = ({ bbox, line, size }: PlacedLine) =>
      line.baseline > one.line.baseline + size / 2 && overlapX(bbox, one.bbox) > Math.min(size, one.size) / 2;
    const [next] = linesNear([left, bottom, right, bottom + NEAR * one.size])
      .filter(isBelow)
      .sort(byTop);
    return next?.column === one.column && next!.line.baseline + next!.lower <= one.line.baseline + one.lower;
  }
  const leavesCell = (one: PlacedLine) =>
    cellsNear(one.bbox).some(cell => holdsCentre(cell.bbox, one.bbox) && !cell.lines.has(one.line) && movesFrom(one, cell));
  /** Of which it is a part. */
  const leavesFormula = (one: PlacedLine) =>
    formulasNear(expand(one.bbox, one.size)).some(formula => {
      const isLevel = one.line.baseline > formula.bbox[1] && one.line.baseline < formula.bbox[3];
      return isLevel && movesFrom(one, formula);
    });
  const fixed = (page.overlays ?? []).map(({ bbox }) => bbox);
  function comesToLieOn({ bbox: [left, top, right, bottom], lower }: PlacedLine, picture: Box): boolean {
    const covered = (y: number) => overlap(top + y, bottom + y, picture[1], picture[3]);
    return overlap(left, right, picture[0], picture[2]) > 0 && covered(lower) - covered(0) > MOST_COVERED * (bottom - top);
  }
  const figureBeside = ({ bbox: [, top, right, bottom], baseline }: WordLine, column: Span | WordBlock) =>
    linesNear([right, top, page.width, bottom]).find(
      other =>
        other.column === column &&
        other.bbox[0] >= right - 1 &&
        isNear(other.line.baseline, baseline, LEVEL * other.size) &&
        isFigure(lineText(other.line)),
    );
  /** Of two dishes with a price each, the second would begin behind the first. The first price may be a part of its line. */
  function joinsRows({ line, next, column }: PlacedLine): boolean {
    const figure = next && !isFigure(lineText(line)) && figureBeside(next, column);
    if (!figure) return false;
    const endsInFigure = ENDS_IN_FIGURE.test(lineText(line)) && isNear(line.bbox[2], figure.bbox[2], figure.size);
    return endsInFigure || figureBeside(line, column) !== undefined;
  }
  const isHidden = (one: PlacedLine) => fixed.some(picture => comesToLieOn(one, picture));
  const moved = lines.filter(one => leavesRow(one) || passesNext(one) || leavesCell(one) || leavesFormula(one) || isHidden(one));
  return moved.length + 2 * lines.filter(joinsRows).length;
}

function gridOf<Item extends Boxed>(items: Item[]): Grid<Item>['near'] {
  const grid = new Grid<Item>(32);
  for (const item of items) grid.add(item.bbox, item);
  return box => grid.near(box);
}

interface Places {
  lines: PlacedLine[];
  cells: PlacedCell[];
  formulas: Placed[];
}

/** The ruled cells, and the lines that can be read, as the page's blocks are written below one another. */
function placesIn({ bands }: PageLayout): Places {
  const lines: PlacedLine[] = [];
  const formulas: Placed[] = [];
  const cells: PlacedCell[] = [];

  function place(block: WordBlock, lower: number, column: Span | WordBlock): void {
    if (block.type === 'table') placeCells(block, lower, column);
    if (block.type === 'picture' && block.formula) formulas.push({ bbox: block.bbox, lower });
    if (!isParagraph(block) || block.turned) return;
    block.lines.forEach((line, index, { length }) => {
      if (!LETTER_OR_DIGIT.test(lineText(line))) return;
      const isRunning = length > 2 && (line.softEnd ?? block.lines[index - 1]?.softEnd) === true;
      const next = block.lines[index + 1];
      lines.push({ line, bbox: line.bbox, size: lineSize(line), lower, column, isRunning, ...(next && { next }) });
    });
  }
  function placeCells(table: WordTable, lower: number, column: Span | WordBlock): void {
    let above = lower;
    neighbours(table.ys).forEach(([top, bottom], row) => {
      const starting = table.cells.filter(cell => cell.row === row);
      for (const { bbox, blocks, rowSpan } of starting) {
        const own = () => new Set(paragraphsIn(blocks).flatMap(({ lines }) => lines));
        if (table.ruled) cells.push({ bbox, lower: above, lines: own() });
        placeInTurn(blocks, top, above, column, table.ys[row + rowSpan]);
      }
      const needed = starting
        .filter(({ rowSpan }) => rowSpan === 1)
        .map(({ blocks }) => stackHeight(stacked(blocks, top, bottom)));
      above += Math.max(0, largest(needed) + borderAbove(table, row) - (bottom - top));
    });
  }
  /** Answers how far down they reach. */
  function placeInTurn(blocks: WordBlock[], top: number, lower: number, column: Span | WordBlock, bottom?: number): number {
    return blocks.reduce((cursor, source) => {
      if (keepsPlace(source)) {
        place(source, 0, source);
        return cursor;
      }
      const block = squeezed(source, cursor, bottom);
      place(block, lower + Math.max(0, cursor - extent(block)[0]), column);
      return bottomAfter(cursor, block);
    }, top);
  }

  bands.reduce((top, { blocks, column, columns }) => {
    const blocksIn = (index: number) => blocks.filter((_, at) => column[at] === index);
    return largest([top, ...columns.map((own, index) => placeInTurn(blocksIn(index), top, 0, own))]);
  }, 0);
  return { lines, cells, formulas };
}

const keepsPlace = (block: WordBlock) => (isParagraph(block) ? block.side : block.float) === true;
