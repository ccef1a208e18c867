// What the client notes from the answers of a document's worker: the document's state, its changes, and its bytes.
import { opResultOf, type ChangedPages, type EncryptionDecision, type OpResult } from '../../../shared/documents';
import type { SnapshotArgs } from '../../../shared/engineOperations';
import type { SaveArgs, SnapshotResult } from '../../../shared/operations/core';
import { ENDS_TRANSACTION, isChange, SAVES, WORKER_STATE } from '../operationClasses';
import { changeName } from '../reopenedText';
import type { ClientDocument } from './ClientDocument';
import type { PendingCall } from './PendingCall';
import { summary } from './ReplayLog';
import { copyIfPossible } from './sources';

export function learn(doc: ClientDocument, call: PendingCall, result: unknown): void {
  const { method, args, chance, blocked } = call;
  if (WORKER_STATE.has(method)) return learnWorkerState(doc, call, result);
  if (SAVES.has(method)) return learnWritten(doc, call, result);
  if (method === 'core.beginTransaction') {
    doc.transaction = true;
    return doc.log.record({ method, args, chance, label: '' });
  }
  if (ENDS_TRANSACTION.has(method)) endTransaction(doc, method === 'core.endTransaction');

  const op = opResultOf(result);
  if (!op) return;
  const label = labelOf(doc, method, op);
  learnState(doc, op);
  if (op.historyDropped || method === 'core.clearHistory') doc.log.giveUp();
  if (!isChange(call) || method === 'core.clearHistory') return;
  if (method === 'core.markSaved') learnSaved(doc, call, op);
  doc.log.record({ method, args, chance, blocked, label, after: doc.transaction ? undefined : summary(op) });
}

/**
 * A change began in the worker and then failed or was cancelled. One that the cancel reached too late stays applied, though its
 * caller is told "CANCELLED": the revision shows it, other than in a transaction.
 */
export function learnFailure(doc: ClientDocument, call: PendingCall, cancelled: boolean, revision = doc.revision): void {
  const { method, args, chance, blocked } = call;
  if (ENDS_TRANSACTION.has(method)) endTransaction(doc, false);
  if (cancelled && doc.transaction) {
    doc.log.doubtfulTransaction = true;
    return;
  }
  const applied = cancelled && revision > doc.revision;
  if (applied) doc.revision = doc.allChangedAt = revision;
  doc.log.record({ method, args, chance, blocked, label: '', failed: !cancelled, cancelled: cancelled && !applied });
}

/** Where the document stood after a failed change. A twin has to pass through the same state. */
export function learnStateAfterFailure(doc: ClientDocument, op: OpResult): void {
  // A change that is left out makes no objects. If that matters, the next change's count shows it.
  const after = { ...summary(op), objects: undefined };
  doc.log.record({ method: 'core.history', args: { docId: doc.docId }, label: '', after });
}

/** The worker has repaired the file in idle time, which takes a revision. */
export function learnRepair(doc: ClientDocument): void {
  doc.revision++;
  // A twin is repaired before its first step, and at no other time.
  if (doc.log.entries.length) doc.log.giveUp();
  else doc.log.startRevision++;
}

/** A save or a snapshot. */
export function learnWritten(
  doc: ClientDocument,
  { method, args, internal, chance, options }: PendingCall,
  result: unknown,
): void {
  const { unsent } = args as Partial<SnapshotArgs>;
  if (unsent?.length) {
    // Bytes that hold more than the document are no copy of it, and what was taken back has used object numbers.
    return doc.log.record({ method: 'core.rehearse', args: { docId: doc.docId, calls: unsent }, chance, label: '' });
  }
  const { bytes, revision, state } = result as SnapshotResult;
  const { encryption } = args as Partial<SaveArgs>;
  if (revision !== doc.revision) return;
  const pages = doc.pageIds;
  if (method === 'core.save') return learnFile(doc, encryption, revision, pages);
  doc.known.pagesAt.set(revision, pages);
  if (!doc.transaction && !encryption) {
    // Inside a transaction the bytes would hold half a change. A caller is free to give its own bytes away.
    const kept = internal || options.onlyReadsBytes ? bytes : copyIfPossible(bytes);
    if (kept) doc.known.copy = { bytes: kept, revision, pages, state };
  }
}

/** What a save wrote, even if the document has changed since. Without the page ids, a reopen would mix up the pages. */
export function learnFile(doc: ClientDocument, encryption: SaveArgs['encryption'], revision: number, pages: number[]): void {
  doc.known.pagesAt.set(revision, pages);
  doc.known.saves.set(revision, passwordWritten(encryption));
}

function learnWorkerState(doc: ClientDocument, { method, args, internal }: PendingCall, result: unknown): void {
  if (internal || (method === 'security.checkOwnerPassword' && result !== true)) return;
  doc.workerState.push({ method, args, place: doc.log.entries.length });
}

function learnSaved(doc: ClientDocument, call: PendingCall, op: OpResult): void {
  const { revision, encryption } = call.args as { revision?: number; encryption?: EncryptionDecision };
  doc.known.saved(revision ?? op.revision, passwordWritten(encryption));
}

function passwordWritten(encryption: EncryptionDecision | undefined): string | undefined {
  if (encryption?.mode === 'set') return encryption.userPassword ?? '';
  return encryption?.mode === 'remove' ? '' : undefined;
}

function endTransaction(doc: ClientDocument, kept: boolean): void {
  if (kept && doc.log.doubtfulTransaction) doc.log.giveUp();
  doc.log.doubtfulTransaction = false;
  doc.transaction = false;
}

function labelOf(doc: ClientDocument, method: string, { journal: { steps, position } }: OpResult): string {
  if (doc.transaction) return '';
  const grew = steps.length > doc.historySteps && position === steps.length;
  return grew ? steps.at(-1)! : changeName(method);
}

function learnState(doc: ClientDocument, op: OpResult): void {
  if (doc.transaction) return markChanged(doc, op.changedPages, doc.revision + 1);
  if (op.revision !== doc.revision) markChanged(doc, op.changedPages, op.revision);
  doc.take(op);
  doc.historySteps = op.journal.steps.length;
}

function markChanged(doc: ClientDocument, pages: ChangedPages, revision: number): void {
  if (pages === 'all') doc.allChangedAt = revision;
  else for (const pageId of pages) doc.changedAt.set(pageId, revision);
}
