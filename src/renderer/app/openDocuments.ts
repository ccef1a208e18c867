// How files, and bytes that a tool has made, come into a new tab.
import type { DocumentInfo } from '../../shared/documents';
import {
  DAMAGED_FILE,
  hasCode,
  LOCKED_BY_CERTIFICATE,
  messageOf,
  PASSWORD_REQUIRED,
  UNSUPPORTED_FILE,
} from '../../shared/errorCodes';
import type { FileDescriptor, FileHandle } from '../../shared/files';
import { Queue } from '../../shared/Queues';
import { bridge } from '../bridge';
import { prepareWorker } from '../engine-client/windowWorkers';
import { anyDialogOpen } from '../kit/dialogs/Dialog';
import { errorText } from '../kit/errorText';
import { engine } from '../state/engine';
import { host } from '../state/host';
import { showWhileLong } from '../state/longWork';
import { activeTab, addTab, tabFor, useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { toast, toastInTurn } from '../state/ui';
import { isUnsaved } from '../state/unsavedWork';
import { closeTab } from './closeTab';
import { noteAsked } from './filesAsked';
import { takeFirstFile } from './firstRequests';
import { useFrame } from './frameStore';
import { PLAIN_VIEW, readIntoTab } from './readIntoTab';
import { switchToTab } from './tabs';
import { signsOfReading, signsOfWork } from './typing';

/** One opening at a time: two at once could give one file two tabs, or ask for two passwords in one dialog. */
export const openings = new Queue();
/** For how long one file's drive may hold up the files behind it, and for how long people wait without turning to something else. */
const PATIENCE_MS = 2000;
/** Files that aren't shown yet, also while a slow drive has them wait for another turn. */
const underWay = new Set<Promise<void>>();
/** How many files were asked for, and the last of them that came to the front. */
let requests = 0;
let latest = { request: 0, docId: '' };

/** Never fails: what goes wrong with a file is told to the user, and the next one is opened. */
export async function openFiles(files: FileDescriptor[]): Promise<void> {
  noteAsked(files.length);
  const failures: string[] = [];
  function tell(file: FileDescriptor, error: unknown): void {
    failures.push(openFailureText(file.name, error));
    toast(failures.join(' ')); // a toast takes the place of the one before
  }
  await Promise.all(files.map(file => openOrShow(file).catch(error => tell(file, error))));
}

/**
 * Settles when the files that the window has been asked for so far are shown, or can't be. Once there is one to work on, nobody waits
 * for a slow drive.
 */
export async function filesShown(): Promise<void> {
  while (useFrame.getState().starting) {
    await new Promise<void>(resolve => {
      const stop = useFrame.subscribe(() => {
        stop();
        resolve();
      });
    });
  }
  let stop: () => void;
  const hasTab = new Promise<void>(resolve => (stop = useApp.subscribe(() => activeTab() && resolve())));
  if (!activeTab()) await Promise.race([Promise.allSettled(underWay), hasTab]);
  stop!();
  await openings.run(() => {});
}

export async function chooseAndOpenFiles(): Promise<void> {
  prepareWorker(); // it starts while the user chooses
  await openFiles(await bridge.openDialog());
}

export interface NewDocumentOptions {
  /** Nothing is shown once it is aborted. */
  signal?: AbortSignal;
  /** Called right before the document comes to the front. */
  beforeShown?(): void;
}

/** Opens a PDF as a new document that has no file yet. The bytes move to the engine. */
export function openBytes(bytes: ArrayBuffer, name: string, { signal, beforeShown }: NewDocumentOptions = {}): Promise<void> {
  return openings.run(async () => {
    const file: FileDescriptor = { handle: '', name, kind: 'pdf', size: bytes.byteLength, lastModified: Date.now() };
    const info = await engine.call('core.open', { bytes, unsaved: true });
    if (signal?.aborted) return void (await engine.call('core.close', { docId: info.docId }));
    beforeShown?.();
    showOpened({ info, file, ...PLAIN_VIEW });
  });
}

async function openOrShow(file: FileDescriptor): Promise<void> {
  const hadTab = tabOfFile(file.handle) !== undefined;
  const opening = openInTurn(file);
  underWay.add(opening);
  await opening.finally(() => underWay.delete(opening));
  if (hadTab && (await gaveWayToNewer(file))) await openInTurn(file);
}

/** Whoever opens a file again after another program has replaced it wants to see what it holds now. */
async function gaveWayToNewer({ handle, name }: FileDescriptor): Promise<boolean> {
  if (!(await bridge.hasFileChanged(handle).catch(() => false))) return false;
  const tab = tabOfFile(handle);
  if (!tab) return true;
  const { docId } = tab.info;
  const mayGo = () => !isUnsaved(tabFor(docId)?.info ?? tab.info) && !isFrontTaken();
  if (mayGo() && (await isWhole(handle, tab.info)) && mayGo() && (await closeTab(docId))) return true;
  toast(`Another program has changed ${name} since it was opened here. This tab shows it as it was then.`);
  return false;
}

/** While the other program is still writing, the tab may have the only whole version. */
async function isWhole(handle: FileHandle, shown: DocumentInfo): Promise<boolean> {
  try {
    const { docId, repaired } = await engine.call('core.open', { bytes: await bridge.readSource(handle) });
    await engine.call('core.close', { docId });
    return !repaired || shown.repaired;
  } catch (error) {
    return hasCode(error, PASSWORD_REQUIRED);
  }
}

/** A file whose drive is slow lets the others go first, and takes another turn when it has been read. Else the tabs keep their order. */
async function openInTurn(file: FileDescriptor): Promise<void> {
  const request = ++requests;
  const [workBefore, readingBefore] = [signsOfWork(), signsOfReading()];
  let reading: Promise<ArrayBuffer> | undefined;
  let begun = Infinity;

  /** By now the user may be at work in another document: typing would go on in the new one, and Ctrl+S save that. */
  function comesBehind(): boolean {
    const isFrontNewer = latest.request > request && latest.docId === useApp.getState().activeId;
    const tookLong = performance.now() - begun > PATIENCE_MS;
    const isAtWork = signsOfWork() > workBefore || (tookLong && signsOfReading() > readingBefore);
    return isFrontTaken() || (activeTab() !== undefined && (isAtWork || isFrontNewer));
  }

  /** Who waits for the file would else take the document in front for it, and change the wrong one. */
  function show(tab: DocumentTab, isNew: boolean): void {
    const { docId } = tab.info;
    const behind = comesBehind();
    if (isNew) showOpened(tab, { behind });
    else if (!behind) switchToTab(docId);
    if (!behind) latest = { request, docId };
    else if (useApp.getState().activeId !== docId) toastInTurn(`${file.name} is open in another tab.`);
  }

  async function open(): Promise<boolean> {
    begun = Math.min(begun, performance.now());
    const earlier = tabOfFile(file.handle);
    if (earlier) {
      show(earlier, false);
      return true;
    }
    prepareWorker(); // it starts while the file is read
    reading ??= takeFirstFile(file.handle) ?? bridge.readFile(file.handle);
    if (!(await settlesSoon(reading))) return false;
    const tab = await readIntoTab(file, reading);
    // "Save As" may have given it to another tab meanwhile: of two, each would save over the other's work without a question.
    if (tab && tabOfFile(file.handle)) await engine.call('core.close', { docId: tab.info.docId });
    else if (tab) show(tab, true);
    return true;
  }

  while (!(await openings.run(() => showWhileLong('Opening…', open())))) {
    await showWhileLong(`Opening ${file.name}…`, reading!).catch(() => {}); // met in the next turn
  }
}

function settlesSoon(work: Promise<unknown>): Promise<boolean> {
  const isDone = () => true;
  return Promise.race([work.then(isDone, isDone), new Promise<boolean>(resolve => setTimeout(resolve, PATIENCE_MS, false))]);
}

/** Files arrive unasked. An open dialog is about the document in front: with another there, it would be misread or start anew. */
function isFrontTaken(): boolean {
  return activeTab() !== undefined && anyDialogOpen();
}

export function showOpened(tab: DocumentTab, { behind = false } = {}): void {
  const { docId, pages, pageCount } = tab.info;
  addTab(tab, { behind });
  if (!behind) switchToTab(docId);
  host.emitDocument('opened', { docId, name: tab.file.name, pageId: pages[0]?.id, pageCount });
}

/** None for an empty handle, which every document without a file has. */
export function tabOfFile(handle: FileHandle): DocumentTab | undefined {
  return handle ? useApp.getState().tabs.find(tab => tab.file.handle === handle) : undefined;
}

function openFailureText(name: string, error: unknown): string {
  return unreadableText(name, error) ?? `Could not open ${name}: ${errorText(error)}`;
}

/** A sentence for the failures that the engine tells by a code. */
export function unreadableText(name: string, error: unknown): string | undefined {
  const text = messageOf(error);
  if (text.includes(DAMAGED_FILE)) return `${name} is damaged and cannot be opened.`;
  if (text.includes(LOCKED_BY_CERTIFICATE)) {
    return `${name} is protected by a certificate, or in another way that needs more than a password. Pellix PDF cannot open it.`;
  }
  if (text.includes(UNSUPPORTED_FILE)) return `${name} uses a newer kind of PDF that Pellix PDF cannot open yet.`;
  return undefined;
}
