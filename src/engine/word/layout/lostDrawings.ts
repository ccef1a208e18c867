// Finds the drawings that are neither in a picture nor in the text. What has no text on it stays in its place behind all else;
// of the others, somebody can be told.
import type { Box, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { area } from '../../base/geometry';
import { height, holds, holdsCentre, sharedArea, width } from '../measures/boxes';
import { sum } from '../measures/numbers';
import { regionsAround } from './drawings';
import { linesIn, type PageWork } from './pageWork';

/** In points. Smaller ones are marks, or the edges of boxes to fill in. */
const SMALLEST_DRAWING = 36;
/** Of its box. The hatching over blacked-out words is no drawing. */
const MOST_WRITTEN = 0.25;

/** Of the page's shapes, joined where they touch. */
export function lostDrawings(work: PageWork, pictures: WordPicture[]): { kept: WordPicture[]; lost: number } {
  const isLost = (box: Box) => !pictures.some(({ bbox }) => holdsCentre(bbox, box));
  const found = drawingsOf(work.shapes.map(({ bbox }) => bbox).filter(isLost), work.paragraphs);
  const lines = linesIn(work.paragraphs);
  const free = found.filter(drawing => !lines.some(({ bbox }) => holdsCentre(drawing, bbox)));
  const kept = free.map(drawing => ({ ...work.renderGround(drawing, box => holds(drawing, box)), behind: true }));
  return { kept, lost: found.length - kept.length };
}

export function drawingsOf(shapes: Box[], paragraphs: WordParagraph[]): Box[] {
  const lines = linesIn(paragraphs);
  const isDrawing = (box: Box) =>
    Math.min(width(box), height(box)) >= SMALLEST_DRAWING &&
    sum(lines.map(({ bbox }) => sharedArea(bbox, box))) <= MOST_WRITTEN * area(box);
  return regionsAround(shapes, { rules: [], taken: new Set() }).filter(isDrawing);
}
