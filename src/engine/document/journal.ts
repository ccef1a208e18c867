// Where a document stands in its undo history: journal, revision, and whether that state is the saved one.
import type { ChangedPages, Journal, OpResult } from '../../shared/documents';
import { lookForOldContentAgain } from '../content/changing/oldContent';
import { listPages } from './pageIdentity';
import type { Altered } from './readings';
import { forgetAltered, forgetPageContent, NEVER_SAVED, newStateId, type DocumentRecord } from './record';

export function journalOf(record: DocumentRecord): Journal {
  return record.transaction?.beforeJournal ?? record.pdf.getJournal();
}

export function isDirty(record: DocumentRecord, journal = journalOf(record)): boolean {
  return Boolean(record.transaction?.altered.length) || record.stateIds[journal.position] !== record.savedStateId;
}

export function raiseRevision(record: DocumentRecord): void {
  record.revision++;
  record.stateIdByRevision.set(record.revision, record.stateIds[journalOf(record).position]!);
}

/** After an operation of the journal has ended. One that altered nothing has made no step, and spends no revision. */
export function recordMutation(record: DocumentRecord, beforePosition: number, altered: Altered[]): void {
  if (journalOf(record).position === beforePosition) return;
  record.stateIds = [...record.stateIds.slice(0, beforePosition + 1), newStateId()];
  record.alteredBySteps = [...record.alteredBySteps.slice(0, beforePosition), altered];
  raiseRevision(record);
}

/** Marks the state that the document had at `revision` as the one in the user's file. */
export function markRevisionSaved(record: DocumentRecord, revision: number): void {
  const stateId = record.stateIdByRevision.get(revision);
  if (stateId === undefined) throw new Error('The document changed before the save completed. Save again.');
  if (stateId !== record.savedStateId) record.modified = new Date();
  record.savedStateId = stateId;
}

/** For what only saving will bring about, with no change to undo. */
export function markUnsaved(record: DocumentRecord): void {
  record.savedStateId = NEVER_SAVED;
}

/** What a change inside a transaction answers. */
export function provisionalResult(record: DocumentRecord, changedPages: ChangedPages): OpResult {
  const journal = journalOf(record);
  const pages = listPages(record);
  const { revision, pdf } = record;
  return {
    journal,
    changedPages,
    pageCount: pages.length,
    dirty: isDirty(record, journal),
    revision,
    pages,
    objects: pdf.countObjects(),
  };
}

export function changeResult(record: DocumentRecord, changedPages: ChangedPages): OpResult {
  const result: OpResult = {
    ...provisionalResult(record, changedPages),
    historyDropped: record.droppedHistory,
    encrypted: record.encryptedOriginal,
    encryptionMethod: record.originalEncryptionMethod,
    permissionsBits: record.originalPermissions,
  };
  record.droppedHistory = false;
  return result;
}

/** After anything but a recorded change has made the pages look different: a move along the journal, where that began. */
export function travelled(record: DocumentRecord, from?: number): OpResult {
  raiseRevision(record);
  lookForOldContentAgain(record.pdf);
  if (from === undefined) forgetPageContent(record);
  else {
    const ends = [from, journalOf(record).position];
    forgetAltered(record, record.alteredBySteps.slice(Math.min(...ends), Math.max(...ends)).flat());
    record.contentMarks.clear();
  }
  return changeResult(record, 'all');
}
