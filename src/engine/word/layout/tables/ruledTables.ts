// Finds the tables that a page draws with lines, and the frames around the page.
import { cutIntoRows, hasAmountsOf, withNumberedRows } from './numberedRows';
import type { Box, PageFrame, WordCell, WordLine, WordPicture, WordTable } from '../../../../shared/word/pageLayout';
import { boxAround, byTop, height, holds, holdsCentre, meet, overlapY, sharedArea, width } from '../../../base/boxes';
import { isWhite } from '../../../base/colours';
import { area, expand } from '../../../base/geometry';
import { groupBy, neighbours } from '../../../base/groups';
import { best, isNear, largest, smallest, sum } from '../../../base/numbers';
import type { Fill } from '../../../drawn/drawing';
import { gridOf, thickest, touchingSegments, type Grid, type Segment } from '../../../drawn/grid';
import { ruleBox } from '../../../drawn/sortPath';
import { paragraphsInCells } from '../../measures/blocks';
import { areShortEntries, standLevel } from '../../measures/rows';
import { lineText, paragraphText, wordCount } from '../../measures/texts';
import { drawings, isBar, isEmblem, LARGEST_BULLET, regionsAround, renderRegion } from '../drawings';
import { drawingsOf } from '../lostDrawings';
import {
  freeFills,
  freeLines,
  freeRules,
  ownWork,
  take,
  takeFills,
  type OwnedLine,
  type OwnWork,
  type PageWork,
} from '../pageWork';
import { lineSize } from '../paragraphs/lineMeasures';
import { cutAtBorders, cutAtPictures } from './cutLines';
import { fillCells, freeLinesIn, isSlanted } from './fillCells';

const FEWEST_ENTRIES = 3;
const FEWEST_BARS = 4;
const FEWEST_MARKS = 3;
/** Of a figure's frame, which its curves fill. */
const LEAST_DRAWN = 0.05;
/** Of a table's width. */
const LEAST_ACROSS = 0.9;
/** In points. */
const SAME_EDGE = 3;
/** In half of a figure's lines. */
const MOST_LABEL_WORDS = 3;
// In text sizes.
const LOWEST_BLANK = 1;
const WIDEST_TICK_BOX = 1.5;
const LOWEST_FIGURE = 5;
/** In text sizes: more than a row of any table. */
const RUNS_ON = 8;

interface Ruled {
  work: PageWork;
  frames: PageFrame[];
  /** The charts that hold curves, and so are pictures whatever else is written in them. */
  figures: Box[];
}

export function ruledTables(before: PageWork): Ruled {
  const work = ownWork(before);
  const frames: PageFrame[] = [];
  const groups = touchingSegments(freeRules(work)).filter(group => isSeen(group, work));
  const plots = groups.filter(group => hasAxis(group, work)).map(boxOfRules);
  work.charts = plots;
  const drawnGrids = groups.flatMap(whole => {
    if (plots.some(plot => holds(plot, boxOfRules(whole)))) return [];
    const group = withoutLinesToWriteOn(whole, groups.flat(), work.body);
    const grid = gridOf(withoutColumnLine(group, work.body));
    const isDrawn = grid && (isPartOfDrawing(group, grid.bbox, work) || (grid.cells.length === 1 && isEmblem(grid.bbox, work)));
    return grid && !isDrawn ? { group, grid } : [];
  });
  const found = withAmounts(drawnGrids, work).map(one => ({ ...one, isLarge: area(one.grid.bbox) > area(work.page) / 2 }));
  const framing = found.filter(
    ({ grid, isLarge }) => (!isLarge && grid.cells.length < 4 && framesArt(grid, work)) || holdsBars(grid.bbox, work),
  );
  const drawn = found.filter(one => !one.isLarge && !framing.includes(one) && holdsCurves(one.grid, work));
  const figures = drawn.map(({ grid }) => grid.bbox);
  work.charts = [...plots, ...framing.map(({ grid }) => grid.bbox), ...figures];

  const isInCell = ({ bbox }: Grid) => found.some(({ grid }) => grid.cells.some(cell => isAround(cell, bbox)));
  // What stands in a table within a cell is that table's.
  const inner = found.filter(({ grid }) => isInCell(grid) && holdsOwnLines(grid, work));
  const ordered = [
    ...inner.toSorted((a, b) => area(a.grid.bbox) - area(b.grid.bbox)),
    ...found.filter(one => !inner.includes(one)),
  ];
  for (const { group, grid, isLarge } of ordered.filter(one => !framing.includes(one) && !drawn.includes(one))) {
    if (grid.cells.length === 1 && isLarge) frames.push({ rect: grid.bbox, border: thickest(group) });
    else if (holdsTable(grid, work)) {
      // A drawing in a cell may replace the list of tables.
      const table = tableOf(grid, work);
      work.tables = [...work.tables, table];
    } else continue;
    for (const { rules } of group) take(rules, work);
  }
  return { work: { ...work, tables: nested(work.tables) }, frames, figures };
}

const isAround = ({ bbox }: WordCell, table: Box) => holds(bbox, table, 1) && area(bbox) > area(table);

/** Its words, none of which reach over the sides of its cells. Boxes for amounts are asked for by what stands beside them. */
function holdsOwnLines({ bbox, cells }: Grid, work: PageWork): boolean {
  const lines = freeLinesIn(bbox, work).map(({ line }) => line);
  const isInCell = (line: WordLine) => cells.some(cell => holds(cell.bbox, line.bbox, SAME_EDGE));
  return cells.length > 1 && lines.some(line => /\p{L}/u.test(lineText(line))) && lines.every(isInCell);
}

interface DrawnGrid {
  group: Segment[];
  grid: Grid;
}

function withAmounts(drawn: DrawnGrid[], work: PageWork): DrawnGrid[] {
  const amountsOf = new Map(drawn.map(outer => [outer, drawn.filter(({ grid }) => hasAmountsOf(grid, outer.grid, work))]));
  const joined = new Set([...amountsOf.values()].flat());
  return drawn
    .filter(one => !joined.has(one))
    .map(one => {
      const whole = [one, ...amountsOf.get(one)!]
        .flatMap(({ group }) => group)
        .sort((a, b) => Number(a.vertical) - Number(b.vertical));
      const grid = whole.length > one.group.length ? gridOf(whole) : undefined;
      return grid ? { group: whole, grid } : one;
    });
}

/** White lines part the cells of a coloured table. Around a link within a line, some programs draw a frame that nobody sees. */
function isSeen(group: Segment[], { fills, shapes, pictures, paragraphs }: PageWork): boolean {
  if (!group.every(({ color }) => isWhite(color))) return true;
  const frame = boxOfRules(group);
  const grounds = [...fills.map(({ rect }) => rect), ...[...shapes, ...pictures].map(({ bbox }) => bbox)];
  const isCrossed = paragraphs.some(({ lines }) =>
    lines.some(({ bbox }) => meet(frame, bbox, -1) && (bbox[0] < frame[0] - SAME_EDGE || bbox[2] > frame[2] + SAME_EDGE)),
  );
  return !isCrossed || grounds.some(ground => meet(ground, frame));
}

const boxOfRules = (group: Segment[]) => boxAround(group.flatMap(({ rules }) => rules.map(rule => ({ bbox: ruleBox(rule) }))));

/** Boxes that lines join, and to which curves or slanted lines lead. A table has a line from side to side. */
function isPartOfDrawing(group: Segment[], box: Box, { shapes }: PageWork): boolean {
  const longest = largest(group.filter(({ vertical }) => !vertical).map(({ start, end }) => end - start));
  return longest < LEAST_ACROSS * width(box) && shapes.some(({ bbox }) => meet(box, bbox, 2) && !holds(box, bbox, 1));
}

/** The marks of a plot's axis stick out of its frame. However straight its lines are, none of them parts cells. */
function hasAxis(group: Segment[], work: PageWork): boolean {
  const [level, upright] = [group.filter(({ vertical }) => !vertical), group.filter(({ vertical }) => vertical)];
  if (level.length < 2 || upright.length < 2) return false;
  const sides = (parallel: Segment[]) => {
    const least = 0.9 * largest(parallel.map(({ start, end }) => end - start));
    return parallel.filter(({ start, end }) => end - start >= least).map(({ position }) => position);
  };
  const [xs, ys] = [sides(upright), sides(level)];
  const marks = group.flatMap(({ rules }) => rules).filter(({ x0, y0, x1, y1 }) => x1 - x0 + y1 - y0 < LOWEST_BLANK * work.body);
  // Where they end at a line, they are the sides of a low cell, as of a sum below the last columns.
  const endsFree = (across: Segment[], at: number, place: number) =>
    !across.some(({ position, start, end }) => isNear(position, at, 1) && place >= start - 1 && place <= end + 1);
  const sticksOut = [
    marks.filter(({ vertical, x0, y0, y1 }) => vertical && isNear(y0, largest(ys), 1) && endsFree(level, y1, x0)),
    marks.filter(({ vertical, x0, y0, y1 }) => vertical && isNear(y1, smallest(ys), 1) && endsFree(level, y0, x0)),
    marks.filter(({ vertical, x0, x1, y0 }) => !vertical && isNear(x1, smallest(xs), 1) && endsFree(upright, x0, y0)),
    marks.filter(({ vertical, x0, x1, y0 }) => !vertical && isNear(x0, largest(xs), 1) && endsFree(upright, x1, y0)),
  ];
  return sticksOut.some(side => side.length >= FEWEST_MARKS);
}

/** Boxes to fill in may stand in the cell of a table. */
function nested(tables: readonly WordTable[]): WordTable[] {
  const holderOf = ({ bbox }: WordTable) =>
    best(
      tables.flatMap(({ cells }) => cells.filter(cell => isAround(cell, bbox))),
      cell => -area(cell.bbox),
    );
  const inCells = new Map(groupBy(tables, holderOf).map(held => [holderOf(held[0]!), held]));
  const whole = (table: WordTable): WordTable => ({
    ...table,
    cells: table.cells.map(cell => {
      const held = inCells.get(cell);
      return held ? { ...cell, blocks: [...cell.blocks, ...held.map(whole)].sort(byTop) } : cell;
    }),
  });
  return (inCells.get(undefined) ?? []).map(whole);
}

/** The line between the page's columns may touch a table in one of them. Where it runs on above or below, it is no part of that. */
function withoutColumnLine(group: Segment[], body: number): Segment[] {
  const [level, upright] = [group.filter(({ vertical }) => !vertical), group.filter(({ vertical }) => vertical)];
  const [top, bottom] = [smallest(level.map(({ position }) => position)), largest(level.map(({ position }) => position))];
  const [line, ...others] = upright.filter(({ start, end }) => top - start > RUNS_ON * body || end - bottom > RUNS_ON * body);
  if (!line || others.length || level.length < 3 || upright.length < 3) return group;
  return group.map(one => (one === line ? { ...line, start: Math.max(line.start, top), end: Math.min(line.end, bottom) } : one));
}

/** In a frame without columns, a line that ends on the way to its sides parts no cells, unless it goes on in pieces. */
function withoutLinesToWriteOn(group: Segment[], all: Segment[], body: number): Segment[] {
  const [left, , right] = boxOfRules(group);
  const isSide = (x: number) => isNear(x, left, body) || isNear(x, right, body);
  if (!group.every(({ vertical, position }) => !vertical || isSide(position))) return group;
  const goesOn = (own: Segment, x: number) =>
    all.some(other => {
      const isLevel = other !== own && !other.vertical && isNear(other.position, own.position, 1);
      return isLevel && x > other.start - SAME_EDGE && x < other.end + SAME_EDGE;
    });
  const isWhole = (one: Segment) => [one.start, one.end].every(x => isSide(x) || goesOn(one, x));
  return group.filter(one => one.vertical || isWhole(one));
}

/** Boxes for single letters, for a signature or a photo hold nothing yet. */
function isToFillIn({ bbox, cells }: Grid, work: PageWork): boolean {
  const holdsAny = (boxes: Box[]) => boxes.some(box => meet(bbox, box, -1));
  const isAsHigh = height(bbox) / new Set(cells.map(({ row }) => row)).size >= LOWEST_BLANK * work.body;
  return (
    isAsHigh &&
    width(bbox) > WIDEST_TICK_BOX * work.body &&
    !holdsAny(freeLines(work).flatMap(owned => (isSlanted(owned) ? [owned.line.bbox] : []))) &&
    !holdsAny(work.shapes.map(shape => shape.bbox)) &&
    !holdsAny(work.pictures.map(picture => picture.bbox)) &&
    !holdsAny(freeFills(work).map(({ rect }) => rect))
  );
}

/** A grid without text is none, unless it is to be filled in, nor is one with little text that holds shapes or lies in a chart's frame. */
function holdsTable({ bbox, cells, xs, ys }: Grid, work: PageWork): boolean {
  const placed = freeLinesIn(bbox, work);
  if (!placed.length) return isToFillIn({ bbox, cells, xs, ys }, work);
  const mayBeChart = work.charts.some(frame => holds(frame, bbox)) || work.shapes.some(shape => holdsCentre(bbox, shape.bbox));
  if (cells.length < 4 || !mayBeChart) return true;
  return cells.filter(cell => placed.some(({ line }) => holdsCentre(cell.bbox, line.bbox))).length >= 0.3 * cells.length;
}

/** Curves with short labels among them, as in a plot with lines across, or on a map. A form has an arrow or scattered marks. */
function holdsCurves({ bbox: box, cells }: Grid, work: PageWork): boolean {
  if (Math.min(width(box), height(box)) < LOWEST_FIGURE * work.body) return false;
  const shapes = work.shapes.map(({ bbox }) => bbox).filter(bbox => holds(box, bbox, 2));
  const isLarge = (art: Box) => Math.max(width(art), height(art)) > LARGEST_BULLET * work.body;
  // A curve may be drawn dot by dot.
  const curves = regionsAround(shapes, { ...work, rules: [] }).filter(isLarge);
  if (!curves.length || sum(curves.map(area)) < LEAST_DRAWN * area(box)) return false;
  // The signs in the cells of a table stay in them.
  if (cells.length >= 4 && curves.every(curve => cells.some(({ bbox }) => holds(bbox, curve, 1)))) return false;
  const reach = boxAround(curves.map(bbox => ({ bbox })));
  const lines = freeLinesIn(box, work).map(({ line }) => line);
  const words = lines.map(line => wordCount(lineText(line))).sort((a, b) => a - b);
  return lines.some(({ bbox }) => holdsCentre(reach, bbox)) && words[words.length >> 1]! <= MOST_LABEL_WORDS;
}

/** The outlines of a chart's bars look like a grid. Its figures would come to stand beside other labels. */
function holdsBars(box: Box, work: PageWork): boolean {
  const lines = freeLinesIn(box, work).map(({ line }) => line.bbox);
  const fills = freeFills(work).filter(({ rect }) => holds(box, rect, 2) && !lines.some(line => holdsCentre(rect, line)));
  const bars = fills.filter(fill => isBar(fill, fills)).map(({ rect }) => rect);
  const sizes = [width, height].map(measure => new Set(bars.map(bar => Math.round(measure(bar)))).size);
  return bars.length >= FEWEST_BARS && largest(sizes) > bars.length / 2;
}

/** As a table, the frame around a chart would keep the labels and lose the chart. */
function framesArt({ bbox: box, cells }: Grid, work: PageWork): boolean {
  const isLarge = (art: Box) => holds(box, art, 2) && Math.max(width(art), height(art)) > 1.4 * work.body;
  const shapes = work.shapes.filter(({ bbox }) => isLarge(bbox));
  const art = shapes.length ? boxAround(shapes) : undefined;
  const lines = freeLinesIn(box, work);
  // An icon beside a title is no chart.
  if (art && ((lines.length && area(art) < LEAST_DRAWN * area(box)) || standsApart(art, cells, lines))) return false;
  const fills = freeFills(work).filter(({ rect }) => isLarge(rect));
  return shapes.length > 0 || fills.filter(fill => isBar(fill, fills)).length >= 3;
}

/** In a cell of its own, as a logo does, or above or below all of the text, as the picture of an encyclopedia's box of facts. */
function standsApart(art: Box, cells: WordCell[], lines: OwnedLine[]): boolean {
  const own = cells.find(({ bbox }) => holds(bbox, art, 2));
  const isAlone = own !== undefined && !lines.some(({ line }) => holdsCentre(own.bbox, line.bbox));
  return lines.length > 0 && (isAlone || !lines.some(({ line }) => overlapY(line.bbox, art) > 1));
}

/** Where only the columns are ruled, short entries that stand level in two of them make the rows. */
function withRowsOfText({ bbox, xs, ys, cells }: Grid, work: PageWork): Grid {
  const placed = freeLinesIn(bbox, work);
  const parts = neighbours(ys).map(([top, bottom], row) => {
    const own = cells.filter(cell => cell.row === row);
    if (own.length < 2 || cells.some(cell => cell.row <= row && row < cell.row + cell.rowSpan && cell.rowSpan > 1))
      return [bottom];
    const inRow = placed.filter(({ line }) => holdsCentre([bbox[0], top, bbox[2], bottom], line.bbox, 1));
    const columns = own.map(cell => inRow.filter(({ line }) => holdsCentre(cell.bbox, line.bbox, 1)).map(({ line }) => line));
    const short = columns.filter(lines => lines.length >= FEWEST_ENTRIES && areShortEntries(lines));
    const isLevel = (line: WordLine, lines: WordLine[]) =>
      lines.some(other => standLevel(other.baseline, line.baseline, lineSize(line)));
    const areLevel = (lines: WordLine[], others: WordLine[]) => others !== lines && lines.every(line => isLevel(line, others));
    const all = columns.flat();
    const areRows = (lines: WordLine[]) =>
      short.some(others => areLevel(lines, others)) && all.every(line => isLevel(line, lines));
    const main = short.find(areRows);
    if (!main) return [bottom];
    const between = main.map(({ baseline, bbox }) => {
      const above = all.filter(line => line.baseline < baseline && !standLevel(line.baseline, baseline, lineSize(line)));
      return (largest(above.map(line => line.bbox[3])) + bbox[1]) / 2;
    });
    return [...between.filter(y => y > top && y < bottom).sort((a, b) => a - b), bottom];
  });
  const firstOf = (row: number) => sum(parts.slice(0, row).map(({ length }) => length));
  const edges = [ys[0]!, ...parts.flat()];
  const split = cells.flatMap(cell => {
    const [from, to] = [firstOf(cell.row), firstOf(cell.row + cell.rowSpan)];
    if (cell.rowSpan > 1) return { ...cell, row: from, rowSpan: to - from };
    return cutIntoRows({ ...cell, row: from }, edges.slice(from, to + 1));
  });
  return { bbox, xs, ys: edges, cells: split.sort((a, b) => a.row - b.row || a.col - b.col) };
}

/** Nothing in a table is looked at again, so a logo or a drawing in a cell becomes a picture now. Bullets stay with their text. */
function artIn(cell: Box, work: OwnWork): WordPicture[] {
  const own = work.shapes.filter(({ bbox }) => holds(cell, bbox, 1));
  if (!own.length) return [];
  // A tick that stands alone is what its cell says.
  const least = freeLinesIn(cell, work).length ? LARGEST_BULLET : 0;
  if (!own.some(({ bbox }) => Math.min(width(bbox), height(bbox)) > least * work.body)) return [];
  const grounds = freeFills(work).filter(({ rect }) => holds(cell, rect, 1) && own.some(({ bbox }) => meet(bbox, rect)));
  const region = boxAround([...own, ...grounds.map(({ rect }) => ({ bbox: rect }))]);
  const holdsText = (box: Box) => work.paragraphs.some(({ lines }) => lines.some(line => holdsCentre(box, line.bbox)));
  if (holdsText(region)) return drawingsIn(cell, work);
  // The key of a chart may stand beside its curves.
  const plots = work.outlines.filter(box => holds(expand(cell, -1), box) && holds(box, region, 1));
  const charts = plots.some(holdsText) ? drawingsIn(cell, work) : [];
  if (charts.length) return charts;
  take(grounds, work);
  return renderRegion(region, work);
}

/** With their labels, as those of a map beside the cell's text. */
function drawingsIn(cell: Box, work: OwnWork): WordPicture[] {
  const within = workWithin(cell, work);
  const found = drawingsOf(
    within.shapes.map(({ bbox }) => bbox),
    within.paragraphs,
  );
  const shapes = within.shapes.filter(({ bbox }) => found.some(drawing => holds(drawing, bbox)));
  return shapes.length ? drawnWithin({ ...within, shapes, fills: [] }, work) : [];
}

/** The drawings of a part of the page. What they take is taken for all of it. */
function drawnWithin(part: PageWork, work: OwnWork): WordPicture[] {
  const drawn = drawings(part);
  take(drawn.work.taken, work);
  work.tables = drawn.work.tables;
  return drawn.pictures;
}

/** Without the lines around the cell. */
function workWithin(cell: Box, work: PageWork): PageWork {
  const inner = expand(cell, -2);
  return {
    ...work,
    paragraphs: work.paragraphs.filter(({ bbox }) => holdsCentre(cell, bbox)),
    shapes: work.shapes.filter(({ bbox }) => holds(inner, bbox)),
    fills: work.fills.filter(({ rect }) => holds(inner, rect)),
    rules: work.rules.filter(rule => holds(inner, ruleBox(rule))),
    charts: [],
  };
}

/** What is open to the side and holds nothing lies beside the table: its foot, or head, goes on as that of the next box. */
function withoutOpenSides(grid: Grid, work: PageWork): Grid {
  const { cells, xs, ys } = grid;
  const last = xs.length - 2;
  const isOpen = (side: 'left' | 'right') => {
    const own = cells.filter(({ col, colSpan }) => (side === 'left' ? col === 0 : col + colSpan - 1 === last));
    const holdsNothing = ({ bbox, colSpan, borders }: WordCell) =>
      colSpan === 1 && !borders[side] && !(borders.top && borders.bottom) && !freeLinesIn(bbox, work).length;
    return last > 0 && own.every(holdsNothing);
  };
  const from = Number(isOpen('left'));
  const to = last - Number(isOpen('right'));
  if (to - from === last || to < from) return grid;
  const kept = cells.filter(({ col }) => col >= from && col <= to).map(cell => ({ ...cell, col: cell.col - from }));
  return { bbox: boxAround(kept), xs: xs.slice(from, to + 2), ys, cells: kept };
}

function tableOf(drawn: Grid, work: OwnWork): WordTable {
  const whole = withoutOpenSides(drawn, work);
  const grid = withNumberedRows(withRowsOfText(whole, work), work);
  work.pictures = [...work.pictures, ...grid.cells.flatMap(cell => artIn(cell.bbox, work))];
  const around = expand(grid.bbox, 2);
  const fills = freeFills(work).filter(({ rect }) => sharedArea(rect, around) >= 0.8 * area(rect));
  const isGroundOf = ({ rect }: Pick<Fill, 'rect'>, cell: WordCell) => sharedArea(rect, cell.bbox) >= 0.7 * area(cell.bbox);
  // Some programs paint the ground of all cells, and then white ones over it.
  const isHidden = ({ over = 0 }: Fill, cell: WordCell) =>
    work.panels.some((panel, at) => at >= over && holdsCentre(panel, cell.bbox) && isGroundOf({ rect: panel }, cell));
  const cells = grid.cells.map(cell => {
    const ground = fills.find(fill => isGroundOf(fill, cell) && !isHidden(fill, cell));
    return { ...cell, fill: ground?.color };
  });
  takeFills(fills, fill => cells.some(cell => isGroundOf(fill, cell)), work);

  cutAtBorders(cells, work);
  cutAtPictures(grid.bbox, work);
  const table = fillCells({ type: 'table', id: work.nextId(), ...grid, cells, ruled: true, rtl: false }, work);
  const lettered = paragraphsInCells(table).filter(paragraph => /\p{L}/u.test(paragraphText(paragraph)));
  return { ...table, rtl: 2 * lettered.filter(({ rtl }) => rtl).length > lettered.length };
}
