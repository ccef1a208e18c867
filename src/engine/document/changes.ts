// Makes changes as steps of the undo journal, alone or joined in a transaction.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { JournalOperation } from '../../mupdf/JournalOperation';
import { trapped } from '../../mupdf/library';
import { outline } from '../../mupdf/navigation';
import { prepareForNewObjects } from '../../mupdf/references';
import type { ChangedPages } from '../../shared/documents';
import { adoptKids } from '../base/adoptKids';
import { guardResources } from '../resources/guardResources';
import { prewarmFonts } from '../resources/standardFonts';
import { makeInfoIndirect } from './information';
import { journalOf, raiseRevision, recordMutation } from './journal';
import { readLayersAnew } from './layerVisibility';
import { indexesOfPages } from './pageIdentity';
import { readRest } from './readAhead';
import { forgetPageContent, forgetPageModels, type DocumentRecord, type Transaction } from './record';

export type Change = (pdf: PDFDocument) => void;

/** One step. When the change fails or the resource guard refuses it, the document is as before. */
export function changeAsStep(record: DocumentRecord, label: string, changedPages: ChangedPages, change: Change): void {
  startJournal(record);
  const { position } = journalOf(record);
  const operation = new JournalOperation(record.pdf, label);
  try {
    change(record.pdf);
    guard(record, changedPages);
  } catch (error) {
    if (!trapped(error)) takeBack(record, operation);
    throw error;
  }
  operation.end();
  forgetPageModels(record);
  recordMutation(record, position);
}

export function beginTransaction(record: DocumentRecord, label: string): void {
  if (record.transaction) throw new Error('A document transaction is already open.');
  startJournal(record);
  const beforeJournal = journalOf(record);
  const operation = new JournalOperation(record.pdf, label);
  record.transaction = { label, operation, changedPages: new Set(), hasChanges: false, beforeJournal };
}

/** What a failing change has done so far stays, until the caller ends or aborts the transaction. */
export function changeInTransaction(record: DocumentRecord, changedPages: ChangedPages, change: Change): void {
  const transaction = openTransaction(record);
  transaction.hasChanges = true;
  if (changedPages === 'all' || transaction.changedPages === 'all') transaction.changedPages = 'all';
  else for (const pageId of changedPages) transaction.changedPages.add(pageId);
  try {
    change(record.pdf);
  } finally {
    forgetPageModels(record);
  }
}

/** Answers the pages that the transaction has changed. When the resource guard refuses it, it is aborted. */
export function endTransaction(record: DocumentRecord): ChangedPages {
  const transaction = openTransaction(record);
  const changedPages = transaction.changedPages === 'all' ? 'all' : [...transaction.changedPages];
  try {
    guard(record, changedPages);
  } catch (error) {
    if (!trapped(error)) abortTransaction(record);
    throw error;
  }
  transaction.operation.end();
  record.transaction = undefined;
  forgetPageModels(record);
  recordMutation(record, transaction.beforeJournal.position);
  return changedPages;
}

export function abortTransaction(record: DocumentRecord): void {
  takeBackTransaction(record);
  raiseRevision(record);
}

/** For a transaction that nobody but its own caller has seen anything of: the revision stays. */
export function takeBackTransaction(record: DocumentRecord): void {
  const { operation } = openTransaction(record);
  record.transaction = undefined;
  takeBack(record, operation);
}

function takeBack(record: DocumentRecord, operation: JournalOperation): void {
  forgetPageContent(record);
  operation.takeBack();
  readLayersAnew(record.pdf);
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
  prewarmFonts(pdf);
}

function guard(record: DocumentRecord, changedPages: ChangedPages): void {
  const { pdf, baseObjects = Infinity } = record;
  if (pdf.countObjects() <= baseObjects) return;
  guardResources(pdf, baseObjects, changedPages === 'all' ? 'all' : indexesOfPages(record, changedPages));
}
