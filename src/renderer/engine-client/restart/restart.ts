// Ends a worker that hung or failed, decides what becomes of its calls, and has the document reopened.
import { CANCELLED } from '../../../shared/errorCodes';
import { discard, fail } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import { pageOf, takesAnotherTry, type PendingCall } from '../document/PendingCall';
import { EngineRestartedError, OPEN_STUCK_TEXT, stoppedError } from '../errors';
import { ENDS_TRANSACTION, isRead, runsTypedPattern } from '../operationClasses';
import { block } from '../scouts/blockedPages';
import { NO_CALL, reopen, REPLACED } from './reopen';

/** The worker reported an error, or trapped in a call. */
export function fault(doc: ClientDocument, text: string, culprit = doc.running): void {
  if (doc.life === 'opening') discard(doc, new Error(text));
  else restart(doc, culprit, true);
}

/** The worker has been silent for too long. */
export function timeOut(doc: ClientDocument): void {
  if (doc.life === 'opening') discard(doc, new EngineRestartedError(OPEN_STUCK_TEXT));
  else restart(doc, doc.running, false);
}

function restart(doc: ClientDocument, culprit: PendingCall | undefined, failed: boolean): void {
  if (doc.life === 'closing') return discard(doc);
  const reopening = doc.life === 'reopening';
  const interrupted = [...doc.posted];
  doc.endLine(REPLACED);
  doc.life = 'reopening';

  const pageId = culprit && pageToBlame(culprit, failed);
  const newlyBlocked = culprit !== undefined && block(doc, pageId, culprit.method);
  if (doc.isOver) return; // by a listener
  if (culprit && !(newlyBlocked && takesAnotherTry(culprit))) refuse(doc, culprit, pageId, failed);
  for (const call of interrupted) holdBack(doc, call);
  // When it was a reopen's own worker, that reopen notices and goes on.
  if (reopening) return;

  // The caller is told that the end of its transaction failed, and so takes the transaction to be over.
  if (culprit && doc.transaction && ENDS_TRANSACTION.has(culprit.method)) {
    doc.log.forgetOpenTransaction();
    for (const told of doc.workerState) told.place = Math.min(told.place, doc.log.entries.length);
    doc.transaction = false;
  }
  doc.restart.reopened = reopen(doc, { method: culprit?.method ?? NO_CALL, pageId });
}

function pageToBlame(culprit: PendingCall, failed: boolean): number | undefined {
  const blamesPage = failed ? isRead(culprit) || culprit.diedLooking : !runsTypedPattern(culprit);
  return blamesPage ? pageOf(culprit) : undefined;
}

function refuse(doc: ClientDocument, culprit: PendingCall, blamedPage: number | undefined, failed: boolean): void {
  const error = stoppedError(culprit.method, blamedPage, failed);
  if (blamedPage === undefined) doc.restart.fatalReads.endedWorker(culprit, error);
  if (culprit.method === 'core.setBlockedPages') doc.verdicts.listEndedWorker();
  if (!culprit.internal) culprit.refused = error;
}

function holdBack(doc: ClientDocument, call: PendingCall): void {
  if (call.refused) return;
  if (call.cancelled) fail(doc, call, new Error(CANCELLED));
  else if (call.internal) fail(doc, call, new EngineRestartedError());
  else if (doc.isPending(call)) doc.restart.waiting.add(call);
}
