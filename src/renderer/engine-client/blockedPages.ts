// Pages that were given up on: the worker refuses to run them, until the user asks for another try.
import { FIRST, request2 } from './calls';
import type { ClientDocument } from './ClientDocument';
import type { PendingCall } from './PendingCall';

const MAX_PATIENCE = 8;

/** Answers whether the page is newly blocked. */
export function block(doc: ClientDocument, pageId: number | undefined): boolean {
  if (pageId === undefined || doc.blocked.has(pageId) || !doc.page(pageId)) return false;
  doc.blocked.add(pageId);
  doc.suspect.add(pageId);
  for (const { id } of doc.pages) doc.knownPages.add(id);
  tellBlocked(doc);
  announce(doc);
  return true;
}

/** A worker yet to come is told when it takes the document. */
export function tellBlocked(doc: ClientDocument): void {
  if (!doc.restarting && !doc.lost && !doc.blockedListIsFatal) void sendBlocked(doc);
}

/** Always first, so that no older list overtakes a newer one. */
async function sendBlocked(doc: ClientDocument): Promise<void> {
  await request2(doc, 'core.setBlockedPages', { pageIds: [...doc.blocked] }, FIRST).catch(() => {});
}

/** A copy of a blocked page would hang just the same, so new pages are compared with the blocked ones. */
export function grown(doc: ClientDocument): void {
  if (!doc.blocked.size || doc.restarting || doc.closed) return;
  const newPages = doc.pages.filter(({ id }) => !doc.knownPages.has(id));
  for (const { id } of newPages) doc.knownPages.add(id);
  if (!newPages.length) return;
  const comparing = blockAlike(doc).finally(() => {
    if (doc.comparing === comparing) doc.comparing = undefined;
  });
  doc.comparing = comparing;
}

async function blockAlike(doc: ClientDocument): Promise<void> {
  const alike = await request2<number[]>(doc, 'core.blockedLike', {}, FIRST).catch(() => []);
  const more = alike.filter(pageId => !doc.blocked.has(pageId));
  if (!more.length) return;
  for (const pageId of more) doc.blocked.add(pageId);
  tellBlocked(doc);
  announce(doc);
}

export async function retryPage(doc: ClientDocument, pageId: number): Promise<void> {
  while (doc.restarting && doc.blocked.has(pageId)) await doc.reopened;
  if (doc.closed || doc.lost || !doc.blocked.delete(pageId)) return;
  doc.patience.set(pageId, Math.min(2 * (doc.patience.get(pageId) ?? 1), MAX_PATIENCE));
  doc.suspect.add(pageId);
  await sendBlocked(doc);
  announce(doc);
}

/** Tells the window which blocked pages a call has left out. */
export function announceSkipped({ doc, method, internal }: PendingCall, pages: number[] = []): void {
  if (!internal && pages.length) doc.client.emit({ type: 'skipped', docId: doc.docId, method, pages });
}

function announce(doc: ClientDocument): void {
  if (!doc.closed) doc.client.emit({ type: 'blocked', docId: doc.docId, pages: [...doc.blocked] });
}
