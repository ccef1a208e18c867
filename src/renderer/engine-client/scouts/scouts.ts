// Finds or starts a scout for a page, and ends those that are no longer needed.
import { ask } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import { isRisky } from '../document/expectations';
import { bytesWith, holds, keptBytesWith } from '../document/sources';
import { SCOUT_PATIENCE } from '../limits';
import type { ReopenSource } from '../workers/ReopenSource';
import { Scout } from '../workers/Scout';

const MAX_SCOUTS = 2;

/** A scout that holds the page as it is now. Requests take turns, so that a screenful of pages shares one snapshot. */
export function scoutFor(doc: ClientDocument, pageId: number): Promise<Scout | undefined> {
  return doc.scouting.requests.run(() => findOrStart(doc, pageId));
}

async function findOrStart(doc: ClientDocument, pageId: number): Promise<Scout | undefined> {
  const fitting = () => livingScouts(doc).filter(scout => holds(doc, scout, pageId) && !doc.isOver);
  // To open another takes longer than most pages.
  if (fitting().length) await Promise.race(fitting().map(scout => scout.free(SCOUT_PATIENCE * doc.client.scale)));
  const [leastBusy] = fitting().sort((a, b) => a.busy - b.busy);
  if (leastBusy?.busy === 0 || doc.isOver) return leastBusy;
  if (doc.scouting.scouts.size >= MAX_SCOUTS) {
    const outdated = leastBusy ? undefined : livingScouts(doc).find(scout => !scout.busy);
    if (!outdated) return leastBusy;
    outdated.end();
  }
  const source = (await bytesWith(doc, pageId)) ?? (await snapshotWith(doc, pageId));
  return source && !doc.isOver ? startScout(doc, source) : undefined;
}

/** Nobody watches one that is kept, so it may have broken unseen. */
function livingScouts({ scouting }: ClientDocument): Scout[] {
  for (const scout of scouting.scouts) if (scout.ended) scout.end();
  return [...scouting.scouts];
}

/**
 * While unsaved work can't be replayed, one scout is kept for the next page that nobody has seen: to start it only then would
 * take seconds in a large file. One that breaks is not replaced until there are newer bytes.
 */
export async function keepScout(doc: ClientDocument): Promise<void> {
  const unseen = doc.pageIds.filter(pageId => !doc.evidence.drawingOf(pageId) && !doc.verdicts.blocked.has(pageId));
  const isNeeded = doc.life === 'open' && isRisky(doc) && unseen.length > 0;
  const scouts = livingScouts(doc);
  const fitting = isNeeded ? scouts.find(scout => unseen.some(pageId => holds(doc, scout, pageId))) : undefined;
  for (const scout of scouts) scout.kept = scout === fitting;
  if (scouts.length) doc.client.watch(); // over those that are no longer kept

  const { copy, savedRevision } = doc.known;
  const newest = `${copy?.revision} ${savedRevision}`;
  if (!isNeeded || fitting || doc.transaction || doc.scouting.startedAheadOf === newest) return;
  doc.scouting.startedAheadOf = newest;
  await doc.scouting.requests.run(async () => {
    if (doc.isOver || livingScouts(doc).length) return;
    // Of all, the page that has stood longest is the likeliest to be in bytes that are at hand.
    const [pageId] = unseen.toSorted((a, b) => (doc.changedAt.get(a) ?? 0) - (doc.changedAt.get(b) ?? 0) || a - b);
    const source = await bytesWith(doc, pageId!);
    if (source && doc.life === 'open') startScout(doc, source).kept = true;
  });
}

async function snapshotWith(doc: ClientDocument, pageId: number): Promise<ReopenSource | undefined> {
  await takeSnapshot(doc);
  return keptBytesWith(doc, pageId);
}

async function takeSnapshot(doc: ClientDocument): Promise<void> {
  const snapshotIsFatal = doc.restart.fatalReads.refusalOf({ method: 'core.snapshot', args: {} });
  if (!doc.isServed || doc.transaction || snapshotIsFatal) return;
  await ask(doc, 'core.snapshot').catch(() => {}); // its answer becomes the kept copy
}

/** For a call that may end the document's worker, and that no scout tries first: a reopen then costs the history alone. */
export async function keepUnsavedWork(doc: ClientDocument): Promise<void> {
  if (isRisky(doc) && doc.known.copy?.revision !== doc.revision) await takeSnapshot(doc);
}

function startScout(doc: ClientDocument, source: ReopenSource): Scout {
  const { client, scouting } = doc;
  const scout = new Scout(client, `${doc.docId}-helper-${client.nextId()}`, source, ended => scouting.scouts.delete(ended));
  scouting.scouts.add(scout);
  client.watch();
  return scout;
}

/** Once every page is known, frees what was kept for trying pages. */
export function release(doc: ClientDocument): void {
  const { copy } = doc.known;
  // Work that neither a replay nor the file can bring back lives on in the copy alone.
  const spare = copy && (doc.replayable || copy.revision <= (doc.known.savedRevision ?? 0));
  const dropsCopy = spare && copy.bytes.byteLength > doc.client.keepBytesUpTo;
  if (!dropsCopy && !doc.scouting.scouts.size) return;
  if (!doc.pages.every(({ id }) => doc.evidence.drawingOf(id) || doc.verdicts.blocked.has(id))) return;
  if (dropsCopy) doc.known.dropCopy();
  for (const scout of doc.scouting.scouts) if (!scout.busy) scout.end();
}
