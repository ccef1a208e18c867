// What a page and the comments on it paint, with its pictures.
import type { Device, PDFDocument, PDFPage, PDFWidget } from 'mupdf';
import type { Box, WordPicture } from '../../../shared/word/pageLayout';
import { height, holds, width } from '../../base/boxes';
import { intersect, type Matrix } from '../../base/geometry';
import type { Cover, Drawing } from '../../drawn/drawing';
import { readDrawing } from '../../drawn/readDrawing';
import { isSamePicture } from '../measures/blocks';
import { hidingComments, isDrawnComment, isSeenSignature, isShown } from './drawnComments';
import type { NextId } from './primitives';
import { readImage, type PlacedImage } from './readImage';

export interface DrawingSetting {
  pageToLayout: Matrix;
  visible: Box;
  images: PlacedImage[];
  nextId: NextId;
}

const MARKS_ON_TEXT = new Set(['Redact', 'Highlight', 'Squiggly', 'Caret', 'Text', 'FileAttachment', 'Sound']);
/** An annotation's flag. */
const PRINTS = 4;

/** In points: a line, or an edge that only touches the picture, hides nothing that could be read. */
const LEAST_HIDDEN = 4;

export interface ScannedDrawing extends Drawing {
  /** What hides parts of the pictures. */
  hiding: Map<WordPicture, Box[]>;
}

export function scanDrawing(
  pdf: PDFDocument,
  page: PDFPage,
  { pageToLayout, visible, images, nextId }: DrawingSetting,
): ScannedDrawing {
  const paint = (device: Device) => runWithoutMarks(page, device, pageToLayout);
  const drawing = readDrawing(visible, paint, (drawn, clip) => {
    const picture = readImage(pdf, drawn, clip, images);
    return picture && { type: 'picture', id: nextId(), ...picture };
  });
  const covers = [...drawing.covers, ...hidingComments(page, pageToLayout).map((box): Cover => ({ box, over: Infinity }))];
  const hiding = new Map<WordPicture, Box[]>();
  const pictures = drawing.pictures.filter((picture, index, all) => {
    const above = covers.filter(({ over }) => over > index);
    if (isRepeated(picture, all.slice(index + 1)) || above.some(({ box, isWhole }) => isWhole && holds(box, picture.bbox, 1)))
      return false;
    const parts = above.map(({ box }) => intersect(box, picture.bbox));
    const hidden = parts.filter(part => Math.min(width(part), height(part)) > LEAST_HIDDEN);
    if (hidden.length) hiding.set(picture, hidden);
    return true;
  });
  return { ...drawing, pictures, hiding };
}

/**
 * Some programs paint a picture several times in one place, or another over it, as over the logos of a slide.
 */
function isRepeated(picture: WordPicture, later: WordPicture[]): boolean {
  return later.some(other => (other.hasHoles ? isSamePicture(other, picture) : holds(other.bbox, picture.bbox, 1)));
}

/** A mark on the text would count as a drawing, and turn the words under it into a picture. A check box is written as a sign. */
function runWithoutMarks(page: PDFPage, device: Device, matrix: Matrix): void {
  page.runPageContents(device, matrix);
  const others = page.getAnnotations().filter(comment => !MARKS_ON_TEXT.has(comment.getType()) && !isDrawnComment(comment));
  const isDrawnApart = (widget: PDFWidget) => widget.isCheckbox() || widget.isRadioButton() || isSeenSignature(widget);
  // As "Print" and "Clear form" are, while a photo's place is printed too.
  const isForScreen = (widget: PDFWidget) => widget.isPushButton() && !(widget.getFlags() & PRINTS);
  const fields = page.getWidgets().filter(widget => !isDrawnApart(widget) && !isForScreen(widget));
  for (const overlay of [...others, ...fields].filter(isShown)) overlay.run(device, matrix);
}
