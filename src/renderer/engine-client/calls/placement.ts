// Fits a call to the worker that it is posted to: its place in the queue, and the revision that it expects.
import { HISTORY_STEPS, MEMORY_CHECKPOINT } from '../../../shared/limits';
import type { ClientDocument } from '../document/ClientDocument';
import type { PendingCall } from '../document/PendingCall';
import { isChange, runsContent, type Args } from '../operationClasses';

/**
 * The worker takes higher priorities first, and equal ones in the order of sending. So lowering a change's priority
 * keeps it behind earlier changes, and out of a file that was saved before; and one that ends the replay also waits for the pages
 * that may still hang the worker.
 */
export function place(doc: ClientDocument, call: PendingCall): void {
  call.sentPriority = call.options.priority ?? 0;
  if (!isChange(call)) return;
  call.flips ||= flips(doc, call);
  for (const other of doc.posted) {
    const goesFirst = isChange(other) || other.method === 'core.save' || (call.flips && runsContent(other));
    if (goesFirst) call.sentPriority = Math.min(call.sentPriority, other.sentPriority);
  }
}

/** Whether this change may be the one after which the document can't be replayed. */
function flips(doc: ClientDocument, { method, args }: PendingCall): boolean {
  if (!doc.replayable) return false;
  if (doc.memory > MEMORY_CHECKPOINT || method === 'core.clearHistory') return true;
  if (method === 'core.markSaved') return !doc.known.original;
  return doc.historySteps >= HISTORY_STEPS || doc.log.overflowsWith(args);
}

/**
 * A reopen raises the revision, which would make every edit stale that was begun before it.
 * While its page is as the caller saw it, such an edit gets the new revision. Otherwise the very same arguments come back.
 */
export function aliased(doc: ClientDocument, { pageId, args }: PendingCall): Args {
  const expected = args.expectedRevision;
  if (!doc.restart.cameBack || pageId === undefined || typeof expected !== 'number') return args;
  if (expected > doc.restart.cameBack.from || expected === doc.revision) return args;
  const samePage = doc.unchangedSince(pageId, Math.min(expected, doc.restart.cameBack.source));
  return samePage ? { ...args, expectedRevision: doc.revision } : args;
}
