// All the text that a page shows. A reader sees no difference between its content and what was typed into a field or a comment.
import type { PDFAnnotation, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { readText, TEXT_OPTIONS } from '../../mupdf/readText';
import type { SeenLine } from '../../mupdf/wholeLines';
import type { TextLine } from '../../shared/operations/core';
import { hasBoxes, readBoxes } from './boxedLetters';
import { insideRect, quadCenter, rectQuad } from '../base/quads';

/** A value that is too long for its field is in the file all the same. */
const WITH_CLIPPED_TEXT = `${TEXT_OPTIONS},clip=no`;

/** The lines of the content come first; `isWanted` may leave some of them out by their boxes. */
export function shownLines(
  page: PDFPage,
  seenLines: () => SeenLine[],
  isWanted?: (bbox: TextLine['bbox']) => boolean,
): TextLine[] {
  return [...readText(page, TEXT_OPTIONS, isWanted, seenLines), ...overlaidLines(page)];
}

/** Those of the fields and comments. */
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
