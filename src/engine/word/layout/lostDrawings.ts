// Finds the drawings that are neither in a picture nor in the text. What has no text on it stays in its place behind all else;
// of the others, somebody can be told.
import type { Box, Colour, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { height, holds, holdsCentre, inside, meet, middleX, middleY, sharedArea, width } from '../../base/boxes';
import { sameColour } from '../../base/colours';
import { area, expand } from '../../base/geometry';
import { sum } from '../../base/numbers';
import type { Rule } from '../../drawn/drawing';
import { ruleBox } from '../../drawn/sortPath';
import { LARGEST_BULLET, mergeOverlapping, regionsAround } from './drawings';
import type { DrawnBullets } from './lists/markers';
import { freeFills, freeRules, linesIn, type PageWork } from './pageWork';
import { linesLeftOut } from './separators';

/** In points. Smaller ones are marks, or the edges of boxes to fill in. */
const SMALLEST_DRAWING = 36;
/** Of its box. The hatching over blacked-out words is no drawing. */
const MOST_WRITTEN = 0.25;
/** Of each channel: with more, it is the ground of a form's fields or of a table's rows. */
const PALEST = 0.6;
/** In text sizes: a symbol drawn of straight lines, or a coloured square. */
const SMALLEST_SYMBOL = 0.5;

/** Of the page's shapes, joined where they touch, and of its symbols. */
export function lostDrawings(
  work: PageWork,
  pictures: WordPicture[],
  bullets: DrawnBullets,
): { kept: WordPicture[]; lost: number } {
  const shown = [...pictures, ...bullets.values()];
  const isLost = (box: Box) => !shown.some(({ bbox }) => holdsCentre(bbox, box));
  const found = drawingsOf(work.shapes.map(({ bbox }) => bbox).filter(isLost), work.paragraphs);
  const lines = linesIn(work.paragraphs);
  const free = found.filter(drawing => !lines.some(({ bbox }) => holdsCentre(drawing, bbox)));
  const kept = free.map(drawing => ({ ...work.renderGround(drawing, box => holds(drawing, box)), behind: true }));
  const symbols = symbolsOf(work, isLost).filter(symbol => !found.some(drawing => meet(drawing, symbol, work.body)));
  return { kept, lost: found.length - kept.length + symbols.length };
}

export function drawingsOf(shapes: Box[], paragraphs: WordParagraph[]): Box[] {
  const lines = linesIn(paragraphs);
  const isDrawing = (box: Box) =>
    Math.min(width(box), height(box)) >= SMALLEST_DRAWING &&
    sum(lines.map(({ bbox }) => sharedArea(bbox, box))) <= MOST_WRITTEN * area(box);
  return regionsAround(shapes, { rules: [], taken: new Set() }).filter(isDrawing);
}

/** Crosses, arrows and coloured squares. Lone lines, corners and pale grounds are what is left of a form's boxes. */
function symbolsOf(work: PageWork, isLost: (box: Box) => boolean): Box[] {
  const { body, shapes, leftInTables, paragraphs, colourBehind } = work;
  const lines = linesIn(paragraphs);
  const isPale = (colour: Colour) => colour.every(channel => channel >= PALEST);
  const isEmpty = (box: Box) => !lines.some(({ bbox }) => sharedArea(bbox, box) > 1);
  const isSymbol = (box: Box) => Math.min(width(box), height(box)) >= SMALLEST_SYMBOL * body;

  const rules = linesLeftOut(work).filter(rule => !isPale(rule.color) && isLost(ruleBox(rule)));
  const crosses = rules.filter(rule => !rule.vertical && rules.some(other => other.vertical && cross(rule, other)));
  const squares = [...freeFills(work), ...leftInTables]
    .filter(({ rect, color }) => !isPale(color) && isSymbol(rect) && isLost(rect) && isEmpty(rect))
    .filter(({ rect, color }) => sameColour(colourBehind(rect), color));
  const free = freeRules(work);
  const isArt = (box: Box) => (Math.max(width(box), height(box)) > LARGEST_BULLET * body ? isSymbol(box) : isHead(box, free));
  const art = shapes.map(({ bbox }) => bbox).filter(box => isLost(box) && isArt(box) && isEmpty(box));
  const seeds = [...art, ...squares.map(({ rect }) => rect), ...crosses.map(ruleBox)];
  return mergeOverlapping(regionsAround(seeds, { rules, taken: new Set() }).filter(isSymbol), body);
}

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
