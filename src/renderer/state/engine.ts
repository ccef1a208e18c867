// The window's road to the engine: calls go to the one engine client, and their change results reach the store.
import { isOpResult, type DocumentInfo, type OpResult } from '../../shared/documents';
import { createEngineClient } from '../engine-client/createEngineClient';
import { isChange } from '../engine-client/operationClasses';
import type { Engine } from '../engine-client/types';
import { Listeners } from '../host/Listeners';
import type { DocumentRef } from '../host/types';
import { DocumentQueue } from './DocumentQueue';
import { showWhileLong } from './longWork';
import { endEditors, takeText, typingUnderWay } from './openEditors';
import { followRemovals } from './removals';
import { documentRef, tabFor, updateInfo } from './store';
import { followNotices, reportFailure, toast, useUI } from './ui';

type DocumentState = Pick<DocumentInfo, 'pages' | 'pageCount' | 'dirty' | 'revision'>;

/** The client itself, whose answers reach no tab. Everything but its guard events and `retryPage` goes through `engine`. */
export const raw = createEngineClient();

/** Told after a tab has taken the new state of its document. */
export const documentChanges = new Listeners<[DocumentRef]>(reportFailure);

/** They move along the history; every other change adds to it. */
const TRAVELS = ['core.undo', 'core.redo', 'core.gotoHistory'];

/** By document, its open transaction. Its change results are provisional; the closing one tells the whole. */
const steps = new Map<string, Promise<void>>();
const callsUnderWay = new Set<Promise<unknown>>();
const queues = new Map<string, DocumentQueue>();

/** All that changes a document, or has to see it whole, is asked of this: queueOf(docId).change(() => engine.call(…)). */
export function queueOf(docId: string): DocumentQueue {
  const queue =
    queues.get(docId) ??
    new DocumentQueue({
      typing: () => typingUnderWay(docId),
      endEditors: () => endEditors(docId),
      takeText: () => takeText(docId),
      awaitsAnswer: () => callsUnderWay.size > 0 || useUI.getState().request !== null,
    });
  queues.set(docId, queue);
  return queue;
}

export const engine: Engine = {
  async call(method, args, options) {
    const answer = raw.call(method, args, options).finally(() => callsUnderWay.delete(answer));
    callsUnderWay.add(answer);
    const { docId } = (args ?? {}) as { docId?: string };
    if (isChange({ method, args: { ...args }, internal: false })) {
      void showWhileLong('Applying the change…', answer);
      if (docId) queueOf(docId).include(answer);
    }
    if (method === 'core.close') queues.delete(docId!);
    const result = await answer;
    // The window reads the history after every change, so applying that answer would never end.
    if (method !== 'core.history' && isOpResult(result) && docId) {
      if (method === 'core.endTransaction' || method === 'core.abortTransaction') steps.delete(docId);
      applyChange(docId, result, !TRAVELS.includes(method));
    }
    return result;
  },
  terminate: () => raw.terminate(),
};

/** `engine.call` does this by itself. Call it for a change result that arrives inside another result. */
export function applyChange(docId: string, result: OpResult, isNewStep = true): void {
  if (steps.has(docId)) return;
  followRemovals(docId, result);
  followNotices(docId, result, isNewStep);
  if (result.historyDropped) toast('Older undo steps were cleared to keep this document safe and responsive.');
  takeDocumentState(docId, result);
}

export function takeDocumentState(docId: string, { pages, pageCount, dirty, revision }: DocumentState): void {
  updateInfo(docId, { pages, pageCount, dirty, revision });
  const tab = tabFor(docId);
  if (tab) documentChanges.notify(documentRef(tab));
}

/** Settles when the undo step that is being made has ended; nothing while there is none. */
export function stepUnderWay(docId: string): Promise<void> | undefined {
  return steps.get(docId);
}

/** What stands behind `history.run`, which is the one to call. */
export async function transaction<T>(docId: string | null, label: string, fn: () => Promise<T>): Promise<T> {
  if (docId === null || !tabFor(docId)) return fn();
  return queueOf(docId).change(turn => (steps.has(docId) ? fn() : makeStep(docId, label, () => turn.join(fn))), label);
}

async function makeStep<T>(docId: string, label: string, fn: () => Promise<T>): Promise<T> {
  await engine.call('core.beginTransaction', { docId, label });
  let end!: () => void;
  steps.set(docId, new Promise(resolve => (end = resolve)));
  try {
    const value = await fn();
    await engine.call('core.endTransaction', { docId });
    return value;
  } catch (error) {
    await abort(docId).catch(() => {});
    throw error;
  } finally {
    steps.delete(docId);
    end();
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
