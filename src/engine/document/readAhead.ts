// Reads the rest of a large file in idle time, and at the latest before its first change, which a later repair would discard.
import { readObjects } from '../../mupdf/objects/readObjects';
import { lacksObjects } from '../../mupdf/objects/references';
import { raiseRevision } from './journal';
import { forgetPageContent, type DocumentRecord } from './record';

/** In milliseconds. */
export const readBudget = { atOpen: 40, idle: 25 };

/** One slice of reading in idle time. */
export function readMore(record: DocumentRecord): 'more' | 'done' | 'repaired' {
  if (!record.unread || record.transaction) return 'done';
  record.unread = readObjects(record.pdf, record.unread, readBudget.idle);
  const wasRepaired = noticeRepair(record);
  if (record.unread) return 'more';
  const lacksMore = !record.incomplete && isIncomplete(record);
  if (!wasRepaired && !lacksMore) return 'done';
  raiseRevision(record);
  return 'repaired';
}

/** Begins at the first object, which costs little for those read already: of some copies nothing is read ahead. */
export function readRest(record: DocumentRecord): void {
  record.unread = readObjects(record.pdf);
  noticeRepair(record);
  isIncomplete(record); // only the unchanged file can tell
}

/** Reads the rest of the file, the first time that it is asked. */
export function isIncomplete(record: DocumentRecord): boolean {
  if (record.incomplete === undefined) {
    readObjects(record.pdf);
    record.incomplete = lacksObjects(record.pdf);
  }
  return record.incomplete;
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
