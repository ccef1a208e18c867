// Page ids. An id belongs to a page's object, so it survives moves; a copy is another object and gets its own.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lib } from '../../mupdf/library';
import { keyPointer, pageObjectNumber } from '../../mupdf/objects/pageEntries';
import type { PageInfo } from '../../shared/documents';
import type { DocumentRecord } from './record';

/** The page's own or inherited /Rotate as it is stored; 0 when that is no number. */
export function storedRotation(page: PDFObject): number {
  return rotationAt(page._doc, page.pointer);
}

/** Gives the page its id at first sight. */
export function pageInfo(record: DocumentRecord, index: number): PageInfo {
  if (!isPageIndex(record.pdf, index)) throw new Error('Page number is out of range.');
  return describePage(record, index, hasLabels(record.pdf));
}

export function listPages(record: DocumentRecord): PageInfo[] {
  record.pageIdToIndex.clear();
  const isLabelled = hasLabels(record.pdf);
  const pages = Array.from({ length: record.pdf.countPages() }, (_, index) => describePage(record, index, isLabelled));
  // After Undo, a new page may get the object of one that is gone, and so its id.
  record.readings.retain(new Set(pages.map(({ id }) => id)));
  return pages;
}

export function pageIndex(record: DocumentRecord, pageId: number): number {
  const index = cachedIndex(record, pageId) ?? listPages(record).findIndex(page => page.id === pageId);
  if (index < 0) throw new Error(`Page ${pageId} is no longer in this document.`);
  return index;
}

/** Where these pages are now. Ids that are no longer in the document are passed over. */
export function indexesOfPages(record: DocumentRecord, pageIds: number[]): number[] {
  if (pageIds.some(id => cachedIndex(record, id) === undefined)) listPages(record);
  return pageIds.flatMap(id => record.pageIdToIndex.get(id) ?? []);
}

/** Never gives a new id. */
export function pageIdAt(record: DocumentRecord, index: number): number | undefined {
  return isPageIndex(record.pdf, index) ? record.objectToPageId.get(pageObjectNumber(record.pdf, index)) : undefined;
}

/** For a copy of a document, whose pages carry on under the ids that the original's had. */
export function assignPageIds(record: DocumentRecord, pageIds: number[]): void {
  record.objectToPageId = new Map(pageIds.map((id, index) => [pageObjectNumber(record.pdf, index), id]));
  record.pageIdToIndex = new Map(pageIds.map((id, index) => [id, index]));
}

/** The cache is checked against the document, since a change that is under way or has failed may have moved pages. */
function cachedIndex(record: DocumentRecord, pageId: number): number | undefined {
  const index = record.pageIdToIndex.get(pageId);
  return index !== undefined && pageIdAt(record, index) === pageId ? index : undefined;
}

function describePage(record: DocumentRecord, index: number, isLabelled: boolean): PageInfo {
  return destroyAfter(record.loadPage(index), page => {
    const [left, top, right, bottom] = page.getBounds();
    const object = lib._wasm_pdf_page_get_obj(page.pointer);
    const id = idOfObject(record, lib._wasm_pdf_to_num(object));
    const rotation = rotationAt(record.pdf, object);
    const label = (isLabelled && page.getLabel()) || String(index + 1);
    record.pageIdToIndex.set(id, index);
    return { id, index, width: right - left, height: bottom - top, rotation, label };
  });
}

/** Asking for a page's label costs as much as loading the page, even where there is none. */
function hasLabels(pdf: PDFDocument): boolean {
  return destroyAfter(pdf.getTrailer(), trailer => trailer._get(['Root', 'PageLabels']) !== 0);
}

function rotationAt(pdf: PDFDocument, page: number): number {
  return lib._wasm_pdf_to_real(lib._wasm_pdf_dict_get_inheritable(page, keyPointer(pdf, 'Rotate')));
}

function idOfObject(record: DocumentRecord, objectNumber: number): number {
  const id = record.objectToPageId.get(objectNumber) ?? record.nextPageId++;
  record.objectToPageId.set(objectNumber, id);
  return id;
}

function isPageIndex(pdf: PDFDocument, index: number): boolean {
  return Number.isInteger(index) && index >= 0 && index < pdf.countPages();
}
