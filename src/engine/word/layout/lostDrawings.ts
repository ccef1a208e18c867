// Finds the drawings that are neither in a picture nor in the text. What has no text on it stays in its place behind all else;
// of the others, somebody can be told.
import type { Box, Colour, WordCell, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { height, holds, holdsCentre, inside, meet, middleX, middleY, sharedArea, width } from '../../base/boxes';
import { colourGap, isWhite } from '../../base/colours';
import { area, expand } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import { sum } from '../../base/numbers';
import type { Fill, Rule } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { LARGEST_BULLET, mergeOverlapping, regionsAround } from './drawings';
import { freeRules, linesIn, type PageWork } from './pageWork';
import type { ShownInk } from './shownInk';

/** In points. Smaller ones are marks, or the edges of boxes to fill in. */
const SMALLEST_DRAWING = 36;
/** Of its box. The hatching over blacked-out words is no drawing. */
const MOST_WRITTEN = 0.25;
/** Of each channel: with more, it is the ground of a form's fields or of a table's rows. */
const PALEST = 0.6;
/** In text sizes: a symbol drawn of straight lines, or a coloured square. */
const SMALLEST_SYMBOL = 0.5;
/** In points. Where two lines meet, some programs fill the corner. */
const SMALLEST_FILL = 3;
/** In points: a line so close to the edge of a cell is its border. */
const FROM_EDGE = 2;
/** In points: a line to write on, or between two texts. */
const SHORTEST_LINE = 30;
/** Of a barcode, and how high the lowest of them is. */
const [FEWEST_BARS, LEAST_OF_BAR] = [12, 0.6];
/** Of each channel. */
const ALIKE = 0.1;

/**
 * Of the page's shapes, joined where they touch, and of its symbols and lines. In a table they would come to lie on other cells as
 * soon as somebody adds a row.
 */
export function lostDrawings(work: PageWork, shown: ShownInk): { kept: WordPicture[]; lost: number } {
  const lines = linesIn(work.paragraphs);
  const isInTable = (box: Box) => work.tables.some(({ bbox }) => meet(bbox, box));
  const found = drawingsOf(
    work.shapes.map(({ bbox }) => bbox).filter(box => !shown.showsShape(box)),
    work.paragraphs,
  );
  const free = found.filter(drawing => !lines.some(({ bbox }) => holdsCentre(drawing, bbox)));
  const symbols = symbolsOf(work, shown).filter(symbol => !found.some(drawing => meet(drawing, symbol, work.body)));
  const alone = symbols.filter(symbol => !isInTable(symbol) && !lines.some(({ bbox }) => meet(bbox, symbol)));
  const kept = [
    ...free.map(drawing => work.renderGround(drawing, box => holds(drawing, box))),
    ...alone.map(symbol => work.render(expand(symbol, 1), [])),
  ];
  return { kept: kept.map(picture => ({ ...picture, behind: true })), lost: found.length + symbols.length - kept.length };
}

export function drawingsOf(shapes: Box[], paragraphs: WordParagraph[]): Box[] {
  const lines = linesIn(paragraphs);
  const isDrawing = (box: Box) =>
    Math.min(width(box), height(box)) >= SMALLEST_DRAWING &&
    sum(lines.map(({ bbox }) => sharedArea(bbox, box))) <= MOST_WRITTEN * area(box);
  return regionsAround(shapes, { rules: [], taken: new Set() }).filter(isDrawing);
}

/** The coloured boxes that the page shows, and the layout doesn't. */
export function lostFills({ fills, colourBehind }: PageWork, shown: ShownInk): Fill[] {
  const lost = fills.filter(fill => Math.max(width(fill.rect), height(fill.rect)) >= SMALLEST_FILL && !shown.showsFill(fill));
  return lost.filter(({ rect, color }) => {
    const seen = colourBehind(rect);
    return colourGap(seen, color) < ALIKE && !isWhite(seen);
  });
}

/** Crosses, arrows, coloured squares, and the marks in a timetable's cells. Lone lines, corners and pale grounds are what is left of a form's boxes. */
function symbolsOf(work: PageWork, shown: ShownInk): Box[] {
  const { body, shapes, paragraphs } = work;
  const lines = new Grid<Box>(32);
  for (const { bbox } of linesIn(paragraphs)) lines.add(bbox, bbox);
  const isPale = (colour: Colour) => colour.every(channel => channel >= PALEST);
  const isEmpty = (box: Box) => !lines.near(box).some(line => sharedArea(line, box) > 1);
  const isSymbol = (box: Box) => Math.min(width(box), height(box)) >= SMALLEST_SYMBOL * body;

  const rules = lostRules(work, shown);
  const crosses = rules.filter(rule => !rule.vertical && rules.some(other => other.vertical && cross(rule, other)));
  const squares = lostFills(work, shown).filter(({ rect, color }) => !isPale(color) && isSymbol(rect) && isEmpty(rect));
  const free = freeRules(work);
  const isArt = (box: Box) => (Math.max(width(box), height(box)) > LARGEST_BULLET * body ? isSymbol(box) : isHead(box, free));
  const art = shapes.map(({ bbox }) => bbox).filter(box => !shown.showsShape(box) && isArt(box) && isEmpty(box));
  const seeds = [...art, ...squares.map(({ rect }) => rect), ...crosses.map(ruleBox)];
  const symbols = regionsAround(seeds, { rules, taken: new Set() }).filter(isSymbol);
  const marks = rules.filter(rule => isEmpty(ruleBox(rule)) && (isLong(rule) || standsInCell(rule, work))).map(ruleBox);
  return mergeOverlapping([...symbols, ...barcodes(rules).filter(isEmpty), ...marks], body);
}

/** White ones show on a coloured ground. */
function lostRules({ rules, fills, colourBehind }: PageWork, shown: ShownInk): Rule[] {
  const isSeen = (rule: Rule) => {
    const box = ruleBox(rule);
    return !isWhite(rule.color) || (fills.some(({ rect }) => holds(rect, box, 1)) && !isWhite(colourBehind(expand(box, 2))));
  };
  return rules.filter(rule => !shown.showsRule(rule) && isSeen(rule));
}

/** Upright ones are what is left of a form's boxes. */
const isLong = ({ vertical, x0, x1 }: Rule) => !vertical && x1 - x0 >= SHORTEST_LINE;

/** One at least goes on behind the other: two sides of a box only meet. */
function cross(level: Rule, upright: Rule): boolean {
  const [x, y] = [upright.x0, level.y0];
  const isWithin = (place: number, from: number, to: number) => place > from + 2 && place < to - 2;
  return (
    inside([level.x0, upright.y0, level.x1, upright.y1], x, y, 1) &&
    (isWithin(x, level.x0, level.x1) || isWithin(y, upright.y0, upright.y1))
  );
}

/** Of an arrow, in whose middle a line ends. The round corner of a box lies to one side of its lines. */
function isHead(box: Box, rules: Rule[]): boolean {
  const touching = rules.filter(rule => meet(expand(ruleBox(rule), 1), box));
  const offset = (rule: Rule) => (rule.vertical ? middleX(box) - rule.x0 : middleY(box) - rule.y0);
  return touching.length > 0 && touching.every(rule => Math.abs(offset(rule)) < 1);
}

/** As the stroke for a stop that a train passes. What lies along an edge of the cell is its border. */
function standsInCell(rule: Rule, { tables }: PageWork): boolean {
  const box = ruleBox(rule);
  const standsIn = ({ bbox: [left, top, right, bottom] }: WordCell) =>
    rule.vertical
      ? rule.x0 > left + FROM_EDGE && rule.x0 < right - FROM_EDGE && middleY(box) > top && middleY(box) < bottom
      : rule.y0 > top + FROM_EDGE && rule.y0 < bottom - FROM_EDGE && middleX(box) > left && middleX(box) < right;
  return tables.some(({ bbox, cells }) => holdsCentre(bbox, box) && cells.some(standsIn));
}

/** Many upright strokes side by side. */
function barcodes(rules: Rule[]): Box[] {
  const bars = rules.filter(({ vertical }) => vertical).map(ruleBox);
  const regions = bars.length < FEWEST_BARS ? [] : regionsAround(bars, { rules: [], taken: new Set() });
  return regions.filter(region => {
    const own = bars.filter(bar => holds(region, bar));
    return own.length >= FEWEST_BARS && own.every(bar => height(bar) > LEAST_OF_BAR * height(region));
  });
}
