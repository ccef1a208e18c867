// The window's logic between a scripted engine and a scripted main process. A test file that uses it runs in happy-dom, and says:
// vi.mock('../engine-client/createEngineClient', () => import('../../../test/support/fakeEngineClient'));
import { expect, vi, type Mock } from 'vitest';
import { useFrame } from '../../src/renderer/app/frameStore';
import { engine } from '../../src/renderer/state/engine';
import { addTab, tabFor, useApp } from '../../src/renderer/state/store';
import type { DocumentTab } from '../../src/renderer/state/types';
import { useUI } from '../../src/renderer/state/ui';
import type { FileDescriptor } from '../../src/shared/files';
import type { Bridge } from '../../src/shared/requests';
import { changeResult, engineAnswers, fakeTab } from './fakeEngineClient';

type Answer = (args: Record<string, unknown>) => unknown;

/**
 * The handle is made from the name alone, so a test can predict it, and two files of the same name
 * share one.
 */
export function fakeFile(name: string, kind: FileDescriptor['kind'] = 'pdf'): FileDescriptor {
  return { handle: `handle of ${name}`, name, kind, size: 8, lastModified: 0 };
}

/**
 * Functions without an implementation answer undefined rather than a promise, so a test that
 * depends on their answer must script it first.
 */
export const main = {
  readFile: vi.fn<Bridge['readFile']>(async () => new ArrayBuffer(8)),
  readSource: vi.fn<Bridge['readSource']>(async () => new ArrayBuffer(8)),
  rereadFile: vi.fn<Bridge['rereadFile']>(),
  hasFileChanged: vi.fn<Bridge['hasFileChanged']>(async () => false),
  registerDroppedFile: vi.fn<Bridge['registerDroppedFile']>(async file => fakeFile(file.name)),
  saveFile: vi.fn<Bridge['saveFile']>(async ({ suggestedName }) => fakeFile(suggestedName!)),
  setOpenFiles: vi.fn<Bridge['setOpenFiles']>(async () => {}),
  appInfo: vi.fn<Bridge['appInfo']>(async () => ({ packaged: true, version: '1.2.3' })),
  recent: {
    list: vi.fn<Bridge['recent']['list']>(async () => []),
    viewOf: vi.fn<Bridge['recent']['viewOf']>(async () => undefined),
    setView: vi.fn<Bridge['recent']['setView']>(),
  },
  spelling: { get: vi.fn<Bridge['spelling']['get']>(() => Promise.reject(new Error('Nothing is known about spelling.'))) },
  recovery: {
    list: vi.fn<Bridge['recovery']['list']>(async () => []),
    read: vi.fn<Bridge['recovery']['read']>(async () => new ArrayBuffer(20)),
    write: vi.fn<Bridge['recovery']['write']>(async () => {}),
    unlock: vi.fn<Bridge['recovery']['unlock']>(async () => {}),
    delete: vi.fn<Bridge['recovery']['delete']>(async () => {}),
    noteUnsaved: vi.fn<Bridge['recovery']['noteUnsaved']>(async () => {}),
  },
  settings: { set: vi.fn<Bridge['settings']['set']>() },
  menu: { setState: vi.fn<Bridge['menu']['setState']>(async () => {}) },
  window: { answerClose: vi.fn<Bridge['window']['answerClose']>(), fullscreen: vi.fn<Bridge['window']['fullscreen']>() },
  printStream: {
    begin: vi.fn<Bridge['printStream']['begin']>(async () => 'job'),
    addPage: vi.fn<Bridge['printStream']['addPage']>(),
    finish: vi.fn<Bridge['printStream']['finish']>(async () => ({ text: 'Sent to Office.', isWaiting: false })),
    cancel: vi.fn<Bridge['printStream']['cancel']>(async () => {}),
  },
  smoke: { save: vi.fn<Bridge['smoke']['save']>(), complete: vi.fn<Bridge['smoke']['complete']>() },
  diagnostics: { networkAttempts: vi.fn<Bridge['diagnostics']['networkAttempts']>() },
};

/**
 * Not reset between tests, so an id never comes twice in a test file and a late answer for an old
 * document cannot match a new tab.
 */
let documentCount = 0;
const newDocId = () => `doc-${++documentCount}`;
/**
 * The engine keeps no count of its own but reads the tab in the store, so these operations need an
 * open tab. With the tab at 2, a change answers 3, and a second one answers 3 again unless the tab
 * has taken the first result.
 */
const revisionOf = (docId: unknown) => tabFor(docId as string)!.info.revision;
/**
 * Carries the revision at the time of the call, for `core.markSaved` to compare. Saved at 2 and
 * marked while the tab is at 3, the document stays dirty; marked while still at 2, it becomes
 * unsaved no more.
 */
const written: Answer = ({ docId }) => ({ bytes: new ArrayBuffer(8), pageCount: 3, revision: revisionOf(docId) });

/** An engine that only counts revisions. `operations['core.save'].mockImplementationOnce(…)` makes one call go otherwise. */
export const operations = {
  'security.status': vi.fn<Answer>(() => ({ opensWithoutPassword: false })),
  'security.checkOwnerPassword': vi.fn<Answer>(({ password }) => password === 'only'),
  'core.open': vi.fn<Answer>(({ unsaved = false }) => ({ ...fakeTab(newDocId()).info, dirty: unsaved })),
  'core.close': vi.fn<Answer>(),
  'core.save': vi.fn<Answer>(written),
  'core.snapshot': vi.fn<Answer>(written),
  'core.markSaved': vi.fn<Answer>(({ docId, revision }) => ({
    ...changeResult(revisionOf(docId)),
    dirty: revision !== revisionOf(docId),
  })),
  'core.beginTransaction': vi.fn<Answer>(),
  'core.endTransaction': vi.fn<Answer>(({ docId }) => changeResult(revisionOf(docId) + 1)),
  'core.clearHistory': vi.fn<Answer>(),
  'core.text': vi.fn<Answer>(() => ({ text: '', lines: [] })),
  'core.search': vi.fn<Answer>(() => []),
  'core.hiddenWords': vi.fn<Answer>(),
  'redact.marks': vi.fn<Answer>(() => []),
  'example.rotate': vi.fn<Answer>(({ docId }) => changeResult(revisionOf(docId) + 1)),
};

/** For `beforeEach`. */
export function resetWindow(): void {
  // Must come first, as it would also wipe the implementation that `engineAnswers` gets below. The
  // other mocks rely on Vitest going back to the function that was given to `vi.fn`.
  vi.resetAllMocks();
  vi.stubGlobal('pellix', main);
  // An operation that is not listed in `operations` throws here, which fails the call instead of
  // answering undefined.
  engineAnswers.mockImplementation((method, args) => operations[method as keyof typeof operations](args));
  // Settles a question that an earlier test left open, so that code waiting for it does not hang.
  useUI.getState().request?.resolve(null);
  useUI.setState({ toast: '' });
  useApp.setState(useApp.getInitialState());
  useFrame.setState(useFrame.getInitialState());
}

/** Adds a tab of that file, and answers its document id. */
export function openTab(name: string, info: Partial<DocumentTab['info']> = {}, rest: Partial<DocumentTab> = {}): string {
  const tab = fakeTab(newDocId());
  // The order of the spreads decides: `rest` can replace the file, page or zoom, but its `info` is
  // overridden by the merged one. Leave `docId` out of `info`, because the id answered is the
  // generated one.
  addTab({ ...tab, file: fakeFile(name), ...rest, info: { ...tab.info, hasSignatures: false, ...info } });
  return tab.info.docId;
}

/**
 * Goes through the window's real `engine` module down to the scripted operation, whose answer is
 * one revision higher. Page 1 is among the default ids of `fakeTab`.
 */
export async function edit(docId: string): Promise<void> {
  await engine.call('example.rotate', { docId, pageId: 1 });
}

export const openNames = () => useApp.getState().tabs.map(tab => tab.file.name);
export const shownToast = () => useUI.getState().toast;

/** Waits for the question of that title, and answers it. */
export async function answerQuestion(title: string, answer: string | null): Promise<void> {
  // Polls every millisecond for up to ten seconds, and fails if another question, or none, is open
  // by then.
  await vi.waitFor(() => expect(useUI.getState().request?.title).toBe(title), { interval: 1, timeout: 10_000 });
  useUI.getState().request!.resolve(answer);
}

/** Holds the next call of a scripted function back: `reached` settles when it is made, and `release` lets it answer as usual. */
export function holdNextCall<Args extends unknown[], Result>(scripted: Mock<(...args: Args) => Result>) {
  // Read before the one-time implementation is queued, so that the held call can still give the
  // usual answer.
  const usual = scripted.getMockImplementation();
  let release!: () => void;
  const released = new Promise<void>(resolve => (release = resolve));
  const reached = new Promise<void>(resolve => {
    // The usual function runs at once; only its result is held back. A held `core.save` made at
    // revision 2 thus answers 2, even if an edit moves the tab to 3 before the release. The answer
    // is a promise even where the scripted function gives a plain value, so the caller must await
    // it.
    scripted.mockImplementationOnce((...args) => {
      resolve();
      const result = usual?.(...args);
      return released.then(() => result) as Result;
    });
  });
  // Await `reached`, do what should happen during the call, then `release`. Releasing early is
  // allowed: the call then passes without a hold.
  return { reached, release };
}
