// Makes changes as steps of the undo journal, alone or joined in a transaction.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { proveAllCodes } from '../letters/provenCodes';
import { JournalOperation } from '../../mupdf/objects/JournalOperation';
import { trapped } from '../../mupdf/library';
import { outline } from '../../mupdf/objects/navigation';
import { prepareForNewObjects } from '../../mupdf/objects/references';
import type { ChangedPages } from '../../shared/documents';
import { adoptKids } from '../base/adoptKids';
import { guardResources } from '../resources/guardResources';
import { prewarmFonts } from '../resources/standardFonts';
import { makeInfoIndirect } from './information';
import { journalOf, raiseRevision, recordMutation } from './journal';
import { indexesOfPages, listPages } from './pageIdentity';
import { readRest } from './readAhead';
import type { Altered } from './readings';
import { forgetAltered, type DocumentRecord, type Transaction } from './record';

export type Change = (pdf: PDFDocument) => void;

/** One step. When the change fails or the resource guard refuses it, the document is as before. */
export function changeAsStep(record: DocumentRecord, label: string, altered: Altered, change: Change): void {
  startJournal(record);
  const { position } = journalOf(record);
  const operation = new JournalOperation(record.pdf, label);
  try {
    change(record.pdf);
    guard(record, altered.pages);
  } catch (error) {
    if (!trapped(error)) takeBack(record, operation, [altered]);
    throw error;
  }
  operation.end();
  forgetAltered(record, [altered]);
  recordMutation(record, position, [altered]);
}

export function beginTransaction(record: DocumentRecord, label: string): void {
  if (record.transaction) throw new Error('A document transaction is already open.');
  startJournal(record);
  const beforeJournal = journalOf(record);
  const operation = new JournalOperation(record.pdf, label);
  record.transaction = { label, operation, altered: [], beforeJournal };
}

/** What a failing change has done so far stays, until the caller ends or aborts the transaction. */
export function changeInTransaction(record: DocumentRecord, altered: Altered, change: Change): void {
  openTransaction(record).altered.push(altered);
  try {
    change(record.pdf);
  } finally {
    forgetAltered(record, [altered]);
  }
}

/** Answers the pages that the transaction has changed. When the resource guard refuses it, it is aborted. */
export function endTransaction(record: DocumentRecord): ChangedPages {
  const transaction = openTransaction(record);
  const { altered } = transaction;
  const isUnnamed = altered.some(({ pages }) => pages === 'all');
  const changedPages = isUnnamed ? 'all' : [...new Set(altered.flatMap(({ pages }) => pages as number[]))];
  try {
    guard(record, changedPages);
  } catch (error) {
    if (!trapped(error)) abortTransaction(record);
    throw error;
  }
  transaction.operation.end();
  record.transaction = undefined;
  forgetAltered(record, altered);
  recordMutation(record, transaction.beforeJournal.position, altered);
  return changedPages;
}

export function abortTransaction(record: DocumentRecord): void {
  takeBackTransaction(record);
  raiseRevision(record);
}

/** For a transaction that nobody but its own caller has seen anything of: the revision stays. */
export function takeBackTransaction(record: DocumentRecord): void {
  const { operation, altered } = openTransaction(record);
  record.transaction = undefined;
  takeBack(record, operation, altered);
}

function takeBack(record: DocumentRecord, operation: JournalOperation, altered: Altered[]): void {
  operation.takeBack();
  forgetAltered(record, altered);
  record.contentMarks.clear();
  listPages(record); // forgets what was read of pages that the change had brought
}

function openTransaction(record: DocumentRecord): Transaction {
  if (!record.transaction) throw new Error('No document transaction is open.');
  return record.transaction;
}

/** Waits for the first change because it costs more than opening a file and drawing a page, and most files are only read. */
function startJournal(record: DocumentRecord): void {
  if (record.baseObjects !== undefined) return;
  readRest(record);
  prepareForChanges(record.pdf);
  record.baseObjects = record.pdf.countObjects();
  record.pdf.enableJournal();
}

/** What a document undergoes before its first change. It takes object numbers, which makes every later save a little longer. */
export function prepareForChanges(pdf: PDFDocument): void {
  prepareForNewObjects(pdf);
  // MuPDF mends broken bookmarks while it reads them; later that would be an undo step that nobody made.
  attempt(() => outline(pdf));
  makeInfoIndirect(pdf);
  attempt(() => adoptKids(pdf));
  proveAllCodes(pdf);
  prewarmFonts(pdf);
}

function guard(record: DocumentRecord, changedPages: ChangedPages): void {
  const { pdf, baseObjects = Infinity } = record;
  if (pdf.countObjects() <= baseObjects) return;
  guardResources(pdf, baseObjects, changedPages === 'all' ? 'all' : indexesOfPages(record, changedPages));
}
