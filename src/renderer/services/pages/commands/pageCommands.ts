// The commands on the pages of a document, without one of that in front. Without ids they act on the pages that show as selected.
import type { PageInfo } from '../../../../shared/documents';
import type { PageSize } from '../../../../shared/operations/pages';
import { pageCountText } from '../../../../shared/plural';
import type { Turn } from '../../../state/DocumentQueue';
import { queueOf } from '../../../state/engine';
import { activeTab, showPage, tabFor, useApp } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { speak } from '../../../state/ui';
import { toast } from '../../../state/ui';
import { pageOp } from '../pageOp';
import { confirmDelete } from '../questions';
import { indicesOf, inPageOrder } from '../selection';
import { bringIntoSight } from '../sight';
import { selectionToCome, targetPages } from '../store';
import { heldGap } from './heldGap';

type Command = (tab: DocumentTab, pageIds: number[], turn: Turn) => unknown;

/**
 * Runs after what was asked of the document earlier, with its tab as it is by then and those of the pages that it still has. Nothing
 * is done to pages out of sight.
 */
export async function withTargetsLeft(ids: number[] | undefined, docId: string | null | undefined, run: Command): Promise<void> {
  const chosen = chooseTargets(ids, docId);
  await chosen?.queue.changeAll(turn => {
    const now = chosen.now();
    return now && run(now.tab, now.pageIds, turn);
  });
}

/** Without a document, the one in front is meant. */
function chooseTargets(ids: number[] | undefined, docId = useApp.getState().activeId) {
  const tab = tabFor(docId);
  if (!docId || !tab) return undefined;
  let pageIds = ids ?? targetPages(tab);
  if (!pageIds.length) return undefined;
  bringIntoSight(docId, pageIds);
  const queue = queueOf(docId);
  if (!ids && queue.hasWaitingKey) {
    const chooseAgain = () => void (pageIds = targetPages(tabFor(docId) ?? tab));
    queue.follow(chooseAgain).catch(() => {}); // the command fails with it
  }
  const now = () => {
    const left = tabFor(docId);
    return left && { tab: left, pageIds: inPageOrder(left.info.pages, pageIds) };
  };
  return { queue, now };
}

/** The same for commands that are nothing without pages. */
function withTargets(ids: number[] | undefined, docId: string | undefined, run: Command): Promise<void> {
  return withTargetsLeft(ids, docId, (tab, pageIds, turn) => (pageIds.length ? run(tab, pageIds, turn) : undefined));
}

/** `delta` is in degrees, clockwise. */
export function rotatePages(delta: number, ids?: number[], inDocument?: string): Promise<void> {
  return withTargets(ids, inDocument, async ({ info: { docId } }, pageIds, turn) => {
    const result = await pageOp('pages.rotate', { docId, pageIds, delta }, { turn });
    if (result) speak(`${pageCountText(pageIds.length)} rotated ${delta > 0 ? 'right' : 'left'}`);
  });
}

export function duplicatePages(ids?: number[], inDocument?: string): Promise<void> {
  return withTargets(ids, inDocument, async ({ info: { docId } }, pageIds, turn) => {
    const select = selectionToCome(docId);
    const result = await pageOp('pages.duplicate', { docId, pageIds }, { turn });
    if (result?.inserted?.length) select(result.inserted);
  });
}

/** Reverses the selected pages among their places; with only one selected, the whole document. */
export function reversePages(): Promise<void> {
  return withTargets(undefined, undefined, async ({ info: { docId } }, pageIds, turn) => {
    if (await pageOp('pages.reverse', pageIds.length > 1 ? { docId, pageIds } : { docId }, { turn })) speak('Pages reversed');
  });
}

/** After a question, which keeps nobody waiting. It isn't asked over another document, whose pages it would seem to mean. */
export async function deletePages(ids?: number[]): Promise<void> {
  const chosen = chooseTargets(ids);
  await chosen?.queue.follow(async () => {
    const now = chosen.now();
    const docId = now?.tab.info.docId;
    if (!now || docId !== useApp.getState().activeId) return;
    const indices = deletable(now.tab, now.pageIds);
    if (indices.length && (await confirmDelete(docId, indices))) await removePages(now.tab, now.pageIds);
  });
}

/** The positions of the pages; none when the document would be left without any, which is told. */
function deletable({ info: { pages } }: DocumentTab, pageIds: number[]): number[] {
  if (pageIds.length < pages.length) return indicesOf(pages, pageIds);
  toast('A document needs at least one page. Keep one page or extract the pages instead.');
  return [];
}

/** Answers the revision of the document without the pages; none when they are still there. */
export async function removePages(
  { info }: DocumentTab,
  pageIds: number[],
  turn?: Turn,
  select = selectionToCome(info.docId),
): Promise<number | undefined> {
  const { docId } = info;
  const [first] = indicesOf(info.pages, pageIds);
  const result = await pageOp('pages.delete', { docId, pageIds }, { turn });
  const next = result && (result.pages[first!] ?? result.pages.at(-1));
  if (next) select([next.id]);
  return result?.revision;
}

/** The new pages have the size of the page before the gap. */
export async function insertBlankAt(at: number, count = 1): Promise<void> {
  const docId = activeTab()?.info.docId;
  if (docId === undefined) return;
  const gap = heldGap(docId, at);
  await queueOf(docId).changeAll(turn => {
    const pages = tabFor(docId)?.info.pages;
    return pages && insertBlankPages(docId, gap(), count, roundedSize(pages[Math.max(0, gap() - 1)]!), turn);
  });
}

export function roundedSize({ width, height }: PageInfo): PageSize {
  return [Math.round(width), Math.round(height)];
}

/** Answers whether they have arrived; they are then selected. */
export async function insertBlankPages(docId: string, at: number, count: number, size: PageSize, turn?: Turn): Promise<boolean> {
  const select = selectionToCome(docId);
  const result = await pageOp('pages.insertBlank', { docId, at, count, size }, { turn });
  if (result?.inserted?.length) select(result.inserted);
  return result !== null;
}

export function openInView(docId: string, index: number): void {
  showPage(docId, index);
  useApp.setState({ mode: 'View' });
}
