// The lines of a page of which an edge or a clip hides letters.
import type { PDFPage } from 'mupdf';
import { readText, TEXT_OPTIONS, type PageSight } from '../../mupdf/text/readText';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { WITH_UNSEEN_TEXT } from './allLetters';
import { isBlank } from './textLines';

interface OutOfSight {
  lines: TextLine[];
  isUnseen(char: TextChar): boolean;
}

export function linesOutOfSight(page: PDFPage, sight: PageSight): OutOfSight {
  const shown = new Set(readText(page, TEXT_OPTIONS, undefined, sight).flatMap(({ chars }) => chars.map(placeOf)));
  const isUnseen = (char: TextChar) => !isBlank(char.c) && !shown.has(placeOf(char));
  const lines = readText(page, WITH_UNSEEN_TEXT, undefined, sight).filter(({ chars }) => chars.some(isUnseen));
  return { lines, isUnseen };
}

const placeOf = ({ c, origin }: TextChar) => `${c} ${origin.join(' ')}`;
