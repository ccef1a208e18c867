// The commands on the pages of the active document. Without ids they act on the pages that show as selected.
import type { PageInfo } from '../../../../shared/documents';
import type { PageSize } from '../../../../shared/operations/pages';
import { inTurn } from '../../../state/commandsUnderWay';
import { activeTab, showPage, tabFor, useApp } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { notify } from '../pageContext';
import { pageOp } from '../pageOp';
import { confirmDelete } from '../questions';
import { indicesOf, inPageOrder } from '../selection';
import { bringIntoSight } from '../sight';
import { selectionToCome, targetPages } from '../store';
import { heldGap } from './heldGap';

type Command = (tab: DocumentTab, pageIds: number[]) => Promise<unknown> | undefined;

/**
 * Runs after what was asked of the active document earlier, with its tab as it is by then and those of the pages that it still has.
 * Nothing is done to pages out of sight.
 */
export async function withTargetsLeft(ids: number[] | undefined, run: Command): Promise<void> {
  const tab = activeTab();
  if (!tab) return;
  const { docId } = tab.info;
  const pageIds = ids ?? targetPages(tab);
  if (!pageIds.length) return;
  bringIntoSight(docId, pageIds);
  await inTurn(docId, () => {
    const now = tabFor(docId);
    return now && run(now, inPageOrder(now.info.pages, pageIds));
  });
}

/** The same for commands that are nothing without pages. */
function withTargets(ids: number[] | undefined, run: Command): Promise<void> {
  return withTargetsLeft(ids, (tab, pageIds) => (pageIds.length ? run(tab, pageIds) : undefined));
}

/** `delta` is in degrees, clockwise. */
export function rotatePages(delta: number, ids?: number[]): Promise<void> {
  return withTargets(ids, ({ info: { docId } }, pageIds) => pageOp('pages.rotate', { docId, pageIds, delta }));
}

export function duplicatePages(ids?: number[]): Promise<void> {
  return withTargets(ids, async ({ info: { docId } }, pageIds) => {
    const select = selectionToCome(docId);
    const result = await pageOp('pages.duplicate', { docId, pageIds });
    if (result?.inserted?.length) select(result.inserted);
  });
}

/** Reverses the selected pages among their places; with only one selected, the whole document. */
export function reversePages(): Promise<void> {
  return withTargets(undefined, ({ info: { docId } }, pageIds) =>
    pageOp('pages.reverse', pageIds.length > 1 ? { docId, pageIds } : { docId }),
  );
}

export function deletePages(ids?: number[], { ask = true } = {}): Promise<void> {
  return withTargets(ids, (tab, pageIds) => deletePagesOf(tab, pageIds, { ask }));
}

/**
 * For a command that has waited, and must stay with its document whichever is in front by now. Answers the revision of the
 * document without the pages; none when they are still there.
 */
export async function deletePagesOf(tab: DocumentTab, pageIds: number[], { ask }: { ask: boolean }): Promise<number | undefined> {
  const { docId, pages } = tab.info;
  if (pageIds.length >= pages.length) {
    notify('A document needs at least one page. Keep one page or extract the pages instead.');
    return undefined;
  }
  const indices = indicesOf(pages, pageIds);
  if (indices.length < pageIds.length) return undefined;
  if (ask && !(await confirmDelete(indices))) return undefined;
  const select = selectionToCome(docId);
  const result = await pageOp('pages.delete', { docId, pageIds });
  const next = result && (result.pages[indices[0]!] ?? result.pages.at(-1));
  if (next) select([next.id]);
  return result?.revision;
}

/** The new pages have the size of the page before the gap. */
export async function insertBlankAt(at: number, count = 1): Promise<void> {
  const docId = activeTab()?.info.docId;
  if (docId === undefined) return;
  const gap = heldGap(docId, at);
  await inTurn(docId, () => {
    const pages = tabFor(docId)?.info.pages;
    return pages && insertBlankPages(docId, gap(), count, roundedSize(pages[Math.max(0, gap() - 1)]!));
  });
}

export function roundedSize({ width, height }: PageInfo): PageSize {
  return [Math.round(width), Math.round(height)];
}

/** Answers whether they have arrived; they are then selected. */
export async function insertBlankPages(docId: string, at: number, count: number, size: PageSize): Promise<boolean> {
  const select = selectionToCome(docId);
  const result = await pageOp('pages.insertBlank', { docId, at, count, size });
  if (result?.inserted?.length) select(result.inserted);
  return result !== null;
}

export function openInView(docId: string, index: number): void {
  showPage(docId, index);
  useApp.setState({ mode: 'View' });
}
