// Gathers evidence from finished calls.
import type { ClientDocument } from '../document/ClientDocument';
import { pagesCovered } from '../document/expectations';
import type { PendingCall } from '../document/PendingCall';
import { megapixels } from '../limits';
import { DRAWS, isRead, PAGE_READS, READS_EVERY_PAGE, SAVES } from '../operationClasses';
import { release } from './scouts';

export function finished(doc: ClientDocument, call: PendingCall): void {
  const { method, args, pageId, startedAt } = call;
  if (startedAt === undefined) return;
  const ms = performance.now() - startedAt;
  if (isRead(call) && !SAVES.has(method)) doc.evidence.readTook(ms);
  if (DRAWS.has(method) && pageId !== undefined) drawn(doc, pageId, megapixels(args, doc.page(pageId)), ms);

  const kind = PAGE_READS.get(method);
  if (!kind) return;
  if (pageId !== undefined) doc.evidence.readThrough(pageId, kind);
  else if (READS_EVERY_PAGE.has(method)) {
    for (const id of pagesCovered(doc, call)) if (!doc.verdicts.blocked.has(id)) doc.evidence.readThrough(id, kind);
  }
}

export function drawn(doc: ClientDocument, pageId: number, size: number, ms: number): void {
  if (size <= 0) return;
  doc.evidence.drawn(pageId, size, ms);
  doc.verdicts.acquit(pageId);
  release(doc);
}
