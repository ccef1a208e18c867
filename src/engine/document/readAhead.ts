// Reads every object of a file before it is changed. MuPDF reads objects only when it needs them; when it then meets
// damage it rebuilds its table of objects, and every change made until then is gone.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { raiseRevision } from './journal';
import { forgetPageContent, type DocumentRecord } from './record';

/** In milliseconds. */
export const READ_BUDGET = { atOpen: 40, idle: 25 };
const OBJECTS_BETWEEN_LOOKS_AT_THE_CLOCK = 16;

/** Answers the object number to go on from, or 0 when there is no need: all is read, or the file has been repaired. */
export function readObjects(pdf: PDFDocument, from: number, budget = Infinity): number {
  const count = pdf.countObjects();
  if (pdf.wasRepaired() || from >= count) return 0;
  if (budget <= 0) return from;
  const end = performance.now() + budget;
  for (let number = from; number < count; number++) {
    if (number % OBJECTS_BETWEEN_LOOKS_AT_THE_CLOCK === 0) {
      if (pdf.wasRepaired()) return 0;
      if (performance.now() > end) return number;
    }
    destroyAfter(pdf.newIndirect(number), object => attempt(() => object.isStream()));
  }
  return 0;
}

/** One slice of reading in idle time. */
export function readMore(record: DocumentRecord): 'more' | 'done' | 'repaired' {
  if (!record.unread || record.transaction) return 'done';
  record.unread = readObjects(record.pdf, record.unread, READ_BUDGET.idle);
  if (!noticeRepair(record)) return record.unread ? 'more' : 'done';
  raiseRevision(record);
  return 'repaired';
}

/** Begins at the first object, which costs little for those read already: of some copies nothing is read ahead. */
export function readRest(record: DocumentRecord): void {
  record.unread = readObjects(record.pdf, 1);
  noticeRepair(record);
}

/** True, once, after MuPDF has repaired the file: what was read from it before may be wrong. */
function noticeRepair(record: DocumentRecord): boolean {
  if (record.knownRepaired || !record.pdf.wasRepaired()) return false;
  record.knownRepaired = true;
  record.unread = 0;
  record.pageIdToIndex.clear();
  forgetPageContent(record);
  return true;
}
