// Tells which letters of a page are painted over, whatever covers them: a box, a picture, a scan, a comment.
import type { PDFAnnotation, PDFPage } from 'mupdf';
import type { TextChar } from '../../shared/operations/core';
import { bounds, distance, expand, IDENTITY } from '../base/geometry';
import { letterPlaces, paintsOverText, type LetterPlace } from './letterPlaces';

/** In points. */
const SAME_PLACE = 0.75;
/** Of a page's letters: a picture over more of them is a scan, which shows the words that were recognised in it. */
const LEAST_OF_SCAN = 0.5;

export type Letter = Pick<LetterPlace, 'origin' | 'unicode'>;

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
