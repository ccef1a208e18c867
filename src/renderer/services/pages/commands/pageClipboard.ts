// Copy, cut and paste of pages. The clipboard is the window's own, not the system's, and serves all tabs.
import type { OpResult } from '../../../../shared/documents';
import { Queue } from '../../../../shared/Queues';
import { followCommand } from '../../../state/commandsUnderWay';
import { activeTab } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { notify } from '../pageContext';
import { pageOp } from '../pageOp';
import { groupedPlural } from '../pageTexts';
import { indexOf, inPageOrder } from '../selection';
import { selectionToCome, targetPages } from '../store';
import { insertFiles } from './insertFiles';
import { heldGap } from './heldGap';
import { deletePagesOf, withTargetsLeft } from './pageCommands';

/** One PDF of the copied pages, in their page order. */
export interface PageClipboard {
  name: string;
  bytes: ArrayBuffer;
  count: number;
  /** Where a cut has taken them from. */
  cut?: CutPages;
}

interface CutPages {
  docId: string;
  pageIds: number[];
  /** The document's revision that the cut has made. */
  revision: number;
  /** The position in the document's history before the paste that has brought them back. */
  pastedAt?: number;
}

let clipboard: PageClipboard | null = null;

export function pageClipboard(): PageClipboard | null {
  return clipboard;
}

/** After a failure the clipboard holds what it held before. */
async function copyPagesToClipboard({ info: { docId }, file }: DocumentTab, pageIds: number[], cut = false): Promise<boolean> {
  const [made] = (await pageOp('pages.extract', { docId, pageIds, baseName: file.name, cut }))?.files ?? [];
  if (made) clipboard = { name: made.name, bytes: made.bytes, count: made.pageCount };
  return made !== undefined;
}

export function notifyCopied(count: number): void {
  notify(`Copied ${groupedPlural(count, 'page')}.`);
}

/** Also pages of different documents are copied and pasted in turn. */
const clipboardCommands = new Queue();

function withClipboard(ids: number[] | undefined, run: (tab: DocumentTab, pageIds: number[]) => Promise<unknown>): Promise<void> {
  return withTargetsLeft(ids, (tab, pageIds) =>
    followCommand(
      tab.info.docId,
      clipboardCommands.run(() => run(tab, pageIds)),
    ),
  );
}

export function copyPages(ids?: number[]): Promise<void> {
  return withClipboard(ids, async (tab, pageIds) => {
    if (pageIds.length && (await copyPagesToClipboard(tab, pageIds))) notifyCopied(pageIds.length);
  });
}

export function cutPages(ids?: number[]): Promise<void> {
  return withClipboard(ids, async (tab, pageIds) => {
    if (pageIds.length >= tab.info.pages.length) return notify('A document needs at least one page. Use Copy instead.');
    if (!pageIds.length || !(await copyPagesToClipboard(tab, pageIds, true))) return;
    const revision = await deletePagesOf(tab, pageIds, { ask: false });
    if (clipboard && revision !== undefined) clipboard.cut = { docId: tab.info.docId, pageIds, revision };
  });
}

/** Only the first paste brings the pages back, unless it was undone; every other one makes copies. */
function isReturning({ pageIds, pastedAt }: CutPages, { journal: { position, steps }, pages }: OpResult): boolean {
  if (pastedAt === undefined) return inPageOrder(pages, pageIds).length === 0;
  return position <= pastedAt && position < steps.length;
}

/** The document with the cut pages in their old places, where nothing has happened since that would have to be undone, too. */
async function withCutUndone({ docId, pageIds, revision }: CutPages, now: OpResult): Promise<OpResult | null> {
  const areBack = ({ pages }: OpResult) => inPageOrder(pages, pageIds).length === pageIds.length;
  if (areBack(now)) return now;
  if (now.revision !== revision) return null;
  const undone = await pageOp('core.undo', { docId });
  if (!undone || areBack(undone)) return undone;
  if (undone.revision !== revision) await pageOp('core.redo', { docId });
  return null;
}

/**
 * A cut and a paste with nothing in between are a move: the same pages come back, and with them all that leads to them and from
 * them. Answers false when that can't be.
 */
async function moveCutPages(cut: CutPages, now: OpResult, at: number): Promise<boolean> {
  const { docId, pageIds } = cut;
  const select = selectionToCome(docId);
  const follower = now.pages[at]?.id;
  const restored = await withCutUndone(cut, now);
  if (!restored) return false;
  const before = follower === undefined ? restored.pages.length : indexOf(restored.pages, follower);
  if (await pageOp('pages.move', { docId, pageIds, before })) select(pageIds);
  cut.pastedAt = restored.journal.position;
  return true;
}

/** Without a gap, behind the last selected page; when a cut has just taken those, behind the page that it has left selected. */
export function pastePages(at?: number): Promise<void> {
  const docId = activeTab()?.info.docId;
  const chosen = at === undefined || !docId ? undefined : heldGap(docId, at);
  return withClipboard(undefined, async (tab, pageIds) => {
    if (!clipboard) return notify('Copy or cut pages first.');
    const { docId, pages } = tab.info;
    const gap = chosen?.() ?? indexOf(pages, pageIds.at(-1) ?? targetPages(tab).at(-1)) + 1;
    const { cut } = clipboard;
    const now = cut?.docId === docId ? await pageOp('core.history', { docId }) : null;
    if (!cut || !now || !isReturning(cut, now)) return insertFiles(docId, gap, [clipboard]);
    if (await moveCutPages(cut, now, gap)) return;
    if (await insertFiles(docId, gap, [clipboard], { returning: true })) cut.pastedAt = now.journal.position;
  });
}
