// Closing tabs and the window, never without a question about unsaved work.
import { bridge } from '../bridge';
import { anyDialogOpen } from '../kit/dialogs/Dialog';
import { engine, queueOf } from '../state/engine';
import { host } from '../state/host';
import { commitDrafts, discardsOf } from '../state/openEditors';
import { forgetRemovals } from '../state/removals';
import { saveProtection } from '../state/saveProtection';
import { activeTab, documentRef, removeTab, tabFor, useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { useUI } from '../state/ui';
import { isUnsaved } from '../state/unsavedWork';
import { pageBitmaps } from '../viewer/images/pageBitmaps';
import { filesAsked } from './filesAsked';
import { closeChoice } from './questions';
import { sendViewStates } from './rememberViews';
import { noteUnsavedDocuments } from './reports';
import { withoutRecoveryCopies } from './saving/recoveryCopies';
import { saveTab } from './saving/saveTab';
import { switchToTab } from './tabs';

const LOSE_REFUSED_TEXT = 'The text that you are editing could not be put into the document. Close it without this text?';

const underWay = new Map<string, Promise<boolean>>();
/** Settles when the last question about unsaved changes is answered, and what its answer leads to has nothing more to ask. */
let lastOffer: Promise<void> = Promise.resolve();

/** True when the tab is gone, false when the user kept it. */
export function closeTab(docId: string): Promise<boolean> {
  const closing = underWay.get(docId) ?? close(docId).finally(() => underWay.delete(docId));
  underWay.set(docId, closing);
  return closing;
}

/** For the window's own close button. */
export async function closeWindow(): Promise<void> {
  if (await closeAllTabs()) await bridge.window.close();
}

/** The main process holds the window open until it has this answer. */
export async function answerCloseRequest(): Promise<void> {
  if (await closeAllTabs()) await bridge.window.answerClose();
}

/** Stops at the first one that the user keeps. A file that is opened meanwhile stays, and with it the window. */
async function closeAllTabs(): Promise<boolean> {
  const asked = filesAsked();
  const closing = useApp.getState().tabs.map(tab => tab.info.docId);
  // Before another tab takes the place of its open editor.
  const { activeId } = useApp.getState();
  if (activeId && !(await queueOf(activeId).close(() => true))) return false;
  // It would come to stand over another document. But where nothing else is to be asked, a file goes on waiting for its password: those
  // behind it would be opened, and keep the window.
  const { request } = useUI.getState();
  const hasChanges = useApp.getState().tabs.some(({ info }) => isUnsaved(info));
  if (!underWay.size && (hasChanges || request?.kind !== 'prompt')) request?.resolve(null);
  // Who cancels the question about one document still has all those without changes.
  const isDirty = (docId: string) => tabFor(docId)?.info.dirty ?? false;
  for (const docId of [...closing.filter(isDirty), ...closing.filter(docId => !isDirty(docId))]) {
    // The question gives only a name, and two tabs may have the same.
    if (isDirty(docId) && docId !== activeTab()?.info.docId) switchToTab(docId);
    if (await closeTab(docId)) continue;
    // A tool's dialog works on the document that was in front, and would seem to work on this one.
    if (activeId && tabFor(activeId) && anyDialogOpen()) switchToTab(activeId);
    return false;
  }
  // A tab that is gone already may still be deleting its recovery copies.
  await Promise.allSettled(underWay.values());
  // Or the next start would tell of lost changes.
  await noteUnsavedDocuments();
  return useApp.getState().tabs.length === 0 && filesAsked() === asked;
}

async function close(docId: string): Promise<boolean> {
  if (!(await mayClose(docId))) return false;
  const tab = tabFor(docId);
  if (tab) await release(tab);
  return true;
}

/**
 * Looks at the document again after every save, since the user can go on working while one runs. An edit that the engine refuses,
 * such as a letter that no font has, must not keep the document open for ever.
 */
async function mayClose(docId: string): Promise<boolean> {
  await commitDrafts(docId);
  for (;;) {
    const isSettled = await queueOf(docId).close(() => true);
    const discards = discardsOf(docId) ?? [];
    if (!isSettled && !discards.length) return false;
    if (discards.length && !(await host.ctx.ui.confirm(LOSE_REFUSED_TEXT))) return false;
    for (const discard of discards) discard();
    if (!tabFor(docId)?.info.dirty) return true;
    const choice = await offerToSave(docId);
    if (choice !== 'save') return choice === 'discard';
  }
}

/** Of tabs that are closed at once, one is asked about after the other. */
async function offerToSave(docId: string): ReturnType<typeof closeChoice> {
  const before = lastOffer;
  let end!: () => void;
  lastOffer = new Promise(resolve => (end = resolve));
  await before;
  try {
    const tab = tabFor(docId);
    if (!tab?.info.dirty) return 'save'; // done meanwhile
    const choice = await closeChoice(tab);
    // The save of a protected one asks for its passwords.
    return choice === 'save' && !(await saveTab(tab, false, end)) ? null : choice;
  } finally {
    end();
  }
}

/** The tab goes first: nothing can be changed in it any more, and a failure below leaves no tab without a document. */
async function release(tab: DocumentTab): Promise<void> {
  const { docId } = tab.info;
  const viewsSent = sendViewStates();
  if (useApp.getState().activeId === docId) {
    useApp.setState({ query: '', hits: [] });
    host.ctx.selection.set([]);
  }
  removeTab(docId);
  saveProtection.delete(docId);
  forgetRemovals(docId);

  const copiesDeleted = withoutRecoveryCopies(docId, () => bridge.recovery.delete(docId));
  const steps = await Promise.allSettled([engine.call('core.close', { docId }), copiesDeleted, viewsSent]);
  host.emitDocument('closed', documentRef(tab));
  pageBitmaps.clear();
  for (const step of steps) if (step.status === 'rejected') throw step.reason;
}
