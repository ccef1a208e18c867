// Tries a page in a scout before the document's own worker runs it. Only a scout that hangs or breaks blocks the page.
import type { ClientDocument } from '../document/ClientDocument';
import { knownSafe, limitContext } from '../document/expectations';
import { dropResult, pageOf, type PendingCall } from '../document/PendingCall';
import { stuckLimit } from '../limits';
import { DRAWS, PAGE_READS, type Args } from '../operationClasses';
import { HelperTrouble, type HelperAnswer } from '../workers/HelperChannel';
import { block } from './blockedPages';
import { drawn } from './evidence';
import { scoutFor } from './scouts';

export const PROBE_MEGAPIXELS = 0.05;

/** The kind of check for drawings. A read's kind is the operation that stands for it. */
export const DRAW = 'draw';

export function checkUnderWay(doc: ClientDocument, kind: string, pageId: number): Promise<void> | undefined {
  return doc.scouting.checks.get(`${kind}:${pageId}`);
}

/** Checks a drawing of `size` megapixels. */
export async function vouch(doc: ClientDocument, pageId: number, size: number): Promise<void> {
  const decided = () => doc.life === 'closed' || doc.verdicts.blocked.has(pageId) || knownSafe(doc, pageId, size);
  // Another check may have been for a smaller drawing.
  while (checkUnderWay(doc, DRAW, pageId)) {
    await checkUnderWay(doc, DRAW, pageId);
    if (decided()) return;
  }
  await share(doc, DRAW, pageId, async () => {
    await leftoverEnded(doc, call => DRAWS.has(call.method) && call.pageId === pageId);
    const steps = size > 2 * PROBE_MEGAPIXELS ? [PROBE_MEGAPIXELS, size] : [size];
    for (const step of steps) {
      if (decided() || !(await drawInScout(doc, pageId, step))) return;
    }
  });
}

export async function vouchRead(doc: ClientDocument, pageId: number, kind: string): Promise<void> {
  const underWay = checkUnderWay(doc, kind, pageId);
  if (underWay) return underWay;
  await share(doc, kind, pageId, async () => {
    await leftoverEnded(doc, call => PAGE_READS.get(call.method) === kind && pageOf(call) === pageId);
    if (doc.verdicts.blocked.has(pageId) || doc.evidence.wasRead(pageId, kind)) return;
    if (await tryInScout(doc, pageId, kind, {})) doc.evidence.readThrough(pageId, kind);
  });
}

function share(doc: ClientDocument, kind: string, pageId: number, check: () => Promise<void>): Promise<void> {
  const key = `${kind}:${pageId}`;
  const done = check()
    .catch(() => {}) // no memory for a scout's copy, say: the call then goes on unchecked
    .finally(() => doc.scouting.checks.delete(key));
  doc.scouting.checks.set(key, done);
  return done;
}

/** An old worker that is doing the very thing already is as good as a scout. */
async function leftoverEnded(doc: ClientDocument, does: (call: PendingCall) => boolean): Promise<void> {
  await [...doc.handOver.leftovers].find(leftover => does(leftover.call))?.over;
}

async function drawInScout(doc: ClientDocument, pageId: number, size: number): Promise<boolean> {
  const page = doc.page(pageId);
  if (!page) return false;
  const scale = Math.sqrt((size * 1e6) / Math.max(1, page.width * page.height));
  const answer = await tryInScout(doc, pageId, 'core.render', { scale, cache: false });
  if (!answer) return false;
  dropResult(answer.result);
  drawn(doc, pageId, size, answer.ms);
  return true;
}

async function tryInScout(doc: ClientDocument, pageId: number, method: string, args: Args): Promise<HelperAnswer | undefined> {
  const scout = await scoutFor(doc, pageId);
  try {
    return await scout?.run(method, pageId, args, stuckLimit(method, args, limitContext(doc, pageId)));
  } catch (error) {
    if (error instanceof HelperTrouble) block(doc, pageId, method);
    else if (scout?.felled && !doc.verdicts.blocked.has(pageId)) return tryInScout(doc, pageId, method, args);
    return undefined;
  }
}
