// Where a bookmark leads: to a page, out of the document, or nowhere.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { OutlineNode } from '../../shared/operations/outline';
import { fileName } from '../attachments/fileSpec';
import { invert, point } from '../base/geometry';
import { isPresent, n, nameOf, s, textOf } from '../base/pdfObjects';
import { pageIndex } from '../document/pageIdentity';
import type { DocumentRecord } from '../document/record';

type Target = Pick<OutlineNode, 'pageIndex' | 'uri'>;

const NOWHERE: Target = { pageIndex: null };

/** Answers the function that tells an item's target. It is good until the document changes. */
export function targetFinder(pdf: PDFDocument): (item: PDFObject) => Target {
  const pageCount = pdf.countPages();
  let indexByObject: Map<number, number> | undefined;

  const onPage = (index = -1): Target => (index >= 0 && index < pageCount ? { pageIndex: index } : NOWHERE);

  function ofDestination(destination: PDFObject): Target {
    if (!destination.isArray()) return onPage(attempt(() => pdf.resolveLink(`#nameddest=${encodeURIComponent(s(destination))}`)));
    const page = destination.get(0);
    // Some files give the page's index instead. Null is what a save makes of a page that is not there.
    if (!page.isIndirect()) return onPage(Math.trunc(n(page, -1)));
    indexByObject ??= pageIndexesByObject(pdf);
    return onPage(indexByObject.get(page.asIndirect()));
  }

  function ofAddress(uri: string): Target {
    if (uri.startsWith('#')) return onPage(attempt(() => pdf.resolveLink(uri)));
    return uri ? { pageIndex: null, uri } : NOWHERE;
  }

  function ofAction(action: PDFObject): Target {
    switch (nameOf(action.get('S'))) {
      case 'GoTo':
        return ofDestination(action.get('D'));
      case 'URI':
        return ofAddress(textOf(action.get('URI')));
      case 'GoToR':
      case 'Launch':
        return ofAddress(fileAddress(action.get('F')));
      case 'Named':
        return onPage({ FirstPage: 0, LastPage: pageCount - 1 }[nameOf(action.get('N'))]);
      default:
        return NOWHERE;
    }
  }

  return item => {
    const destination = item.get('Dest');
    return isPresent(destination) ? ofDestination(destination) : ofAction(item.get('A'));
  };
}

/** A destination `top` points below the top left corner of the page as shown, which keeps the reader's zoom. */
export function newDestination(record: DocumentRecord, pageId: number, top = 0): unknown[] {
  const index = pageIndex(record, pageId);
  const userToShown = destroyAfter(record.loadPage(index), page => page.getTransform());
  const [x, y] = point([0, Math.max(0, top)], invert(userToShown)).map(value => Math.round(value * 100) / 100);
  return [record.pdf.findPage(index), 'XYZ', x, y, null];
}

function pageIndexesByObject(pdf: PDFDocument): Map<number, number> {
  return new Map(Array.from({ length: pdf.countPages() }, (_, index) => [pdf.findPage(index).asIndirect(), index]));
}

function fileAddress(file: PDFObject): string {
  const path = fileName(file, textOf(file));
  return path && nameOf(file.get('FS')) !== 'URL' ? `file:${path}` : path;
}
