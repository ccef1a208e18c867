// A field goes as a whole with the marks that touch it, and takes along what none of them covers.
import type { PDFObject } from 'mupdf';
import type { TextLine } from '../../shared/operations/core';
import type { Matrix } from '../base/geometry';
import { subtypeOf } from '../base/pdfObjects';
import { WRAPS_ANYWHERE } from '../search/findText';
import type { Overlay } from '../sight/overlaidLines';
import { describeWidget } from '../forms/describeWidget';
import { patchesOf, type RedactionArea } from './areas';
import { isCoveredBy, type Mark } from './marks';
import { annotationRect, isUnderMarks } from './removeAnnotations';
import { charsWithin } from './textLines';

/** Chinese, Thai and the like have no blanks, so there each letter is a word. */
const WORD = new RegExp(`${WRAPS_ANYWHERE.source}|[\\p{L}\\p{M}\\p{N}]+`, 'gu');

interface PartlyMarkedField {
  /** Those that touch it. */
  marks: Mark[];
  /** Those that the marks don't wholly cover, with "…" in place of the others. */
  words: string;
}

export function partlyMarkedFields(overlays: Overlay[], marks: Mark[], userToPage: Matrix): PartlyMarkedField[] {
  const tests = marks.map(mark => isUnderMarks(patchesOf([mark])));
  return overlays.flatMap(({ dictionary, drawn }) => {
    const rect = annotationRect(dictionary, userToPage);
    const touching = marks.filter((_, at) => tests[at]!(rect));
    const words = touching.length > 0 && holdsWords(dictionary) && uncoveredWords(drawn, touching);
    return words ? [{ marks: touching, words }] : [];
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
