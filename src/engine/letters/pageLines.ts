// A page's lines as they are searched, copied and marked, with the letters that the PDF library can't tell.
import type { PDFDocument, PDFPage } from 'mupdf';
import type { ShapedLetter } from '../../mupdf/text/letters/lettersByShape';
import { readText, TEXT_OPTIONS, type PageSight } from '../../mupdf/text/readText';
import type { TextLine } from '../../shared/operations/core';
import { linesSeenOn } from '../paragraphs/seenLines';
import { interpretPage } from '../content/interpretPage';
import { drawnSigns } from './drawnSigns';
import { shapedLetters } from './untoldLetters';

export const pageLines = (page: PDFPage, sight: PageSight): TextLine[] => readText(page, TEXT_OPTIONS, undefined, sight);

/** For a page of which nothing is kept, as amid a change. */
export function sightOn(pdf: PDFDocument, index: number): PageSight {
  let letters: ShapedLetter[] | undefined;
  return {
    lines: linesSeenOn(pdf, index),
    letters: () => (letters ??= shapedLetters(pdf, index)),
    signs: () => drawnSigns(pdf, index, () => interpretPage(pdf, index)),
  };
}
