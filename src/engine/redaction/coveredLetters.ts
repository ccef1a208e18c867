// Text that lies under a white box or a picture: nobody sees it, and everybody can copy it.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { coversOn } from '../core/lettersUnderScan';
import { shownCovers } from '../word/scan/drawnComments';
import { isBlank } from './textLines';

/** Tells the letters of a page that something is painted over. A scan shows the words that were recognised in it. */
export function coveredTest(pdf: PDFDocument, index: number): (char: TextChar) => boolean {
  const { coverOf, isScan } = destroyAfter(pdf.loadPage(index), page => coversOn(page, shownCovers(page)));
  return char => {
    const cover = coverOf(char);
    return cover === 'box' || (cover === 'ground' && !isScan);
  };
}

/** The words of each line, without those that are seen. */
export function coveredTexts(lines: readonly TextLine[], isCovered: (char: TextChar) => boolean): string[] {
  return lines.flatMap(({ chars }) => {
    const text = chars.map(char => (isBlank(char.c) || isCovered(char) ? char.c : '')).join('');
    return /[\p{L}\p{N}]/u.test(text) ? text.replace(/\s+/g, ' ').trim() : [];
  });
}
