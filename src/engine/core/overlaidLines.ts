// The text of a page's fields and comments.
import type { PDFAnnotation, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { readText, TEXT_OPTIONS } from '../../mupdf/readText';
import type { TextLine } from '../../shared/operations/core';
import { hasBoxes, readBoxes } from './boxedLetters';
import { insideRect, quadCenter, rectQuad } from '../base/quads';

/** A value that is too long for its field is in the file all the same. */
const WITH_CLIPPED_TEXT = `${TEXT_OPTIONS},clip=no`;

export function overlaidLines(page: PDFPage): TextLine[] {
  const annotations = [...page.getAnnotations(), ...page.getWidgets()];
  try {
    return annotations.flatMap(annotationLines);
  } finally {
    for (const annotation of annotations) annotation.destroy();
  }
}

/** The letters of a line that runs out of the box all stand for the whole box: a mark beside it would remove nothing. */
function annotationLines(annotation: PDFAnnotation): TextLine[] {
  const box = annotation.getBounds();
  const drawn = destroyAfter(annotation.toDisplayList(), list =>
    (hasBoxes(annotation) ? readBoxes : readText)(list, WITH_CLIPPED_TEXT),
  );
  return drawn.map(line => {
    if (line.chars.every(({ quad }) => insideRect(quadCenter(quad), box))) return line;
    return { ...line, bbox: box, chars: line.chars.map(char => ({ ...char, quad: rectQuad(box) })) };
  });
}
