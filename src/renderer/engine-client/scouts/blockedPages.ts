// Pages that were given up on: the worker refuses to run them, until the user asks for another try.
import { FIRST, ask } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import type { PendingCall } from '../document/PendingCall';
import { PageNotEditableError, PageNotShownError } from '../errors';
import { FOR_EDITING } from '../operationClasses';

/** Gives up on the page that an operation hung on or broke at. Answers whether the page is newly blocked. */
export function block(doc: ClientDocument, pageId: number | undefined, method: string): boolean {
  if (pageId === undefined || doc.verdicts.blocked.has(pageId) || !doc.page(pageId)) return false;
  if (FOR_EDITING.has(method) && doc.evidence.drawingOf(pageId)) {
    doc.verdicts.closeToEditing(pageId);
    return false;
  }
  doc.verdicts.block(pageId);
  doc.verdicts.suspect(pageId);
  doc.verdicts.meet(doc.pageIds);
  tellBlocked(doc);
  announce(doc);
  return true;
}

/** Why the call need not be tried on its page, once that was given up on. */
export function refusalOf({ verdicts }: ClientDocument, { method, pageId }: PendingCall): PageNotShownError | undefined {
  if (pageId === undefined) return undefined;
  if (verdicts.blocked.has(pageId)) return new PageNotShownError('too-complex', pageId);
  return FOR_EDITING.has(method) && verdicts.isClosedToEditing(pageId) ? new PageNotEditableError(pageId) : undefined;
}

/** A worker yet to come is told when it takes the document. */
export function tellBlocked(doc: ClientDocument): void {
  if (doc.isServed && doc.verdicts.canBeTold) void sendBlocked(doc);
}

/** Always first, so that no older list overtakes a newer one. */
async function sendBlocked(doc: ClientDocument): Promise<void> {
  await ask(doc, 'core.setBlockedPages', { pageIds: [...doc.verdicts.blocked] }, FIRST).catch(() => {});
}

/** A copy of a blocked page would hang just the same, so new pages are compared with the blocked ones. */
export function grown(doc: ClientDocument): void {
  if (!doc.verdicts.blocked.size || !doc.isServed) return;
  if (!doc.verdicts.meet(doc.pageIds)) return;
  const comparing = blockAlike(doc).finally(() => {
    if (doc.scouting.comparing === comparing) doc.scouting.comparing = undefined;
  });
  doc.scouting.comparing = comparing;
}

async function blockAlike(doc: ClientDocument): Promise<void> {
  const alike = await ask<number[]>(doc, 'core.blockedLike', {}, FIRST).catch(() => []);
  const more = alike.filter(pageId => !doc.verdicts.blocked.has(pageId));
  if (!more.length) return;
  for (const pageId of more) doc.verdicts.block(pageId);
  tellBlocked(doc);
  announce(doc);
}

export async function retryPage(doc: ClientDocument, pageId: number): Promise<void> {
  while (doc.life === 'reopening' && doc.verdicts.blocked.has(pageId)) await doc.restart.reopened;
  if (doc.isOver || !doc.verdicts.grantAnotherTry(pageId)) return;
  await sendBlocked(doc);
  announce(doc);
}

/** Tells the window which blocked pages a call has left out. */
export function announceSkipped(doc: ClientDocument, { method, internal }: PendingCall, pages: number[] = []): void {
  if (!internal && pages.length) doc.client.emit({ type: 'skipped', docId: doc.docId, method, pages });
}

function announce(doc: ClientDocument): void {
  if (doc.life !== 'closed') doc.client.emit({ type: 'blocked', docId: doc.docId, pages: [...doc.verdicts.blocked] });
}
