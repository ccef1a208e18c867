// Counts the drawings that are neither in a picture nor in the text, so that somebody can be told of them.
import type { Box, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { area } from '../../base/geometry';
import { height, holdsCentre, sharedArea, width } from '../measures/boxes';
import { sum } from '../measures/numbers';
import { regionsAround } from './drawings';
import type { PageWork } from './pageWork';

/** In points. Smaller ones are marks, or the edges of boxes to fill in. */
const SMALLEST_DRAWING = 36;
/** Of its box. The hatching over blacked-out words is no drawing. */
const MOST_WRITTEN = 0.25;

/** Of the page's shapes, joined where they touch. */
export function countLostDrawings(work: PageWork, pictures: WordPicture[]): number {
  const isLost = (box: Box) => !pictures.some(({ bbox }) => holdsCentre(bbox, box));
  return drawingsOf(work.shapes.map(({ bbox }) => bbox).filter(isLost), work.paragraphs).length;
}

export function drawingsOf(shapes: Box[], paragraphs: WordParagraph[]): Box[] {
  const lines = paragraphs.flatMap(paragraph => paragraph.lines);
  const isDrawing = (box: Box) =>
    Math.min(width(box), height(box)) >= SMALLEST_DRAWING &&
    sum(lines.map(({ bbox }) => sharedArea(bbox, box))) <= MOST_WRITTEN * area(box);
  return regionsAround(shapes, { rules: [], taken: new Set() }).filter(isDrawing);
}
