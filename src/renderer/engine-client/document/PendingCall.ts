// A call on its way through a document's worker, from its making to its one answer.
import type { Chance } from '../../../shared/engineProtocol';
import { LOOKS_AROUND, SENT_AGAIN, type Args } from '../operationClasses';
import type { CallOptions } from '../types';

const MAX_RESENT = 8;

export interface PendingCall {
  readonly id: number;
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
  /** The pages that were blocked then. */
  blocked?: number[];
  /** The page that the worker last said it was at. */
  lastPage?: number;
  /** It ended its worker before it changed anything. */
  diedLooking?: boolean;
  /** How often it was sent again after hanging on a page. */
  resent: number;
  /** Its answer, held back until the reopen has shown what was kept. */
  refused?: Error;
}

export function pageIdOf(args: Args): number | undefined {
  return typeof args.pageId === 'number' ? args.pageId : undefined;
}

/** The page that the call is working on, when that is known. */
export function pageOf(call: PendingCall): number | undefined {
  return LOOKS_AROUND.has(call.method) ? (call.lastPage ?? call.pageId) : (call.pageId ?? call.lastPage);
}

export function inOrder(calls: Iterable<PendingCall>): PendingCall[] {
  return [...calls].sort((a, b) => a.id - b.id);
}

/** Who met a page which is now blocked, while reading many, may go again without that page. Counts the try. */
export function takesAnotherTry(call: PendingCall): boolean {
  const readsMany = LOOKS_AROUND.has(call.method)
    ? call.lastPage !== call.pageId
    : call.pageId === undefined && SENT_AGAIN.has(call.method);
  if (!readsMany || call.internal || call.cancelled) return false;
  return ++call.resent <= MAX_RESENT;
}

/** Frees the picture of a result that nobody will see. */
export function dropResult(result: unknown): void {
  (result as { bitmap?: ImageBitmap } | undefined)?.bitmap?.close();
}
