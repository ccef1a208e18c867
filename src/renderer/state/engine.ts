// The window's road to the engine: calls go to the one engine client, and their change results reach the store.
import { isOpResult, type DocumentInfo, type OpResult } from '../../shared/documents';
import { createEngineClient } from '../engine-client/createEngineClient';
import { isChange, isRead, type Invocation } from '../engine-client/operationClasses';
import type { Engine } from '../engine-client/types';
import { Listeners } from '../host/Listeners';
import type { DocumentRef } from '../host/types';
import { showWhileLong } from './longWork';
import { followRemovals } from './removals';
import { documentRef, tabFor, updateInfo } from './store';
import { reportFailure, toast } from './ui';

type DocumentState = Pick<DocumentInfo, 'pages' | 'pageCount' | 'dirty' | 'revision'>;

/** The client itself, whose answers reach no tab. Everything but its guard events and `retryPage` goes through `engine`. */
export const raw = createEngineClient();

/** Told after a tab has taken the new state of its document. */
export const documentChanges = new Listeners<[DocumentRef]>(reportFailure);

/** The documents with an open transaction. Their change results are provisional; the closing one tells the whole. */
const inTransaction = new Set<string>();
const callsUnderWay = new Map<Promise<unknown>, Invocation>();

export const engine: Engine = {
  async call(method, args, options) {
    const answer = raw.call(method, args, options).finally(() => callsUnderWay.delete(answer));
    const call: Invocation = { method, args: { ...args } };
    callsUnderWay.set(answer, call);
    if (isChange({ ...call, internal: false })) void showWhileLong('Applying the change…', answer);
    const result = await answer;
    const { docId } = (args ?? {}) as { docId?: string };
    // The window reads the history after every change, so applying that answer would never end.
    if (method !== 'core.history' && isOpResult(result) && docId) {
      if (method === 'core.endTransaction' || method === 'core.abortTransaction') inTransaction.delete(docId);
      applyChange(docId, result);
    }
    return result;
  },
  terminate: () => raw.terminate(),
};

export function engineIsWorking(): boolean {
  return callsUnderWay.size > 0;
}

/** Settles when the tab knows the outcome of every change that has been sent for its document. */
export async function changesEnded(docId: string): Promise<void> {
  for (const [answer, call] of callsUnderWay) {
    if (call.args.docId === docId && !isRead(call)) await answer.catch(() => {});
  }
}

/** `engine.call` does this by itself. Call it for a change result that arrives inside another result. */
export function applyChange(docId: string, result: OpResult): void {
  if (inTransaction.has(docId)) return;
  followRemovals(docId, result);
  if (result.historyDropped) toast('Older undo steps were cleared to keep this document safe and responsive.');
  takeDocumentState(docId, result);
}

export function takeDocumentState(docId: string, { pages, pageCount, dirty, revision }: DocumentState): void {
  updateInfo(docId, { pages, pageCount, dirty, revision });
  const tab = tabFor(docId);
  if (tab) documentChanges.notify(documentRef(tab));
}

/** What stands behind `history.run`, which is the one to call. */
export async function transaction<T>(docId: string | null, label: string, fn: () => Promise<T>): Promise<T> {
  if (docId === null || !tabFor(docId) || inTransaction.has(docId)) return fn();
  await engine.call('core.beginTransaction', { docId, label });
  inTransaction.add(docId);
  try {
    const value = await fn();
    await engine.call('core.endTransaction', { docId });
    return value;
  } catch (error) {
    await abort(docId).catch(() => {});
    throw error;
  } finally {
    inTransaction.delete(docId);
  }
}

async function abort(docId: string): Promise<void> {
  try {
    await engine.call('core.abortTransaction', { docId });
  } catch {
    // When it was the closing that failed, the engine has aborted by itself, at a new revision that no answer has told.
    takeDocumentState(docId, await engine.call('core.history', { docId }));
  }
}
