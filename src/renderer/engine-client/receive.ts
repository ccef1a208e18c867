// What the client does with each message of a document's worker.
import type { OpResult } from '../../shared/documents';
import type { ReplyMessage } from '../../shared/engineProtocol';
import { fail, FIRST, post, register, ask, succeed } from './calls/calls';
import type { ClientDocument } from './document/ClientDocument';
import { learn, learnFailure, learnRepair, learnStateAfterFailure } from './document/learn';
import { dropResult, type PendingCall } from './document/PendingCall';
import { ENGINE_FAILED, errorOfReply, wasCancelled } from './errors';
import { isChange, LOOKS_AROUND, SAVES } from './operationClasses';
import { fault } from './restart/restart';
import { announceSkipped, grown } from './scouts/blockedPages';
import { finished } from './scouts/evidence';
import { keepScout } from './scouts/scouts';
import type { WorkerMessage } from './workers/WorkerLine';

export function receive(doc: ClientDocument, message: WorkerMessage): void {
  doc.silent = 0;
  if (message.type === 'refresh') {
    if (message.docId === doc.docId) void refresh(doc);
    return;
  }
  const pending = doc.pending.get(message.id);
  const call = pending && doc.posted.has(pending) ? pending : undefined;
  if (message.type === undefined) return receiveReply(doc, call, message);
  if (!call) return;
  if (message.type === 'page') call.lastPage = message.pageId;
  else if (message.type === 'progress') call.options.onProgress?.(message.data);
  else if (message.type === 'started') {
    doc.running = call;
    call.startedAt = performance.now();
    call.blocked = [...doc.verdicts.blocked];
  }
}

/** A worker that has taken its document back may still answer calls that were made elsewhere meanwhile. */
function receiveReply(doc: ClientDocument, call: PendingCall | undefined, reply: ReplyMessage): void {
  if (!reply.ok) {
    if (call) call.diedLooking = reply.untouched && LOOKS_AROUND.has(call.method);
    if (reply.fatal) fault(doc, reply.error || ENGINE_FAILED, call);
    else if (call) receiveFailure(doc, call, errorOfReply(reply.error, call.method), reply.revision);
    return;
  }
  if (!call) return dropResult(reply.result);
  doc.memory = reply.memory;
  doc.restart.fatalReads.succeeded(call);
  finished(doc, call);
  learn(doc, call, reply.result);
  announceSkipped(doc, call, reply.skipped);
  succeed(doc, call, reply.result);
  grown(doc);
  if (call.method === 'core.clearHistory') forgetEarlierBytes(doc);
  else if (isChange(call) || SAVES.has(call.method)) void keepScout(doc);
}

/** The history is cleared after a redaction, which no reopen may take back. */
function forgetEarlierBytes(doc: ClientDocument): void {
  doc.known.dropAll();
  // To write a large document once more would hold it up for long, and its file can be read again.
  const isInFile = doc.source && !doc.dirty && doc.bytes > doc.client.keepBytesUpTo;
  if (!isInFile) ask(doc, 'core.snapshot').catch(() => {}); // its answer becomes the kept copy
}

function receiveFailure(doc: ClientDocument, call: PendingCall, error: Error, revision?: number): void {
  if (isChange(call) && call.startedAt !== undefined && doc.life !== 'closing') {
    learnFailure(doc, call, wasCancelled(error), revision);
    askForState(doc);
  }
  fail(doc, call, error);
}

/** Not through a promise: the answer has to take its place in the log before the worker's next message does. */
function askForState(doc: ClientDocument): void {
  const call = register(doc, {
    method: 'core.history',
    args: { docId: doc.docId },
    options: { priority: FIRST },
    internal: true,
    resolve: result => learnStateAfterFailure(doc, result as OpResult),
    reject: () => {},
  });
  post(doc, call);
}

async function refresh(doc: ClientDocument): Promise<void> {
  learnRepair(doc);
  const state = await ask<OpResult>(doc, 'core.history').catch(() => undefined);
  if (state && doc.life !== 'closed') doc.client.emit({ type: 'refreshed', ...doc.now() });
}
