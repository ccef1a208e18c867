// An engine client whose answers a test scripts, and tabs to go with it. It takes the real one's place with:
// vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
import { vi } from 'vitest';
import type { CallOptions, GuardEvent } from '../../src/renderer/engine-client/types';
import type { DocumentTab } from '../../src/renderer/state/types';
import type { DocumentInfo, OpResult, PageInfo } from '../../src/shared/documents';
import { CANCELLED } from '../../src/shared/errorCodes';

/** Answers the calls of every fake client; at first with nothing. */
export const engineAnswers = vi.fn<(method: string, args: Record<string, unknown>) => unknown>();

/** The window's own comes first. */
export const fakeClients: ReturnType<typeof makeClient>[] = [];

/**
 * The list only grows here, so clients of earlier tests in the same file stay in it. Each client
 * has its own listeners and mocks; `engineAnswers` is the one thing that they share.
 */
export function createEngineClient() {
  const client = makeClient();
  fakeClients.push(client);
  return client;
}

function makeClient() {
  const listeners = new Set<(event: GuardEvent) => void>();
  return {
    async call(method: string, args: Record<string, unknown>, options?: CallOptions) {
      // The signal is looked at only after the answer has come. An abort in the meantime therefore
      // does not cut the wait short, but turns even a good answer into a CANCELLED failure. An
      // answer that throws fails the call as well.
      const answer = await engineAnswers(method, args);
      if (options?.signal?.aborted) throw new Error(CANCELLED);
      return answer;
    },
    terminate: vi.fn(),
    retryPage: vi.fn(async () => {}),
    // Listeners are kept in a set: subscribing the same function twice keeps it once, and either
    // returned function removes it.
    subscribe(listener: (event: GuardEvent) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    // The test's side of `subscribe`: listeners have run by the time this returns.
    send: (event: GuardEvent) => listeners.forEach(listener => listener(event)),
  };
}

/**
 * Index and label follow the position, not the id: ids 7 and 9 get indexes 0 and 1 and labels "1"
 * and "2".
 */
export function pagesWithIds(ids: number[]): PageInfo[] {
  return ids.map((id, index) => ({ id, index, width: 600, height: 800, rotation: 0, label: String(index + 1) }));
}

export function fakeTab(docId: string, pageIds = [1, 2, 3]): DocumentTab {
  const pages = pagesWithIds(pageIds);
  return {
    info: { docId, pages, pageCount: pages.length, dirty: false, revision: 0, encrypted: false } as DocumentInfo,
    file: { handle: '', name: `${docId}.pdf`, kind: 'pdf', size: 0, lastModified: 0 },
    page: 0,
    zoom: 1,
    rotation: 0,
    layout: 'continuous',
  };
}

/**
 * The default page ids equal those of `fakeTab`, so a change to a default tab keeps its pages.
 * Pass the ids for any other tab.
 */
export function changeResult(revision: number, pageIds = [1, 2, 3]): OpResult {
  const journal = { position: 1, steps: ['A change'] };
  return {
    journal,
    changedPages: 'all',
    pages: pagesWithIds(pageIds),
    pageCount: pageIds.length,
    dirty: true,
    revision,
    objects: 9,
  };
}
