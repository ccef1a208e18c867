// A field goes as a whole with the marks that touch it, and takes along what none of them covers.
import type { PDFObject } from 'mupdf';
import type { TextLine } from '../../shared/operations/core';
import type { Matrix, Rect } from '../base/geometry';
import { subtypeOf } from '../base/pdfObjects';
import { WRAPS_ANYWHERE } from '../core/findText';
import type { Overlay } from '../core/overlaidLines';
import { describeWidget } from '../forms/describeWidget';
import { patchesOf, type RedactionArea } from './areas';
import { isCoveredBy } from './marks';
import { annotationRect, isUnderMarks } from './removeAnnotations';
import { charsWithin } from './textLines';

/** Chinese, Thai and the like have no blanks, so there each letter is a word. */
const WORD = new RegExp(`${WRAPS_ANYWHERE.source}|[\\p{L}\\p{M}\\p{N}]+`, 'gu');

interface PartlyMarkedField {
  rect: Rect | undefined;
  /** Those that the marks don't wholly cover, with "…" in place of the others. */
  words: string;
}

export function partlyMarkedFields(overlays: Overlay[], marks: RedactionArea[], userToPage: Matrix): PartlyMarkedField[] {
  const isUnder = isUnderMarks(patchesOf(marks));
  return overlays.flatMap(({ dictionary, drawn }) => {
    const rect = annotationRect(dictionary, userToPage);
    const words = isUnder(rect) && holdsWords(dictionary) && uncoveredWords(drawn, marks);
    return words ? [{ rect, words }] : [];
  });
}

function holdsWords(annotation: PDFObject): boolean {
  if (subtypeOf(annotation) !== 'Widget') return false;
  const { type, password } = describeWidget(annotation);
  return ['text', 'combobox', 'listbox'].includes(type) && !password;
}

function uncoveredWords(lines: TextLine[], marks: RedactionArea[]): string {
  const isCovered = isCoveredBy(marks);
  const texts = lines.map(line => {
    const coversAll = (start: number, end: number) => charsWithin(line, start, end).every(isCovered);
    return line.text.replace(WORD, (word, start: number) => (coversAll(start, start + word.length) ? '…' : word));
  });
  const text = texts.join(' ').replace(/…(?:[^\p{L}\p{N}]*…)+/gu, '…');
  return /[\p{L}\p{N}]/u.test(text) ? text.trim() : '';
}
