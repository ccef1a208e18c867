// The open documents of a worker. It finds a document's record by its id; the modules beside it do the work on that record.
import type { PDFDocument } from 'mupdf';
import { heapBytes, usedBytes } from '../../mupdf/library';
import type { ChangedPages, EncryptionDecision, OpResult, PageInfo, RecoveryState } from '../../shared/documents';
import { MEMORY_CHECKPOINT } from '../../shared/limits';
import { assertRunnable, blockedIdAt, blockedLike, setBlocked, watchPages, type CompletePage } from './blockedPages';
import { abortTransaction, beginTransaction, changeAsStep, changeInTransaction, endTransaction, type Change } from './changes';
import { checkpoint, checkpointIfDue } from './checkpoint';
import type { EngineContext } from './context';
import { changeResult, isDirty, markRevisionSaved, provisionalResult, travelled } from './journal';
import { hideLayersForPaper } from './layerVisibility';
import { listPages, pageIdAt, pageIndex, pageInfo } from './pageIdentity';
import { adoptDecision, readProtection, type PasswordRole } from './protection';
import { readMore } from './readAhead';
import type { Altered, Reading } from './readings';
import { createRecord, forgetPageContent, type DocumentRecord } from './record';
import { recoveryState, restore } from './recovery';

/** Hears which pages the running call loads, and which it leaves out because they are blocked. */
export interface PageWatcher {
  page(docId: string, pageId: number): void;
  skipped(docId: string, pageId: number): void;
}

export const ID_IN_USE = 'Document ID already exists.';

export class DocumentStore implements EngineContext {
  readonly documents = new Map<string, DocumentRecord>();
  /** The runtime sets these two for the length of a call. */
  watcher?: PageWatcher;
  memoryCheckpoint = false;
  /** Whether the running call has begun to change a document. */
  isChanging = false;
  private nextDocId = 1;

  /** `complete` adds what is seen on a page that has just been loaded, but never saved. */
  constructor(private readonly complete: CompletePage = () => {}) {}

  get(docId: string): DocumentRecord {
    const record = this.documents.get(docId);
    if (!record) throw new Error('Document is closed or unavailable.');
    return record;
  }

  add(pdf: PDFDocument, preferredId?: string, unsaved = false, password?: string, role?: PasswordRole): string {
    const docId = preferredId ?? `doc-${this.nextDocId++}`;
    if (this.documents.has(docId)) throw new Error(ID_IN_USE);
    pdf.disableJS();
    hideLayersForPaper(pdf);
    this.documents.set(docId, createRecord(pdf, readProtection(pdf, password, role), unsaved));
    this.watch(docId);
    return docId;
  }

  remove(docId: string): void {
    const record = this.get(docId);
    this.documents.delete(docId);
    forgetPageContent(record);
    record.pdf.destroy();
  }

  readMore(docId: string): 'more' | 'done' | 'repaired' {
    return this.documents.has(docId) ? readMore(this.get(docId)) : 'done';
  }

  memory(): number {
    return heapBytes() > MEMORY_CHECKPOINT ? usedBytes() : heapBytes();
  }

  pageIndex(docId: string, pageId: number): number {
    return pageIndex(this.get(docId), pageId);
  }

  pageInfo(docId: string, index: number): PageInfo {
    return pageInfo(this.get(docId), index);
  }

  pages(docId: string): PageInfo[] {
    return listPages(this.get(docId));
  }

  skipBlocked(docId: string, index: number): boolean {
    const pageId = blockedIdAt(this.get(docId), index);
    if (pageId !== undefined) this.watcher?.skipped(docId, pageId);
    return pageId !== undefined;
  }

  assertRunnable(docId: string, index: number): void {
    assertRunnable(this.get(docId), index);
  }

  setBlocked(docId: string, pageIds: number[]): void {
    setBlocked(this.get(docId), pageIds);
  }

  blockedLike(docId: string): number[] {
    return blockedLike(this.get(docId));
  }

  reading<Value>(docId: string, index: number, reading: Reading<Value>): Value {
    const record = this.get(docId);
    assertRunnable(record, index);
    return record.readings.obtain(record.pdf, this.idOfPage(record, index), index, reading);
  }

  knownReading<Value>(docId: string, index: number, reading: Reading<Value>): Value | undefined {
    const record = this.get(docId);
    return record.readings.known(this.idOfPage(record, index), index, reading);
  }

  keepReading<Value>(docId: string, pdf: PDFDocument, index: number, reading: Reading<Value>, value: Value): void {
    const record = this.get(docId);
    if (record.pdf === pdf) record.readings.keep(this.idOfPage(record, index), index, reading, value);
  }

  mutate(docId: string, label: string, changedPages: ChangedPages, change: Change): OpResult {
    return this.alter(docId, label, { pages: changedPages, part: 'content' }, change);
  }

  mutateOverlays(docId: string, label: string, changedPages: ChangedPages, change: Change): OpResult {
    return this.alter(docId, label, { pages: changedPages, part: 'overlays' }, change);
  }

  result(docId: string, changedPages: ChangedPages): OpResult {
    return changeResult(this.get(docId), changedPages);
  }

  travelled(docId: string, from?: number): OpResult {
    return travelled(this.get(docId), from);
  }

  beginTransaction(docId: string, label: string): void {
    beginTransaction(this.get(docId), label);
  }

  endTransaction(docId: string): OpResult {
    return this.finishStep(docId, endTransaction(this.get(docId)));
  }

  abortTransaction(docId: string): OpResult {
    abortTransaction(this.get(docId));
    return this.result(docId, 'all');
  }

  clearHistory(docId: string): OpResult {
    if (this.get(docId).transaction) throw new Error('Finish the current edit before clearing history.');
    this.checkpoint(docId);
    return this.result(docId, 'all');
  }

  dirty(docId: string): boolean {
    return isDirty(this.get(docId));
  }

  markSaved(docId: string, revision?: number, encryption?: EncryptionDecision): OpResult {
    const record = this.get(docId);
    markRevisionSaved(record, revision ?? record.revision);
    if (encryption) adoptDecision(record, encryption);
    return changeResult(record, []);
  }

  recoveryState(docId: string): RecoveryState {
    return recoveryState(this.get(docId));
  }

  restore(docId: string, state: Partial<RecoveryState>, fromRecoveryPoint: boolean): void {
    restore(this.get(docId), state, fromRecoveryPoint);
  }

  private alter(docId: string, label: string, altered: Altered, change: Change): OpResult {
    const record = this.get(docId);
    this.isChanging = true;
    if (record.transaction) {
      changeInTransaction(record, altered, change);
      return provisionalResult(record, altered.pages);
    }
    changeAsStep(record, label, altered, change);
    return this.finishStep(docId, altered.pages);
  }

  private idOfPage(record: DocumentRecord, index: number): number {
    return pageIdAt(record, index) ?? pageInfo(record, index).id;
  }

  private finishStep(docId: string, changedPages: ChangedPages): OpResult {
    const memoryIsShort = this.memoryCheckpoint && this.memory() > MEMORY_CHECKPOINT;
    checkpointIfDue(this.get(docId), memoryIsShort, () => this.checkpoint(docId));
    return this.result(docId, changedPages);
  }

  private checkpoint(docId: string): void {
    checkpoint(this.get(docId));
    this.watch(docId);
  }

  private watch(docId: string): void {
    watchPages(this.get(docId), pageId => this.watcher?.page(docId, pageId), this.complete);
  }
}
