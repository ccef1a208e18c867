// Pages that were given up because they hang or crash the engine: they can be moved, turned and copied, but not run.
import type { PDFDocument, PDFObject, PDFPage } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { TOO_COMPLEX } from '../../shared/errorCodes';
import { contentRefs } from '../content/contentStreams';
import { setPageGate } from '../content/pageGate';
import { proveCodes } from '../letters/provenCodes';
import { indexesOfPages, listPages, pageIdAt } from './pageIdentity';
import type { DocumentRecord } from './record';

const RUNS_CONTENT = [
  'run',
  'runPageContents',
  'toPixmap',
  'toDisplayList',
  'toStructuredText',
  'search',
  'applyRedactions',
] as const satisfies (keyof PDFPage)[];

/** The id of the page at `index` if that page is blocked. */
export function blockedIdAt(record: DocumentRecord, index: number): number | undefined {
  const pageId = record.blocked.size ? pageIdAt(record, index) : undefined;
  return pageId !== undefined && record.blocked.has(pageId) ? pageId : undefined;
}

export function assertRunnable(record: DocumentRecord, index: number): void {
  const pageId = blockedIdAt(record, index);
  if (pageId !== undefined) refuse(pageId);
}

export type CompletePage = (pdf: PDFDocument, index: number) => void;

/** Has every page that is loaded from the record's present document reported and completed, and the blocked ones refuse to run. */
export function watchPages(record: DocumentRecord, report: (pageId: number) => void, complete: CompletePage): void {
  const { pdf } = record;
  const loadPage = pdf.loadPage.bind(pdf);
  record.loadPage = loadPage;
  pdf.loadPage = index => {
    const pageId = record.pdf === pdf ? pageIdAt(record, index) : undefined;
    if (pageId === undefined) return loadPage(index);
    report(pageId);
    attempt(() => proveCodes(pdf, index));
    const page = loadPage(index);
    attempt(() => complete(pdf, index));
    if (record.blocked.has(pageId)) for (const method of RUNS_CONTENT) page[method] = () => refuse(pageId);
    return page;
  };
  setPageGate(pdf, index => {
    if (record.pdf !== pdf) return;
    assertRunnable(record, index);
    return pageIdAt(record, index);
  });
}

export function setBlocked(record: DocumentRecord, pageIds: number[]): void {
  record.blocked = new Set(pageIds);
  for (const pageId of record.blockedContent.keys()) if (!record.blocked.has(pageId)) record.blockedContent.delete(pageId);
  for (const pageId of pageIds.filter(id => !record.blockedContent.has(id))) {
    const [index] = indexesOfPages(record, [pageId]);
    if (index !== undefined) record.blockedContent.set(pageId, contentMark(record, pageId, index));
  }
}

/** The other pages whose content is, byte for byte, that of a blocked page. */
export function blockedLike(record: DocumentRecord): number[] {
  const marks = new Set(record.blockedContent.values());
  if (!marks.size) return [];
  return listPages(record)
    .filter(({ id, index }) => !record.blocked.has(id) && marks.has(contentMark(record, id, index)))
    .map(page => page.id);
}

/** The length and two hashes of a page's content as it is stored: nothing is decoded or run. */
export function contentMark(record: DocumentRecord, pageId: number, index: number): string {
  const mark = record.contentMarks.get(pageId) ?? attempt(() => markOfStreams(contentRefs(record.pdf.findPage(index))));
  if (mark === undefined) return `unreadable-${pageId}`;
  record.contentMarks.set(pageId, mark);
  return mark;
}

function markOfStreams(streams: PDFObject[]): string {
  let length = 0;
  let fnv1a = 0x811c9dc5;
  let djb2 = 5381;
  for (const stream of streams) {
    destroyAfter(stream.readRawStream(), buffer => {
      length += buffer.length;
      for (const byte of buffer.asUint8Array()) {
        fnv1a = Math.imul(fnv1a ^ byte, 0x01000193);
        djb2 = (Math.imul(djb2, 33) + byte) | 0;
      }
    });
  }
  return `${length}:${(fnv1a >>> 0).toString(16)}:${(djb2 >>> 0).toString(16)}`;
}

function refuse(pageId: number): never {
  throw new Error(`${TOO_COMPLEX}:${pageId}`);
}
