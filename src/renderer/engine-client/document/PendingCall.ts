// A call on its way through a document's worker, from its making to its one answer.
import type { Chance } from '../../../shared/engineProtocol';
import { SENT_AGAIN, type Args } from '../operationClasses';
import type { CallOptions } from '../types';
import type { ClientDocument } from './ClientDocument';

const MAX_RESENT = 8;

export interface PendingCall {
  readonly id: number;
  readonly doc: ClientDocument;
  method: string;
  readonly args: Args;
  readonly options: CallOptions;
  /** Made by the client for its own ends. */
  readonly internal: boolean;
  /** The page that its arguments name. */
  readonly pageId?: number;
  /** A replay with the same chance repeats every name, date and byte. */
  readonly chance?: Chance;
  resolve(result: unknown): void;
  reject(error: unknown): void;
  /** Stops listening to the caller's signal. */
  unlisten?(): void;
  cancelled?: boolean;

  sentPriority: number;
  /** After this change the document can no longer be replayed. */
  flips?: boolean;
  /** When its present worker began it. */
  startedAt?: number;
  /** The page that the worker last said it was at. */
  lastPage?: number;
  /** How often it was sent again after hanging on a page. */
  resent: number;
  /** Its answer, held back until the reopen has shown what was kept. */
  refused?: Error;
}

/** Makes a call and puts it under the watchdog. */
export function register(
  doc: ClientDocument,
  parts: Pick<PendingCall, 'method' | 'args' | 'options' | 'internal' | 'resolve' | 'reject'>,
): PendingCall {
  const call: PendingCall = {
    ...parts,
    id: doc.client.nextId(),
    doc,
    pageId: pageIdOf(parts.args),
    chance: parts.internal ? undefined : { seed: crypto.getRandomValues(new Uint32Array(1))[0]!, time: Date.now() },
    sentPriority: 0,
    resent: 0,
  };
  doc.pending.set(call.id, call);
  doc.client.watch();
  return call;
}

export function pageIdOf(args: Args): number | undefined {
  return typeof args.pageId === 'number' ? args.pageId : undefined;
}

export function isPending(call: PendingCall): boolean {
  return call.doc.pending.has(call.id);
}

/** The page that the call is working on, when that is known. */
export function pageOf(call: PendingCall): number | undefined {
  return call.pageId ?? call.lastPage;
}

export function inOrder(calls: Iterable<PendingCall>): PendingCall[] {
  return [...calls].sort((a, b) => a.id - b.id);
}

/** A read of many pages that met a page which is now blocked may go again, without that page. Counts the try. */
export function takesAnotherTry(call: PendingCall): boolean {
  if (call.pageId !== undefined || call.internal || call.cancelled || !SENT_AGAIN.has(call.method)) return false;
  return ++call.resent <= MAX_RESENT;
}

/** Frees the picture of a result that nobody will see. */
export function dropResult(result: unknown): void {
  (result as { bitmap?: ImageBitmap } | undefined)?.bitmap?.close();
}
