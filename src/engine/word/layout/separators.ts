// Writes the level lines that nothing has used as paragraphs with a border: between blocks, or in the cell that holds them.
import type { Box, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import { byTop, holds, holdsCentre, inside, meet, width } from '../../base/boxes';
import { isWhite } from '../../base/colours';
import { area, expand, intersect } from '../../base/geometry';
import { best } from '../../base/numbers';
import type { Rule } from '../../drawn/drawing';
import { segments, type Segment } from '../../drawn/grid';
import { wordFont } from '../scan/wordFonts';
import { freeLines, freeRules, type PageWork } from './pageWork';

const MOST_UPRIGHT = 3;
// In points.
const SHORTEST = 30;
/** What lies so close to the edge of a cell is its border. */
const EDGE = 2;

/** A white one would only take up room, unless the page's ground is coloured there. */
const visibleRules = (work: PageWork) => freeRules(work).filter(rule => !isWhite(rule.color) || isOnColour(rule, work));

/** And not along the edge of a coloured bar. */
function isOnColour({ vertical, x0, x1, y0 }: Rule, { ground, colourBehind }: PageWork): boolean {
  const sides = [-2 * EDGE, EDGE].map((from): Box => [x0, y0 + from, x1, y0 + from + EDGE]);
  return !vertical && sides.every(side => ground.some(({ bbox }) => holds(bbox, side)) && !isWhite(colourBehind(side)));
}

function levelLines(work: PageWork): Segment[] {
  const drawn = work.pictures.filter(({ drawing }) => drawing);
  return segments(visibleRules(work), false).filter(
    ({ start, end, position }) => end - start >= SHORTEST && !drawn.some(({ bbox }) => inside(bbox, (start + end) / 2, position)),
  );
}

export function separators(work: PageWork): WordParagraph[] {
  return levelLines(work)
    .map(({ start, end, position, width, color }) => ({ x0: start, x1: end, y0: position, width, color }))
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

/**
 * They keep their places on the page, as the line beside the names of a court paper's parties, or beside what was changed. More
 * of them are what is left of a form's boxes, whose text may move.
 */
export function uprightLines(work: PageWork): WordPicture[] {
  const drawn = [...work.pictures.filter(({ drawing }) => drawing), ...work.tables.filter(({ ruled }) => ruled)];
  const lines = freeLines(work).map(({ line }) => line.bbox);
  const boxes = segments(visibleRules(work), true)
    .filter(({ start, end }) => end - start >= SHORTEST)
    .map(({ start, end, position, width }): Box => expand([position, start, position, end], Math.max(1, width / 2)))
    .filter(box => !drawn.some(({ bbox }) => holdsCentre(bbox, box, EDGE)));
  if (boxes.length > MOST_UPRIGHT) return [];
  const textOn = (box: Box) => lines.filter(line => meet(line, box));
  return boxes.map(box => ({ ...work.render(box, textOn(box)), behind: true }));
}

/** Where tables overlap, the smallest of those that are drawn gets the line. */
export function placeSeparators(tables: WordTable[], lines: WordParagraph[]): { tables: WordTable[]; between: WordParagraph[] } {
  function holderOf({ bbox }: WordParagraph): WordTable | undefined {
    const around = tables.filter(table => holdsCentre(table.bbox, bbox, EDGE));
    const ruled = around.filter(table => table.ruled);
    return best(ruled.length ? ruled : around, table => -area(table.bbox));
  }
  const holders = new Map(lines.map(line => [line, holderOf(line)]));
  const linesOf = (table?: WordTable) => lines.filter(line => holders.get(line) === table);
  return { tables: tables.map(table => withLines(table, linesOf(table))), between: linesOf() };
}

/** A line may cross several cells, as that for a name and the seal behind it. */
function partWithin(line: WordParagraph, cell: Box): WordParagraph | undefined {
  const { bbox } = line;
  if (holds(cell, bbox, 0)) return line;
  const part = intersect(bbox, [cell[0] + EDGE, cell[1], cell[2] - EDGE, cell[3]]);
  const isLevel = bbox[1] >= cell[1] && bbox[3] <= cell[3];
  return isLevel && 2 * width(part) > Math.min(width(cell), width(bbox)) ? { ...line, bbox: part } : undefined;
}

/** As those to write on in the boxes of a form. */
function withLines(table: WordTable, lines: WordParagraph[]): WordTable {
  if (!lines.length) return table;
  const cells = table.cells.map(cell => {
    const [left, top, right, bottom] = cell.bbox;
    // Between rows of text without borders, it belongs to what is written on it.
    const foot = cell.borders.bottom ? bottom - EDGE : bottom + EDGE;
    const inner: Box = [left - EDGE, top + EDGE, right + EDGE, foot];
    const own = lines.flatMap(line => partWithin(line, inner) ?? []);
    if (!own.length) return cell;
    const { tables, between } = placeSeparators(
      cell.blocks.filter(block => block.type === 'table'),
      own,
    );
    const others = cell.blocks.filter(block => block.type !== 'table');
    return { ...cell, blocks: [...others, ...tables, ...between].sort(byTop) };
  });
  return { ...table, cells };
}
