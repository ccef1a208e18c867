// Copy, cut and paste of pages. The clipboard is the window's own, not the system's, and serves all tabs.
import type { OpResult } from '../../../../shared/documents';
import type { Turn } from '../../../state/DocumentQueue';
import { useApp } from '../../../state/store';
import type { DocumentTab } from '../../../state/types';
import { toast } from '../../../state/ui';
import { pageOp } from '../pageOp';
import { groupedPlural } from '../pageTexts';
import { indexOf, inPageOrder } from '../selection';
import { selectionToCome, targetPages } from '../store';
import { insertFiles } from './insertFiles';
import { heldGap } from './heldGap';
import { removePages, withTargetsLeft } from './pageCommands';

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
async function copyPagesToClipboard({ info: { docId }, file }: DocumentTab, pageIds: number[], turn: Turn, cut = false) {
  const [made] = (await pageOp('pages.extract', { docId, pageIds, baseName: file.name, cut }, { turn }))?.files ?? [];
  if (made) clipboard = { name: made.name, bytes: made.bytes, count: made.pageCount };
  return made !== undefined;
}

export function notifyCopied(count: number): void {
  toast(`Copied ${groupedPlural(count, 'page')}.`);
}

/** In the order of those who have asked for the clipboard, which is one for all documents. */
interface Place {
  whenFirst: Promise<unknown>;
  leave(): void;
}
let whenAllHaveLeft: Promise<unknown> = Promise.resolve();
/** Of the key that is acting right now. */
let placeOfKey: Place | undefined;

function takePlace(): Place {
  const whenFirst = whenAllHaveLeft;
  let leave!: () => void;
  const left = new Promise<void>(resolve => (leave = resolve));
  whenAllHaveLeft = whenFirst.then(() => left);
  return { whenFirst, leave };
}

/** For a key that may have to wait: what it then does with the clipboard comes before what others ask of that meanwhile. */
export function placeForKey(): (act: () => void) => void {
  const place = takePlace();
  return act => {
    placeOfKey = place;
    try {
      act();
    } finally {
      if (placeOfKey) place.leave();
      placeOfKey = undefined;
    }
  };
}

/** `select` is for what it leaves selected. */
type ClipboardCommand = (tab: DocumentTab, pageIds: number[], turn: Turn, select: (ids: number[]) => void) => Promise<unknown>;

function withClipboard(ids: number[] | undefined, docId: string | null | undefined, run: ClipboardCommand): Promise<void> {
  const place = placeOfKey ?? takePlace();
  placeOfKey = undefined;
  const runInPlace = async (tab: DocumentTab, pageIds: number[], turn: Turn) => {
    const select = selectionToCome(tab.info.docId);
    await place.whenFirst;
    await run(tab, pageIds, turn, select);
  };
  return withTargetsLeft(ids, docId, runInPlace).finally(place.leave);
}

export function copyPages(ids?: number[], inDocument?: string): Promise<void> {
  return withClipboard(ids, inDocument, async (tab, pageIds, turn) => {
    if (pageIds.length && (await copyPagesToClipboard(tab, pageIds, turn))) notifyCopied(pageIds.length);
  });
}

export function cutPages(ids?: number[], inDocument?: string): Promise<void> {
  return withClipboard(ids, inDocument, async (tab, pageIds, turn, select) => {
    if (pageIds.length >= tab.info.pages.length) return toast('A document needs at least one page. Use Copy instead.');
    if (!pageIds.length || !(await copyPagesToClipboard(tab, pageIds, turn, true))) return;
    const revision = await removePages(tab, pageIds, turn, select);
    if (clipboard && revision !== undefined) clipboard.cut = { docId: tab.info.docId, pageIds, revision };
  });
}

/** Only the first paste brings the pages back, unless it was undone; every other one makes copies. */
function isReturning({ pageIds, pastedAt }: CutPages, { journal: { position, steps }, pages }: OpResult): boolean {
  if (pastedAt === undefined) return inPageOrder(pages, pageIds).length === 0;
  return position <= pastedAt && position < steps.length;
}

/** The document with the cut pages in their old places, where nothing has happened since that would have to be undone, too. */
async function withCutUndone({ docId, pageIds, revision }: CutPages, now: OpResult, turn: Turn): Promise<OpResult | null> {
  const areBack = ({ pages }: OpResult) => inPageOrder(pages, pageIds).length === pageIds.length;
  if (areBack(now)) return now;
  if (now.revision !== revision) return null;
  const undone = await pageOp('core.undo', { docId }, { turn });
  if (!undone || areBack(undone)) return undone;
  if (undone.revision !== revision) await pageOp('core.redo', { docId }, { turn });
  return null;
}

/**
 * A cut and a paste with nothing in between are a move: the same pages come back, and with them all that leads to them and from
 * them. Answers false when that can't be.
 */
async function moveCutPages(
  cut: CutPages,
  now: OpResult,
  at: number,
  turn: Turn,
  select: (ids: number[]) => void,
): Promise<boolean> {
  const { docId, pageIds } = cut;
  const follower = now.pages[at]?.id;
  const restored = await withCutUndone(cut, now, turn);
  if (!restored) return false;
  const before = follower === undefined ? restored.pages.length : indexOf(restored.pages, follower);
  if (await pageOp('pages.move', { docId, pageIds, before }, { turn })) select(pageIds);
  cut.pastedAt = restored.journal.position;
  return true;
}

/** Without a gap, behind the last selected page; when a cut has just taken those, behind the page that it has left selected. */
export function pastePages(at?: number, inDocument = useApp.getState().activeId, selected?: number[]): Promise<void> {
  const chosen = at === undefined || !inDocument ? undefined : heldGap(inDocument, at);
  return withClipboard(selected, inDocument, async (tab, pageIds, turn, select) => {
    if (!clipboard) return toast('Copy or cut pages first.');
    const { docId, pages } = tab.info;
    const gap = chosen?.() ?? indexOf(pages, pageIds.at(-1) ?? targetPages(tab).at(-1)) + 1;
    const { cut } = clipboard;
    const now = cut?.docId === docId ? await pageOp('core.history', { docId }, { turn }) : null;
    if (!cut || !now || !isReturning(cut, now)) return insertFiles(docId, gap, [clipboard], { turn, select });
    if (await moveCutPages(cut, now, gap, turn, select)) return;
    if (await insertFiles(docId, gap, [clipboard], { returning: true, turn, select })) cut.pastedAt = now.journal.position;
  });
}
