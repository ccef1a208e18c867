// Moves a document to a twin while its worker sits in a slow read, so that the user can go on working.
import type { SnapshotArgs } from '../../../shared/engineOperations';
import { CANCELLED } from '../../../shared/errorCodes';
import { fail } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import { inOrder, pageOf, type PendingCall } from '../document/PendingCall';
import { HANDOVER_FROM_SAVE, handoverAfter } from '../limits';
import { DRAWS, isRead, PAGE_READS, SAVES } from '../operationClasses';
import { dispatch } from '../scouts/dispatch';
import type { HelperChannel } from '../workers/HelperChannel';
import { Leftover } from './Leftover';
import { promote, twin } from './twin';

export function shouldHandOver(doc: ClientDocument, slow: PendingCall, silence: number): boolean {
  if (doc.life !== 'open' || doc.handOver.underWay || !doc.replayable) return false;
  if (slow.internal || !isRead(slow)) return false;
  const { scale } = doc.client;
  const patience = isPlainSave(slow) ? HANDOVER_FROM_SAVE * scale : handoverAfter(doc.evidence.slowestRead, scale);
  return silence >= patience && waitsBehind(doc, slow);
}

/** A snapshot with unsent changes leaves traces in its worker. */
const isPlainSave = ({ method, args }: PendingCall) => SAVES.has(method) && !(args as Partial<SnapshotArgs>).unsent?.length;

/** Other reads of the slow page would be no quicker in a twin. */
function waitsBehind(doc: ClientDocument, slow: PendingCall): boolean {
  const readsSlowPage = (call: PendingCall) => isRead(call) && call.pageId !== undefined && call.pageId === pageOf(slow);
  return [...doc.posted].some(call => call !== slow && !readsSlowPage(call));
}

export async function handOver(doc: ClientDocument, slow: PendingCall): Promise<void> {
  const { generation } = doc;
  doc.handOver.underWay = true;
  const channel = await twin(doc);
  doc.handOver.underWay = false;
  if (channel === 'no file') return;
  if (channel === 'different') return doc.log.giveUp();
  const stillNeeded = doc.generation === generation && doc.running === slow && doc.life === 'open';
  if (stillNeeded) moveTo(doc, channel, slow);
  else channel.end();
}

function moveTo(doc: ClientDocument, channel: HelperChannel, slow: PendingCall): void {
  const moved = inOrder(doc.posted).filter(call => call !== slow);
  doc.handOver.leftovers.add(new Leftover(doc, slow, moved));
  if (slow.pageId !== undefined && (DRAWS.has(slow.method) || PAGE_READS.has(slow.method))) doc.verdicts.suspect(slow.pageId);
  promote(doc, channel);
  for (const call of moved) {
    if (call.cancelled) fail(doc, call, new Error(CANCELLED));
    else dispatch(doc, call);
  }
  const nothingLost = { identical: true, undoLost: false, notApplied: [] };
  doc.client.emit({ type: 'restarted', ...doc.now(), ...nothingLost, method: slow.method, pageId: pageOf(slow) });
}
