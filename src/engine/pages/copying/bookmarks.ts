// Carries the bookmarks that lead to copied pages into the target.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../../mupdf/objects/copier';
import { isPresent, n, numbers, pageRefs, textOf } from '../../base/pdfObjects';
import { linkOutline, placeChain, type Placed } from '../../outline/linkOutline';
import { walkOutline } from '../../outline/walkOutline';
import { Destinations, itemDest } from '../references/Destinations';
import type { ObjectCopier } from './ObjectCopier';
import type { PageCopier } from './PageCopier';
import type { SourceBookmark } from './SourceDocument';

/** In a bookmark of cut pages: its object number in the document that they come from. */
const ORIGIN_KEY = 'PellixOrigin';

/** A bookmark to be written. */
export interface OutlineSpec {
  title: string;
  /** An array of the target. */
  dest: PDFObject;
  /** Whether its own page was copied, and not only one of its children's. */
  hasOwnPage?: boolean;
  /** Its object number in its document. */
  origin?: number;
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
    const ownDest = objects.numbers.has(page) ? objects.mapDest(itemDest(object)) : undefined;
    const dest = ownDest ?? children[0]?.dest;
    if (!dest) continue;
    const origin = isPresent(object.get(ORIGIN_KEY)) ? n(object.get(ORIGIN_KEY)) : object.asIndirect();
    const style = { color: numbers(object.get('C')), flags: n(object.get('F')) };
    kept.push({ title, dest, hasOwnPage: ownDest !== undefined, origin, open, ...style, children });
  }
  return kept;
}

/** A closed bookmark at the first copied page, which holds the source's own. */
export function bookmarkForPart({ objects, pages }: PageCopier, title: string): OutlineSpec {
  return { title, dest: objects.target._toPDFObject([pages[0], 'Fit']), open: false, children: outlineSubset(objects) };
}

/** Behind the document's own bookmarks. Those of cut pages tell what `returnOutline` needs. */
export function appendOutline(pdf: PDFDocument, specs: OutlineSpec[], isCut = false): void {
  if (specs.length > 0) linkOutline(pdf, [...placeChain(pdf, walkOutline(pdf)), ...specs.map(spec => place(pdf, spec, isCut))]);
}

/**
 * Among the document's own, in the order of their pages. For pages that come back to it: a bookmark that has stayed for the sake of
 * its children, or whose children went without it, is found again.
 */
export function returnOutline(pdf: PDFDocument, specs: OutlineSpec[]): void {
  if (specs.length === 0) return;
  const pages = pageRefs(pdf);
  const indexes = new Map(pages.map((page, index) => [page.asIndirect(), index]));
  const destinations = new Destinations(pdf, pages);
  const indexOf = (destination: PDFObject) => indexes.get(destinations.pageNumberOf(destination)) ?? -1;

  function join(own: Placed[], returning: OutlineSpec[]): void {
    for (const spec of returning) {
      const stayed = own.find(({ object }) => object.asIndirect() === spec.origin && textOf(object.get('Title')) === spec.title);
      if (stayed) {
        join(stayed.children, spec.children);
        if (spec.hasOwnPage) leadTo(stayed.object, spec.dest);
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

function place(pdf: PDFDocument, spec: OutlineSpec, isCut = false): Placed {
  const { title, dest, hasOwnPage, origin, open, color, flags, children } = spec;
  const object = pdf.addObject({ Title: pdf.newString(title), ...(color?.length && { C: color }), ...(flags && { F: flags }) });
  if (hasOwnPage || !isCut) object.put('Dest', copier(pdf, pdf).copy(dest));
  if (isCut) object.put(ORIGIN_KEY, origin);
  return { object, open, children: children.map(child => place(pdf, child, isCut)) };
}
