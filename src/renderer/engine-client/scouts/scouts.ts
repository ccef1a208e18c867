// Finds or starts a scout for a page, and ends those that are no longer needed.
import { ask } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import { bytesWith, holds, keptBytesWith } from '../document/sources';
import type { ReopenSource } from '../workers/ReopenSource';
import { Scout } from '../workers/Scout';

const MAX_SCOUTS = 2;

/** A scout that holds the page as it is now. Requests take turns, so that a screenful of pages shares one snapshot. */
export function scoutFor(doc: ClientDocument, pageId: number): Promise<Scout | undefined> {
  return doc.scouting.requests.run(() => findOrStart(doc, pageId));
}

async function findOrStart(doc: ClientDocument, pageId: number): Promise<Scout | undefined> {
  if (doc.isOver) return undefined;
  const fitting = [...doc.scouting.scouts].filter(scout => holds(doc, scout, pageId));
  const [leastBusy] = fitting.sort((a, b) => a.busy - b.busy);
  if (leastBusy?.busy === 0 || doc.scouting.scouts.size >= MAX_SCOUTS) return leastBusy;
  const source = (await bytesWith(doc, pageId)) ?? (await snapshotWith(doc, pageId));
  return source && !doc.isOver ? startScout(doc, source) : undefined;
}

async function snapshotWith(doc: ClientDocument, pageId: number): Promise<ReopenSource | undefined> {
  const snapshotIsFatal = doc.restart.fatalReads.refusalOf({ method: 'core.snapshot', args: {} });
  if (!doc.isServed || doc.transaction || snapshotIsFatal) return undefined;
  await ask(doc, 'core.snapshot').catch(() => {}); // its answer becomes the kept copy
  return keptBytesWith(doc, pageId);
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
