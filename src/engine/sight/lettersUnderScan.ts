// Some scanners draw what they have recognised, and paint the scan over it: nobody sees these letters, and they may stand beside the
// words that they tell.
import type { PDFObject, PDFPage } from 'mupdf';
import type { TextChar, TextLine } from '../../shared/operations/core';
import { entries, firstVisits, get, subtypeOf } from '../base/pdfObjects';
import { coversOn, letterOf } from '../drawn/covers';
import { isPicture } from './isPicture';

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
