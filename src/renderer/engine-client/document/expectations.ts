// What to expect of a call: how long it may take, which pages it goes through, and what it puts at risk.
import type { SearchArgs } from '../../../shared/operations/core';
import { drawsInTime, stuckLimit, type LimitContext } from '../limits';
import { isChange } from '../operationClasses';
import type { ClientDocument } from './ClientDocument';
import { pageOf, type PendingCall } from './PendingCall';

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

/**
 * Whether losing the worker now would cost work that no twin could bring back.
 * What is saved lies in the file, which only a document with a source can read again.
 */
export function isRisky(doc: ClientDocument): boolean {
  const posted = [...doc.posted];
  const lacksChanges = doc.dirty || (!doc.source && doc.log.entries.length > 0);
  const toLose = lacksChanges || doc.transaction || posted.some(isChange);
  return toLose && (!doc.replayable || posted.some(call => call.flips));
}
