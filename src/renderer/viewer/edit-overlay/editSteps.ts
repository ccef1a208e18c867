// Hands a gesture, a nudge or a deletion to the providers, as one undo step and one after the other.
import type { OnPage } from '../../../shared/operations/core';
import type { Matrix } from '../../../shared/pageSpaces';
import type { EditProvider, History, PageGeometry, SelectionItem } from '../../host/types';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { endEditors } from '../../state/openEditors';
import { reportFailure, speak } from '../../state/ui';
import { doubtFound } from '../viewerHandle';
import { findAgain, isOnPage, pageKey, transformItem } from './selectionItems';

let holdingSelection = 0;
/** Pages on which a deletion is on its way. */
const deleting = new Set<string>();

export function selectedOn(page: PageGeometry): SelectionItem[] {
  return host.selected.filter(item => isOnPage(item, page));
}

export function itemsOf(provider: EditProvider, items: SelectionItem[]): SelectionItem[] {
  return items.filter(item => item.providerId === provider.id);
}

/** A provider that cannot read the page says so itself; the others still offer their items. */
export async function loadCandidates(page: PageGeometry): Promise<SelectionItem[]> {
  const answers = await Promise.allSettled([...host.providers.values()].map(async provider => provider.hoverCandidates(page)));
  return answers.flatMap(answer => (answer.status === 'fulfilled' ? answer.value : []));
}

/**
 * Waits for what is on its way into the document: it changes what a press or a key means. False when an open editor was refused.
 * For those who hold the keys: the queue's `ask` would wait for these.
 */
export async function isSettled({ docId }: OnPage): Promise<boolean> {
  const isTextTaken = endEditors(docId);
  await queueOf(docId).follow(() => {});
  return isTextTaken;
}

/** While it holds, providers leave the selection alone when their ids change: the step selects its items again at its end. */
export function isSelectionHeld(): boolean {
  return holdingSelection > 0;
}

export function transformSelection(page: PageGeometry, matrix: Matrix<'page'>, label: string, items: SelectionItem[]) {
  return asEdit(page, async () => {
    const before = new Set([...items, ...selectedOn(page)]);
    await asOneStep(label, items, (provider, own, history) => provider.onTransform(own, matrix, page, history));
    // A provider may have put its changed items into the selection already.
    const expected = selectedOn(page).map(item => (before.has(item) ? transformItem(item, matrix) : item));
    const selection = host.selected;
    const found = findAgain(expected, await loadCandidates(page));
    if (host.selected === selection) host.ctx.selection.set([...selection.filter(item => !isOnPage(item, page)), ...found]);
  });
}

/** `shown` is what was selected at the press: who has turned to another document since has nothing of this one selected any more. */
export async function deleteSelection(page: PageGeometry, shown: SelectionItem[]): Promise<void> {
  const key = pageKey(page);
  // Pressed again meanwhile, the key means the same things, which will be gone.
  if (deleting.has(key)) return;
  deleting.add(key);
  await asEdit(page, async () => {
    const selected = selectedOn(page);
    const items = selected.length > 0 ? selected : shown;
    await asOneStep('Delete selection', items, (provider, own, history) => provider.onDelete?.(own, page, history));
    host.ctx.selection.set(host.selected.filter(({ docId }) => docId !== page.docId));
    speak('Deleted');
  });
  deleting.delete(key);
}

type Change = (provider: EditProvider, own: SelectionItem[], history: History) => Promise<void> | void;

async function asOneStep(label: string, items: SelectionItem[], change: Change): Promise<void> {
  if (items.length === 0) return;
  await host.ctx.history.run(label, async history => {
    // Text goes first: which of it makes a paragraph depends on the pictures and lines between.
    for (const provider of [...host.providers.values()].reverse()) {
      const own = itemsOf(provider, items);
      if (own.length > 0) await change(provider, own, history);
    }
  });
}

/** Never fails: a failure is told, and the selection is as it was before. */
async function asEdit({ docId }: PageGeometry, step: () => Promise<void>): Promise<void> {
  let selection: SelectionItem[] | undefined;
  holdingSelection++;
  try {
    await queueOf(docId).change(() => {
      selection = host.selected;
      return step();
    });
    doubtFound();
  } catch (error) {
    if (selection && host.ctx.documents.active()?.docId === docId) host.ctx.selection.set(selection);
    reportFailure(error);
  } finally {
    holdingSelection--;
  }
}
