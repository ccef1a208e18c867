// Gathers evidence from finished calls, and tells the limits that follow from it.
import type { SearchArgs } from '../../../shared/operations/core';
import type { ClientDocument } from '../document/ClientDocument';
import { pageOf, type PendingCall } from '../document/PendingCall';
import { drawsInTime, megapixels, stuckLimit, type LimitContext } from '../limits';
import { DRAWS, isRead, PAGE_READS, READS_EVERY_PAGE } from '../operationClasses';
import { release } from './scouts';

export function limitContext(doc: ClientDocument, pageId: number | undefined): LimitContext {
  if (pageId === undefined) return { bytes: doc.bytes };
  return {
    bytes: doc.bytes,
    page: doc.page(pageId),
    patience: doc.verdicts.patienceWith(pageId),
    evidence: doc.evidence.drawingOf(pageId),
  };
}

export function callLimit(doc: ClientDocument, call: PendingCall): number {
  return stuckLimit(call.method, call.args, limitContext(doc, pageOf(call))) * doc.client.scale;
}

export function knownSafe(doc: ClientDocument, pageId: number, size: number): boolean {
  const evidence = doc.evidence.drawingOf(pageId);
  return evidence !== undefined && drawsInTime(evidence, size, doc.client.scale);
}

/** The ids of the pages that a read of the whole document goes through. A search may name a part of it. */
export function pagesCovered(doc: ClientDocument, { method, args }: PendingCall): number[] {
  const range = method === 'core.search' ? (args.range as SearchArgs['range']) : undefined;
  return doc.pageIds.slice(range?.from, range?.to);
}

export function finished(doc: ClientDocument, call: PendingCall): void {
  const { method, args, pageId, startedAt } = call;
  if (startedAt === undefined) return;
  const ms = performance.now() - startedAt;
  if (isRead(call)) doc.evidence.readTook(ms);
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
