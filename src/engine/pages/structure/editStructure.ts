// The edits that need no other file: pages change places, turn, or come in blank.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { PageSize } from '../../../shared/operations/pages';
import { normaliseRotation } from '../../../shared/pageSpaces';
import { pageRefs } from '../../base/pdfObjects';
import { assertPageSize, pageRotation } from '../geometry/pageBoxes';
import { shiftLabels } from '../labels/labelTree';
import { afterInsert } from '../labels/shiftedRanges';
import { editPages, insertPages } from './pageTree';

const MOST_BLANK_PAGES = 1000;

/** Labels stay with the places; bookmarks, links and fields go with the pages. */
export function reorderTo(pdf: PDFDocument, order: number[]): void {
  const pages = pageRefs(pdf);
  if (order.length !== pages.length) throw new Error('A reorder must keep every page.');
  if (new Set(order.filter(index => pages[index])).size < pages.length)
    throw new Error('A reorder must keep every page exactly once.');
  if (order.every((index, place) => index === place)) return;
  editPages(pdf, (page, place) => [order[place] === place ? page : pages[order[place]!]!]);
}

/** An upright page has a /Rotate only where a parent would turn it. */
export function rotatePages(pdf: PDFDocument, indices: number[], delta: number): void {
  if (delta % 90 !== 0) throw new Error('Pages rotate in steps of 90 degrees.');
  for (const page of indices.map(index => pdf.findPage(index))) {
    const rotation = normaliseRotation(pageRotation(page) + delta);
    if (rotation !== 0 || pageRotation(page.get('Parent')) !== 0) page.put('Rotate', rotation);
    else if (!page.get('Rotate').isNull()) page.delete('Rotate');
  }
}

export function insertBlankPages(pdf: PDFDocument, at: number, count: number, size: PageSize, rotate = 0): PDFObject[] {
  if (!Number.isInteger(count) || count < 1 || count > MOST_BLANK_PAGES)
    throw new Error('Insert between 1 and 1000 blank pages.');
  assertPageSize(size);
  const made = Array.from({ length: count }, () => pdf.addPage([0, 0, ...size], normaliseRotation(rotate), {}, ''));
  insertLabelled(pdf, at, made);
  return made;
}

/** Inserts new pages, which continue the labels of the page before them. */
export function insertLabelled(pdf: PDFDocument, at: number, made: PDFObject[]): void {
  insertPages(pdf, at, made);
  shiftLabels(pdf, ranges => afterInsert(ranges, at, made.length));
}
