// Carries the bookmarks that lead to copied pages into the target.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../../mupdf/copier';
import { n, numbers, textOf } from '../../base/pdfObjects';
import { linkOutline, placeChain, type Placed } from '../../outline/linkOutline';
import { walkOutline } from '../../outline/walkOutline';
import { Destinations, itemDest } from '../references/Destinations';
import { pageRefs } from '../structure/pageTree';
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
  if (specs.length > 0) linkOutline(pdf, [...placeChain(pdf, walkOutline(pdf)), ...specs.map(spec => place(pdf, spec))]);
}

/** Among the document's own: below the parent that they had, in the order of their pages. For pages that come back to it. */
export function returnOutline(pdf: PDFDocument, specs: OutlineSpec[]): void {
  if (specs.length === 0) return;
  const pages = pageRefs(pdf);
  const indexes = new Map(pages.map((page, index) => [page.asIndirect(), index]));
  const destinations = new Destinations(pdf, pages);
  const indexOf = (destination: PDFObject) => indexes.get(destinations.pageNumberOf(destination)) ?? -1;

  function join(own: Placed[], returning: OutlineSpec[]): void {
    for (const spec of returning) {
      const [first] = spec.children;
      const parent = first && own.find(({ object }) => textOf(object.get('Title')) === spec.title);
      if (parent) {
        join(parent.children, spec.children);
        // Otherwise its own page may have stayed all the time.
        if (spec.dest.toString() !== first.dest.toString()) leadTo(parent.object, spec.dest);
      } else {
        const before = own.findLastIndex(({ object }) => indexOf(itemDest(object)) <= indexOf(spec.dest));
        own.splice(before + 1, 0, place(pdf, spec));
      }
    }
  }

  const outline = placeChain(pdf, walkOutline(pdf));
  join(outline, specs);
  linkOutline(pdf, outline);
}

function leadTo(bookmark: PDFObject, destination: PDFObject): void {
  bookmark.delete('A');
  bookmark.put('Dest', copier(bookmark._doc, bookmark._doc).copy(destination));
}

function place(pdf: PDFDocument, { title, dest, open, color, flags, children }: OutlineSpec): Placed {
  const style = { ...(color?.length && { C: color }), ...(flags && { F: flags }) };
  const object = pdf.addObject({ Title: pdf.newString(title), Dest: copier(pdf, pdf).copy(dest), ...style });
  return { object, open, children: children.map(child => place(pdf, child)) };
}
