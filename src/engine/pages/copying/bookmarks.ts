// Carries the bookmarks that lead to copied pages into the target.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../../mupdf/copier';
import { n, numbers } from '../../base/pdfObjects';
import { linkOutline, placeChain, type Placed } from '../../outline/linkOutline';
import { walkOutline } from '../../outline/walkOutline';
import { itemDest } from '../references/Destinations';
import type { ObjectCopier } from './ObjectCopier';
import type { PageCopier } from './PageCopier';
import type { SourceBookmark } from './SourceDocument';

/** A bookmark to be written. */
export interface OutlineSpec {
  title: string;
  /** An array of the target. */
  dest: PDFObject;
  open: boolean;
  color?: number[];
  flags?: number;
  children: OutlineSpec[];
}

/** One whose page stayed behind is kept for the sake of its children, and leads where the first of them does. */
export function outlineSubset(objects: ObjectCopier, bookmarks: SourceBookmark[] = objects.source.bookmarks): OutlineSpec[] {
  const kept: OutlineSpec[] = [];
  for (const { object, title, open, page, children: originalChildren } of bookmarks) {
    const children = outlineSubset(objects, originalChildren);
    const dest = (objects.numbers.has(page) && objects.mapDest(itemDest(object))) || children[0]?.dest;
    if (dest) kept.push({ title, dest, open, color: numbers(object.get('C')), flags: n(object.get('F')), children });
  }
  return kept;
}

/** A closed bookmark at the first copied page, which holds the source's own. */
export function bookmarkForPart({ objects, pages }: PageCopier, title: string): OutlineSpec {
  return { title, dest: objects.target._toPDFObject([pages[0], 'Fit']), open: false, children: outlineSubset(objects) };
}

/** Behind the document's own bookmarks. */
export function appendOutline(pdf: PDFDocument, specs: OutlineSpec[]): void {
  if (specs.length === 0) return;
  const values = copier(pdf, pdf);

  function place({ title, dest, open, color, flags, children }: OutlineSpec): Placed {
    const style = { ...(color?.length && { C: color }), ...(flags && { F: flags }) };
    const object = pdf.addObject({ Title: pdf.newString(title), Dest: values.copy(dest), ...style });
    return { object, open, children: children.map(place) };
  }

  linkOutline(pdf, [...placeChain(pdf, walkOutline(pdf)), ...specs.map(place)]);
}
