// The text of a page's fields and comments.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { readText, TEXT_OPTIONS } from '../../mupdf/text/readText';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Rect } from '../../shared/pageSpaces';
import { fillSignKind } from '../annots/annotations';
import { get, textOf } from '../base/pdfObjects';
import { insideRect, quadCenter, rectQuad } from '../base/quads';
import { hasBoxes, readBoxes } from './boxedLetters';

/** A value that is too long for its field is in the file all the same. */
const WITH_CLIPPED_TEXT = `${TEXT_OPTIONS},clip=no`;

export const overlaidLines = (page: PDFPage): TextLine[] => readOverlays(page).flatMap(({ lines }) => lines);

export interface Overlay {
  dictionary: PDFObject;
  /** Letters that the box cuts off lie where they would be seen. */
  drawn: TextLine[];
  /** The letters of a line that runs out of the box all stand for the whole box: a mark beside it would remove nothing. */
  lines: TextLine[];
}

export function readOverlays(page: PDFPage): Overlay[] {
  const annotations = [...page.getAnnotations(), ...page.getWidgets()];
  try {
    return annotations.map(annotation => {
      const drawn = drawnLines(annotation);
      return { dictionary: annotation.getObject(), drawn, lines: linesWithin(annotation, drawn) };
    });
  } finally {
    for (const annotation of annotations) annotation.destroy();
  }
}

const drawnLines = (annotation: PDFAnnotation): TextLine[] =>
  destroyAfter(annotation.toDisplayList(), list => (hasBoxes(annotation) ? readBoxes : readText)(list, WITH_CLIPPED_TEXT));

function linesWithin(annotation: PDFAnnotation, drawn: TextLine[]): TextLine[] {
  const box = annotation.getBounds();
  if (!drawn.length) return linesInPicture(wordsOfPicture(annotation), box);
  return drawn.map(line => {
    if (line.chars.every(({ quad }) => insideRect(quadCenter(quad), box))) return line;
    return { ...line, bbox: box, chars: line.chars.map(char => ({ ...char, quad: rectQuad(box) })) };
  });
}

/** Text in letters that our fonts lack, and typed signatures, are stamped as pictures, which tell their words. */
function wordsOfPicture(annotation: PDFAnnotation): string {
  if (annotation.getType() !== 'Stamp') return '';
  const dictionary = annotation.getObject();
  const subject = textOf(get(dictionary, 'Subj'));
  if (isSignature(dictionary)) return subject;
  return subject === 'Text' ? textOf(get(dictionary, 'Contents')) : '';
}

const isSignature = (dictionary: PDFObject) => ['signature', 'initials'].includes(fillSignKind(dictionary) ?? '');

/** Drawn signatures, and typed ones that older files hold as mere pictures: what they say stands nowhere. */
export function countUntoldSignatures(page: PDFPage): number {
  const annotations = page.getAnnotations();
  try {
    return annotations.filter(one => isSignature(one.getObject()) && !wordsOfPicture(one)).length;
  } finally {
    for (const annotation of annotations) annotation.destroy();
  }
}

/** Each line stands for its strip of the picture. */
function linesInPicture(words: string, [left, top, right, bottom]: Rect<'shown'>): TextLine[] {
  const lines = words.split(/\r\n?|\n/);
  const height = (bottom - top) / lines.length;
  return lines.flatMap((text, at): TextLine[] => {
    const bbox: Rect<'shown'> = [left, top + at * height, right, top + (at + 1) * height];
    const char = { origin: [left, bbox[3]], quad: rectQuad(bbox), font: '', size: height, bidi: 0 } satisfies Omit<TextChar, 'c'>;
    return text.trim() ? [{ text, bbox, direction: [1, 0], chars: [...text].map(c => ({ ...char, c })) }] : [];
  });
}
