// The whole way of a call: its making, its posting to the document's worker, and its one answer.
import { CANCELLED } from '../../../shared/errorCodes';
import type { ClientDocument } from '../document/ClientDocument';
import { pageIdOf, type PendingCall } from '../document/PendingCall';
import { CLOSED } from '../errors';
import type { Args } from '../operationClasses';
import { aliased, place } from './placement';
import type { Bytes } from '../workers/Bytes';

/** Runs before anything that is queued. */
export const FIRST = Number.MAX_SAFE_INTEGER;

/** Makes a call and puts it under the watchdog. */
export function register(
  doc: ClientDocument,
  parts: Pick<PendingCall, 'method' | 'args' | 'options' | 'internal' | 'resolve' | 'reject'>,
): PendingCall {
  const call: PendingCall = {
    ...parts,
    id: doc.client.nextId(),
    pageId: pageIdOf(parts.args),
    chance: parts.internal ? undefined : { seed: crypto.getRandomValues(new Uint32Array(1))[0]!, time: Date.now() },
    sentPriority: 0,
    resent: 0,
  };
  doc.pending.set(call.id, call);
  doc.client.watch();
  return call;
}

export function post(doc: ClientDocument, call: PendingCall): void {
  const { generation } = doc;
  doc.line.whenReady(failure => {
    if (!doc.isPending(call) || doc.generation !== generation) return;
    if (failure) return doc.life === 'opening' ? discard(doc, failure) : fail(doc, call, failure);
    try {
      send(doc, call);
    } catch (error) {
      fail(doc, call, error);
    }
  });
}

function send(doc: ClientDocument, call: PendingCall): void {
  const { id, method, chance } = call;
  place(doc, call);
  call.startedAt = call.lastPage = call.diedLooking = undefined;
  doc.posted.add(call);
  // Starting the history afresh for lack of memory would spoil a replay, so it is allowed only where none is left to spoil.
  const checkpoint = !doc.replayable || call.flips === true;
  const transfer = method === 'core.open' ? [call.args.bytes as Bytes] : [];
  doc.line.post(
    { type: 'call', id, method, args: aliased(doc, call), priority: call.sentPriority, chance, checkpoint },
    transfer,
  );
}

/** A call of the client's own: never checked by a scout, and not held back by a restart. */
export function ask<Result>(doc: ClientDocument, method: string, args: Args = {}, priority?: number): Promise<Result> {
  return new Promise((resolve, reject) => {
    if (doc.life === 'closed') return reject(new Error(CLOSED));
    post(
      doc,
      register(doc, { method, args: { ...args, docId: doc.docId }, options: { priority }, internal: true, resolve, reject }),
    );
  });
}

export function succeed(doc: ClientDocument, call: PendingCall, result: unknown): void {
  settle(doc, call, () => call.resolve(result));
}

export function fail(doc: ClientDocument, call: PendingCall, error: unknown): void {
  settle(doc, call, () => call.reject(error));
}

function settle(doc: ClientDocument, call: PendingCall, answer: () => void): void {
  if (!doc.pending.delete(call.id)) return;
  doc.posted.delete(call);
  doc.restart.waiting.delete(call);
  if (doc.running === call) doc.running = undefined;
  call.unlisten?.();
  answer();
  if (doc.life === 'closing' && !doc.posted.size) discard(doc);
  doc.client.rest();
}

/** Ends every worker of the document, and fails whatever waits for one. */
export function endWork(doc: ClientDocument, why: string, error: Error): void {
  doc.endLine(why);
  doc.scouting.endAll();
  doc.handOver.endAll(why);
  for (const call of [...doc.pending.values()]) fail(doc, call, error);
}

/** The end of a document. The engine is never asked to close it: ending the worker frees everything. */
export function discard(doc: ClientDocument, error = new Error(CANCELLED)): void {
  if (doc.life === 'closed') return;
  doc.life = 'closed';
  doc.client.docs.delete(doc.docId);
  endWork(doc, CLOSED, error);
  doc.known.dropAll();
  doc.log.giveUp();
  doc.onClosed?.();
  doc.client.rest();
}
