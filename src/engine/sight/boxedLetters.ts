// The value of a form field that gives each letter a box of its own. Between two boxes no gap tells a blank.
import type { DisplayList, PDFAnnotation, PDFWidget } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { blankBetween, extentOf, spanOf } from '../../mupdf/text/places/linePlaces';
import { extractedLines } from '../../mupdf/text/told/lines';
import { inReadingOrder } from '../../mupdf/text/order/readingOrder';
import type { TextLine } from '../../shared/operations/core';
import { FIELD_FLAG } from '../forms/fieldTree';

/** In boxes, from one letter to the next: more, and one was left empty. */
const LONGEST_STEP = 1.5;

export function hasBoxes(annotation: PDFAnnotation): annotation is PDFWidget {
  return annotation instanceof mupdf.PDFWidget && (annotation.getFieldFlags() & FIELD_FLAG.comb) > 0;
}

export function readBoxes(drawn: DisplayList, options: string): TextLine[] {
  const pieces = destroyAfter(drawn.toStructuredText(options), extractedLines).flat();
  if (!pieces.length) return [];
  const { direction } = pieces[0]!;
  const letters = pieces
    .flatMap(({ chars }) => chars)
    .map(char => ({ char, ...spanOf(char.quad, direction) }))
    .sort((a, b) => a.from - b.from);
  const steps = letters.slice(1).map(({ from, to }, at) => (from + to - letters[at]!.from - letters[at]!.to) / 2);
  const box = steps.toSorted((a, b) => a - b)[(steps.length - 1) >> 1]!;
  const chars = letters.flatMap(({ char }, at) => {
    const before = letters[at - 1]?.char;
    const isBeyondEmptyBox = before && steps[at - 1]! > LONGEST_STEP * box && before.c.trim() && char.c.trim();
    return isBeyondEmptyBox ? [blankBetween(before, char, 'blank'), char] : [char];
  });
  return inReadingOrder([[{ text: chars.map(({ c }) => c).join(''), bbox: extentOf(chars), direction, chars }]]);
}
