// Searches every page, and reports hits as they are found.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { CANCELLED } from '../../shared/errorCodes';
import type { SearchArgs, SearchHit, SearchProgress } from '../../shared/operations/core';
import type { EngineContext } from '../document/context';
import type { OperationRequest } from '../document/operations';
import { findOnPage, type PageChar } from './findOnPage';
import { LINE_END } from './findText';
import { shownLines } from './shownLines';

/** A page that is blocked or cannot be read is reported as skipped; it never fails the search. */
export async function searchDocument(context: EngineContext, args: SearchArgs, request: OperationRequest): Promise<SearchHit[]> {
  const { docId, query } = args;
  const { pdf } = context.get(docId);
  if (!query) return [];
  const report = (progress: SearchProgress) => request.progress(progress);
  const hits: SearchHit[] = [];
  const pages = pdf.countPages();
  const { from, to } = args.range ?? { from: 0, to: pages };

  for (let pageIndex = from; pageIndex < Math.min(to, pages); pageIndex++) {
    if (request.cancelled()) throw new Error(CANCELLED);
    const pageId = context.pageInfo(docId, pageIndex).id;
    const found = context.skipBlocked(docId, pageIndex)
      ? undefined
      : attempt(() => findOnPage(charsOf(pdf, pageIndex), query, args));
    if (!found) report({ type: 'searchSkipped', pageId, pageIndex });
    for (const quads of found ?? []) {
      const hit = { pageId, pageIndex, quads };
      hits.push(hit);
      report({ type: 'searchHit', hit });
    }
    report({ type: 'searchProgress', page: pageIndex + 1, pages });
    await request.yield();
  }
  return hits;
}

function charsOf(pdf: PDFDocument, pageIndex: number): PageChar[] {
  const textLines = destroyAfter(pdf.loadPage(pageIndex), page => shownLines(page));
  return textLines.flatMap(({ chars }, line) => [...chars.map(char => ({ ...char, line })), { c: LINE_END, line }]);
}
