// Some scanners draw what they have recognised, and paint the scan over it: nobody sees these letters, and they may stand beside the
// words that they tell.
import type { PDFAnnotation, PDFObject, PDFPage } from 'mupdf';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { bounds, distance, expand, IDENTITY } from '../base/geometry';
import { entries, firstVisits, get, subtypeOf } from '../base/pdfObjects';
import { letterPlaces, paintsOverText, type LetterPlace } from '../drawn/letterPlaces';
import { isPicture } from './isPicture';

/** In points. */
const SAME_PLACE = 0.75;
/** Of a page's letters: a picture over more of them is a scan, which shows the words that were recognised in it. */
const LEAST_OF_SCAN = 0.5;

type Letter = Pick<LetterPlace, 'origin' | 'unicode'>;

export interface Covers {
  /** All that the page draws; none where nothing could cover them. */
  letters: readonly LetterPlace[];
  /** What is painted over a letter, if it is wholly unseen. */
  coverOf(letter: Letter): LetterPlace['cover'];
  /** A ground over its letters is a scan. */
  isScan: boolean;
}

export function coversOn(page: PDFPage, comments: readonly PDFAnnotation[] = []): Covers {
  if (!paintsOverText(page, comments)) return { letters: [], coverOf: () => undefined, isScan: false };
  const places = letterPlaces(page, IDENTITY, page.getBounds(), comments);
  const letters = places.near(page.getBounds());
  return {
    letters,
    coverOf(letter) {
      const own = places.near(expand(bounds([letter.origin]), SAME_PLACE)).filter(place => isSameLetter(place, letter));
      if (!own.length || own.some(({ cover }) => !cover)) return undefined;
      return own.some(({ cover }) => cover === 'ground') ? 'ground' : 'box';
    },
    isScan: letters.filter(({ cover }) => cover === 'ground').length > LEAST_OF_SCAN * letters.length,
  };
}

export const letterOf = ({ c, origin }: TextChar): Letter => ({ origin, unicode: c.codePointAt(0)! });

export const isSameLetter = (one: Letter, other: Letter) =>
  one.unicode === other.unicode && distance(one.origin, other.origin) <= SAME_PLACE;

/** Letters under a scan count as those that the page draws without ink. */
export function withLettersUnderScan(page: PDFPage, lines: TextLine[]): TextLine[] {
  if (!lines.some(({ chars }) => chars.some(({ isInvisible }) => !isInvisible)) || !mayBeScan(page)) return lines;
  const { coverOf, isScan } = coversOn(page);
  if (!isScan) return lines;
  const seen = (char: TextChar): TextChar => (coverOf(letterOf(char)) === 'ground' ? { ...char, isInvisible: true } : char);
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
