// Text that lies under a white box or a picture: nobody sees it, and everybody can copy it.
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { TextChar, TextLine } from '../../shared/operations/core';
import type { Reading } from '../document/readings';
import { coversOn, isSameLetter, letterOf, type Letter } from '../drawn/covers';
import { shownCovers } from '../word/scan/drawnComments';
import { isBlank } from './textLines';

const BYTES_OF_LETTER = 100;

/** To follow what a page paints takes longer than to search it. A scan shows the words that were recognised in it. */
export const COVERED_LETTERS: Reading<Letter[]> = {
  name: 'covered letters',
  of: 'overlays',
  kept: 'small',
  sizeOf: letters => letters.length * BYTES_OF_LETTER,
  make({ pdf, index }) {
    const { letters, coverOf, isScan } = destroyAfter(pdf.loadPage(index), page => coversOn(page, shownCovers(page)));
    return letters.filter(letter => {
      const cover = letter.cover && coverOf(letter);
      return cover === 'box' || (cover === 'ground' && !isScan);
    });
  },
};

export function isCovered(char: TextChar, covered: readonly Letter[]): boolean {
  const own = letterOf(char);
  return covered.some(letter => isSameLetter(letter, own));
}

/** The words of each line, without those that are seen. */
export function coveredTexts(lines: readonly TextLine[], covered: readonly Letter[]): string[] {
  return lines.flatMap(({ chars }) => {
    const text = chars.map(char => (isBlank(char.c) || isCovered(char, covered) ? char.c : '')).join('');
    return /[\p{L}\p{N}]/u.test(text) ? text.replace(/\s+/g, ' ').trim() : [];
  });
}
