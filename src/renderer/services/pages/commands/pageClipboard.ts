// Copy, cut and paste of pages. The clipboard is the window's own, not the system's, and serves all tabs.
import type { DocumentTab } from '../../../state/types';
import { notify } from '../pageContext';
import { pageOp } from '../pageOp';
import { groupedPlural } from '../pageTexts';
import { indexOf } from '../selection';
import { insertFiles } from './insertFiles';
import { deletePagesOf, withTargets } from './pageCommands';

/** One PDF of the copied pages, in their page order. */
export interface PageClipboard {
  name: string;
  bytes: ArrayBuffer;
  count: number;
}

let clipboard: PageClipboard | null = null;
/** A paste that follows a copy at once must not take the pages of the copy before. */
let lastCopy: Promise<unknown> = Promise.resolve();

export function pageClipboard(): PageClipboard | null {
  return clipboard;
}

/** After a failure the clipboard holds what it held before. */
export function copyPagesToClipboard({ info: { docId }, file }: DocumentTab, pageIds: number[]): Promise<boolean> {
  const copy = pageOp('pages.extract', { docId, pageIds, baseName: file.name }).then(result => {
    const [made] = result?.files ?? [];
    if (made) clipboard = { name: made.name, bytes: made.bytes, count: made.pageCount };
    return made !== undefined;
  });
  lastCopy = copy.catch(() => {});
  return copy;
}

export function notifyCopied(count: number): void {
  notify(`Copied ${groupedPlural(count, 'page')}.`);
}

export function copyPages(ids?: number[]): Promise<void> {
  return withTargets(ids, async (tab, pageIds) => {
    if (await copyPagesToClipboard(tab, pageIds)) notifyCopied(pageIds.length);
  });
}

export function cutPages(ids?: number[]): Promise<void> {
  return withTargets(ids, async (tab, pageIds) => {
    if (pageIds.length >= tab.info.pages.length) return notify('A document needs at least one page. Use Copy instead.');
    if (await copyPagesToClipboard(tab, pageIds)) await deletePagesOf(tab, pageIds, { ask: false });
  });
}

/** Without a gap, behind the last selected page. */
export function pastePages(at?: number): Promise<void> {
  return withTargets(undefined, async ({ info: { docId, pages } }, pageIds) => {
    await lastCopy;
    if (!clipboard) return notify('Copy or cut pages first.');
    await insertFiles(docId, at ?? indexOf(pages, pageIds.at(-1)) + 1, [clipboard]);
  });
}
