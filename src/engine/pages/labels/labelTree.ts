// The catalog's /PageLabels, read as a list of ranges and written as a flat tree.
import type { PDFDocument } from 'mupdf';
import { labelStrings, labelStyle, normaliseRanges, sameRanges, type LabelRange } from '../../../shared/pages/labels';
import { catalogOf, n, nameOf, textOf } from '../../base/pdfObjects';
import { treePairs } from '../../base/trees';

/** Null for a document without labels, which is not the same as one whose tree holds nothing usable. */
export function readLabelRanges(pdf: PDFDocument): LabelRange[] | null {
  const tree = catalogOf(pdf).get('PageLabels');
  if (!tree.isDictionary()) return null;
  const ranges = treePairs(tree, 'Nums').map(([key, value]) => ({
    start: Math.trunc(n(key, NaN)),
    style: labelStyle(nameOf(value.get('S'))),
    prefix: textOf(value.get('P')),
    first: n(value.get('St'), 1),
  }));
  return normaliseRanges(ranges, Infinity);
}

/** The label of every page. */
export function pageLabels(pdf: PDFDocument): string[] {
  return labelStrings(readLabelRanges(pdf), pdf.countPages());
}

/** Alters nothing when the document has these labels already. */
export function writeLabelRanges(pdf: PDFDocument, ranges: LabelRange[] | null): void {
  const catalog = catalogOf(pdf);
  const present = catalog.get('PageLabels');
  const clean = normaliseRanges(ranges ?? [], pdf.countPages());
  if (clean.length === 0) {
    if (!present.isNull()) catalog.delete('PageLabels');
  } else if (!sameRanges(readLabelRanges(pdf), clean) || !present.get('Kids').isNull()) {
    catalog.put('PageLabels', { Nums: clean.flatMap(range => [range.start, labelEntry(pdf, range)]) });
  }
}

/** Writes what `shift` makes of the ranges. Call it when the pages are in their new places. */
export function shiftLabels(pdf: PDFDocument, shift: (ranges: LabelRange[]) => LabelRange[]): void {
  const ranges = readLabelRanges(pdf);
  writeLabelRanges(pdf, ranges && shift(ranges));
}

function labelEntry(pdf: PDFDocument, { style, prefix, first }: LabelRange): object {
  return { ...(style && { S: style }), ...(prefix && { P: pdf.newString(prefix) }), ...(first !== 1 && { St: first }) };
}
