// What all page operations begin and end with: page ids become indexes, and a change becomes one undo step.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { ChangedPages } from '../../shared/documents';
import type { PageOpResult } from '../../shared/operations/onPages';
import { indexesBetween } from '../../shared/pages/pageRange';
import type { EngineContext } from '../document/context';

/** May answer the pages that it has made. */
type PageChange = (pdf: PDFDocument) => PDFObject[] | void;

/** In the order of the ids. */
export function indicesOf(context: EngineContext, docId: string, pageIds: number[]): number[] {
  if (!Array.isArray(pageIds) || pageIds.length === 0) throw new Error('Select at least one page.');
  const indices = pageIds.map(pageId => context.pageIndex(docId, pageId));
  if (new Set(indices).size < indices.length) throw new Error('The same page was selected twice.');
  return indices;
}

/** For operations that take no ids to mean every page. */
export function indicesOrAll(context: EngineContext, docId: string, pageIds: number[] | undefined): number[] {
  return pageIds?.length ? indicesOf(context, docId, pageIds) : indexesBetween(0, context.get(docId).pdf.countPages());
}

/** An undo label: "Delete page", "Delete 3 pages". */
export function stepLabel(action: string, pageCount: number, noun = 'page'): string {
  return pageCount === 1 ? `${action} ${noun}` : `${action} ${pageCount} ${noun}s`;
}

/** A change that names no pages has changed those that it has made. */
export function pageMutation(
  context: EngineContext,
  docId: string,
  label: string,
  changedPages: ChangedPages,
  change: PageChange,
): PageOpResult {
  const start = performance.now();
  let madeObjects: number[] = [];
  const result = context.mutate(docId, label, changedPages, pdf => {
    madeObjects = (change(pdf) ?? []).map(page => page.asIndirect());
  });
  const { objectToPageId } = context.get(docId);
  const inserted = madeObjects.flatMap(number => objectToPageId.get(number) ?? []);
  const made = inserted.length ? { inserted, changedPages: changedPages.length ? changedPages : inserted } : {};
  return { ...result, ...made, elapsedMs: performance.now() - start };
}
