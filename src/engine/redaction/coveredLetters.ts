// Text that lies under a white box or a picture: nobody sees it, and everybody can copy it.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { bounds, distance, expand, IDENTITY } from '../base/geometry';
import { letterPlaces } from '../word/scan/letterPlaces';
import { isBlank } from './textLines';

/** In points. */
const SAME_PLACE = 0.75;
/** Of a page's letters: a picture over more of them is a scan, which shows the words that were recognised in it. */
const LEAST_OF_SCAN = 0.5;

/** Tells the letters of a page that something is painted over. */
export function coveredTest(pdf: PDFDocument, index: number): (char: TextChar) => boolean {
  const [places, all] = destroyAfter(pdf.loadPage(index), page => {
    const found = letterPlaces(page, IDENTITY, page.getBounds());
    return [found, found.near(page.getBounds())];
  });
  const isScan = all.filter(({ cover }) => cover === 'ground').length > LEAST_OF_SCAN * all.length;
  return ({ c, origin }) => {
    const own = places
      .near(expand(bounds([origin]), SAME_PLACE))
      .filter(place => distance(place.origin, origin) <= SAME_PLACE && place.unicode === c.codePointAt(0));
    return own.length > 0 && own.every(({ cover }) => cover === 'box' || (cover === 'ground' && !isScan));
  };
}

/** The words of each line, without those that are seen. */
export function coveredTexts(lines: readonly TextLine[], isCovered: (char: TextChar) => boolean): string[] {
  return lines.flatMap(({ chars }) => {
    const text = chars.map(char => (isBlank(char.c) || isCovered(char) ? char.c : '')).join('');
    return /[\p{L}\p{N}]/u.test(text) ? text.replace(/\s+/g, ' ').trim() : [];
  });
}
