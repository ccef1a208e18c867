// Some scanners draw what they have recognised, and paint the scan over it: nobody sees these letters, and they may stand beside the
// words that they tell.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { bounds, distance, expand, IDENTITY } from '../base/geometry';
import { entries, firstVisits, get, subtypeOf } from '../base/pdfObjects';
import { letterPlaces, type LetterPlace } from '../drawn/letterPlaces';
import { isPicture } from './isPicture';

/** In points. */
const SAME_PLACE = 0.75;
/** Of a page's letters: a picture over more of them is a scan, which shows the words that were recognised in it. */
const LEAST_OF_SCAN = 0.5;

export interface Covers {
  /** What is painted over a letter, if it is wholly unseen. */
  coverOf(char: TextChar): LetterPlace['cover'];
  /** A ground over its letters is a scan. */
  isScan: boolean;
}

export function coversOn(page: PDFPage, comments?: PDFAnnotation[]): Covers {
  const places = letterPlaces(page, IDENTITY, page.getBounds(), comments);
  const all = places.near(page.getBounds());
  return {
    coverOf({ c, origin }) {
      const own = places
        .near(expand(bounds([origin]), SAME_PLACE))
        .filter(place => distance(place.origin, origin) <= SAME_PLACE && place.unicode === c.codePointAt(0));
      if (!own.length || own.some(({ cover }) => !cover)) return undefined;
      return own.some(({ cover }) => cover === 'ground') ? 'ground' : 'box';
    },
    isScan: all.filter(({ cover }) => cover === 'ground').length > LEAST_OF_SCAN * all.length,
  };
}

/** Letters under a scan count as those that the page draws without ink. */
export function withLettersUnderScan(page: PDFPage, lines: TextLine[]): TextLine[] {
  if (!lines.some(({ chars }) => chars.some(({ isInvisible }) => !isInvisible)) || !mayBeScan(page)) return lines;
  const { coverOf, isScan } = coversOn(page);
  if (!isScan) return lines;
  const seen = (char: TextChar): TextChar => (coverOf(char) === 'ground' ? { ...char, isInvisible: true } : char);
  return lines.map(line => ({ ...line, chars: line.chars.map(seen) }));
}

export const isUnderScan = (page: PDFPage): boolean => mayBeScan(page) && coversOn(page).isScan;

/** Most pages name no picture, and needn't be run. */
const mayBeScan = (page: PDFPage): boolean =>
  namesPicture(page.getObject().getInheritable('Resources'), firstVisits()) && isPicture(page);

function namesPicture(resources: PDFObject, isFirst: (object: PDFObject) => boolean): boolean {
  return entries(get(resources, 'XObject')).some(
    ([, drawn]) =>
      subtypeOf(drawn) === 'Image' ||
      (isFirst(drawn) && subtypeOf(drawn) === 'Form' && namesPicture(get(drawn, 'Resources'), isFirst)),
  );
}
