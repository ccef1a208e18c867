// Builds a twin: a fresh worker that opens the document's first bytes, makes every change again, and is checked at each step.
import { opResultOf, type DocumentInfo } from '../../../shared/documents';
import type { OpenArgs } from '../../../shared/operations/core';
import type { ClientDocument } from '../document/ClientDocument';
import { sameSummary, summary, type LogEntry } from '../document/ReplayLog';
import { originalBytes } from '../document/sources';
import { OTHER_LIMIT, stuckLimit } from '../limits';
import { HelperChannel } from '../workers/HelperChannel';
import type { Bytes } from '../workers/Bytes';

export async function twin(doc: ClientDocument): Promise<HelperChannel | 'no file' | 'different'> {
  const bytes = await originalBytes(doc).catch(() => undefined); // there may be no memory for a copy
  if (!bytes || doc.isOver || !doc.log.complete) return 'no file';
  const channel = new HelperChannel(doc.client);
  doc.handOver.twins.add(channel);
  const same = await replay(doc, channel, bytes).catch(() => false);
  doc.handOver.twins.delete(channel);
  if (same && !channel.ended) return channel;
  channel.end();
  return 'different';
}

/** Makes the twin the document's worker. */
export function promote(doc: ClientDocument, channel: HelperChannel): void {
  doc.adopt(channel.promote());
  doc.log.doubtfulTransaction = false; // the twin has left that change out
}

async function replay(doc: ClientDocument, channel: HelperChannel, bytes: Bytes): Promise<boolean> {
  const entries = [...doc.log.entries];
  if (!(await opensAlike(doc, channel, bytes))) return false;
  // A change must meet the fonts that it met the first time, and none that came later: it would choose others.
  const untold = [...doc.workerState];
  const tellUpTo = async (place: number) => {
    while (untold[0] && untold[0].place <= place) {
      const { method, args } = untold.shift()!;
      await channel.call(method, args, OTHER_LIMIT).catch(() => {});
    }
  };
  // Nor may a change run into a page that it was kept from, or miss one that it went through.
  let told = `${doc.open.restore?.blocked ?? ''}`;
  const tellBlocked = async (pageIds: number[]) => {
    if (`${pageIds}` === told) return;
    told = `${pageIds}`;
    await channel.call('core.setBlockedPages', { docId: doc.docId, pageIds }, OTHER_LIMIT);
  };
  for (const [place, entry] of entries.entries()) {
    await tellUpTo(place);
    if (entry.blocked) await tellBlocked(entry.blocked);
    if (!entry.cancelled && !(await endsAlike(channel, entry))) return false;
  }
  await tellUpTo(Infinity);
  await tellBlocked([...doc.verdicts.blocked]);
  return true;
}

async function opensAlike(doc: ClientDocument, channel: HelperChannel, bytes: Bytes): Promise<boolean> {
  // Left to read in idle time, the twin would meet damage at a moment of its own, and its revisions would be off by one.
  const restore = { ...doc.open.restore, revision: doc.log.startRevision };
  const args = { ...doc.open, bytes, readWhole: true, restore } satisfies OpenArgs;
  const { result } = await channel.call('core.open', args, stuckLimit('core.open', args, { bytes: doc.bytes }), {
    transfer: [bytes],
  });
  return (result as DocumentInfo).pages.map(page => page.id).join() === doc.known.openPages.join();
}

async function endsAlike(channel: HelperChannel, { method, args = {}, chance, after, failed }: LogEntry): Promise<boolean> {
  const answer = await channel.call(method, args, OTHER_LIMIT, { chance }).catch(() => undefined);
  if (!answer) return failed === true && !channel.ended;
  if (failed) return false;
  if (!after) return true;
  const op = opResultOf(answer.result);
  return op !== undefined && sameSummary(summary(op), after);
}
