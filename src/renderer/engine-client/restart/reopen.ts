// Brings a document back after its worker has ended: as a twin if it can, else from the newest bytes, else not at all.
import type { DocumentInfo } from '../../../shared/documents';
import type { OpenArgs } from '../../../shared/operations/core';
import { endWork, fail, ask } from '../calls/calls';
import { aliased } from '../calls/placement';
import type { ClientDocument } from '../document/ClientDocument';
import { inOrder, type PendingCall } from '../document/PendingCall';
import { newest, remains } from '../document/sources';
import { EngineRestartedError, LOST_TEXT, withoutReassurance } from '../errors';
import { promote, twin } from '../hand-over/twin';
import { CHANGES_SENT_AGAIN, isRead, SENT_AGAIN } from '../operationClasses';
import { changeName } from '../reopenedText';
import { tellBlocked } from '../scouts/blockedPages';
import { dispatch } from '../scouts/dispatch';
import { movable, type ReopenSource } from '../workers/ReopenSource';
import { ownCopy } from '../workers/Bytes';

export const REPLACED = 'PDF engine was restarted.';
/** Stands for the method when the worker ended between calls. */
export const NO_CALL = 'start';

/** The call that the worker ended in, and the page that was blamed. */
interface Cause {
  method: string;
  pageId?: number;
}

/** The document as it was when its worker ended. */
interface Before {
  revision: number;
  pageIds: number[];
  historySteps: number;
}

interface Outcome {
  identical: boolean;
  undoLost: boolean;
  samePages: boolean;
  /** The labels of the answered changes that the document now lacks. */
  missing: string[];
}

export async function reopen(doc: ClientDocument, cause: Cause): Promise<void> {
  const attempts = [doc.replayable ? asTwin : fromBytes, fromBytes];
  const before = { revision: doc.revision, pageIds: doc.pageIds, historySteps: doc.historySteps };
  let outcome: Outcome | undefined;
  for (const attempt of attempts) {
    if (!outcome && doc.life !== 'closed') outcome = await attempt(doc, before, cause).catch(() => undefined);
  }
  if (doc.life === 'closed') return;
  if (outcome) resume(doc, outcome, cause);
  else lose(doc);
}

async function asTwin(doc: ClientDocument): Promise<Outcome | undefined> {
  const channel = await twin(doc);
  if (typeof channel === 'string') return undefined;
  if (doc.life === 'closed') return void channel.end();
  promote(doc, channel);
  return { identical: true, undoLost: false, samePages: true, missing: [] };
}

async function fromBytes(doc: ClientDocument, before: Before, cause: Cause): Promise<Outcome | undefined> {
  const { revision, pageIds, historySteps } = before;
  const source = await newest(doc);
  if (!source || doc.life === 'closed') return undefined;
  doc.endLine(REPLACED);
  doc.adopt(doc.client.startLine());
  const { generation } = doc;
  const missing = doc.log.missingFrom(source.revision);

  // Between calls a worker reads ahead, and the next would die at the same place. A helper reads only what it is asked for.
  const args = { ...openArgs(doc, source, missing.length > 0), helper: cause.method === NO_CALL };
  const info = await ask<DocumentInfo>(doc, 'core.open', args);
  doc.take(info);
  for (const { method, args } of doc.workerState) {
    if (doc.generation === generation) await ask(doc, method, args).catch(() => {});
  }
  if (doc.generation !== generation) return undefined;

  doc.restart.cameBack = { from: revision, source: source.revision };
  doc.log.startAfresh(source.revision);
  doc.historySteps = 0;
  doc.restart.ghost ||= doc.transaction;
  doc.transaction = false;
  doc.verdicts.keepOnly(doc.pageIds);
  return { identical: false, undoLost: historySteps > 0, samePages: doc.pageIds.join() === pageIds.join(), missing };
}

function openArgs(doc: ClientDocument, source: ReopenSource, lacksChanges: boolean) {
  const { mime, password, state, pages } = source;
  return {
    ...doc.open,
    bytes: movable(source),
    mime,
    password,
    unsaved: doc.dirty || lacksChanges || doc.open.unsaved === true,
    recoveryPoint: state !== undefined,
    restore: {
      ...state,
      revision: doc.revision + 1,
      blocked: [...doc.verdicts.blocked],
      pageIds: pages,
      nextPageId: doc.nextPageId,
    },
  } satisfies OpenArgs;
}

function resume(doc: ClientDocument, outcome: Outcome, cause: Cause): void {
  doc.life = 'open';
  const { identical, undoLost } = outcome;
  const notApplied = [...outcome.missing];
  const waiting = inOrder(doc.restart.waiting);
  doc.restart.waiting.clear();
  // A scout may have blocked a page since the new worker was told.
  if (doc.verdicts.blocked.size) tellBlocked(doc);

  // They go out before the event does, or a listener's change could overtake them.
  for (const call of waiting) {
    if (doc.restart.ghost && call.method === 'core.abortTransaction') call.method = endGhost(doc, call.method);
    if (identical || stillMakesSense(doc, call, outcome)) dispatch(doc, call);
    else {
      call.refused = new EngineRestartedError();
      if (!isRead(call)) notApplied.push(changeName(call.method));
    }
  }
  doc.client.emit({ type: 'restarted', ...doc.now(), identical, undoLost, notApplied, ...cause });
  for (const call of [...doc.pending.values()]) {
    if (call.refused) fail(doc, call, notApplied.length ? withoutReassurance(call.refused) : call.refused);
  }
}

function stillMakesSense(doc: ClientDocument, call: PendingCall, { samePages }: Outcome): boolean {
  if (SENT_AGAIN.has(call.method)) return true;
  if (!samePages || doc.restart.ghost || !CHANGES_SENT_AGAIN.has(call.method)) return false;
  return call.method !== 'text.commit' || aliased(doc, call) !== call.args;
}

/** The caller has let go of its lost transaction. Answers the operation to send: there is nothing left to abort. */
export function endGhost(doc: ClientDocument, method: string): string {
  doc.restart.ghost = false;
  return method === 'core.abortTransaction' ? 'core.history' : method;
}

function lose(doc: ClientDocument): void {
  const unanswered = inOrder(doc.restart.waiting).filter(call => !isRead(call));
  const missingFrom = (revision = 0) => [...doc.log.missingFrom(revision), ...unanswered.map(call => changeName(call.method))];
  const kept = remains(doc);
  const notSaved = missingFrom(doc.known.savedRevision);
  doc.life = 'lost';
  endWork(doc, LOST_TEXT, new EngineRestartedError(LOST_TEXT));
  doc.client.emit({
    type: 'lost',
    docId: doc.docId,
    bytes: kept && ownCopy(kept.bytes),
    revision: kept?.revision ?? doc.revision,
    dirty: doc.dirty || notSaved.length > 0,
    notApplied: kept ? missingFrom(kept.revision) : notSaved,
    notSaved,
  });
}
