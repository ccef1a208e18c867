// The watchdog counts each worker's silence. One that keeps talking is never stopped, however long it works.
import { discard } from './calls/calls';
import type { ClientDocument } from './document/ClientDocument';
import { callLimit } from './document/expectations';
import { handOver, shouldHandOver } from './hand-over/handOver';
import { CLOSE_GRACE, START_LIMIT } from './limits';
import { timeOut } from './restart/restart';

/** One tick. */
export function look(doc: ClientDocument): void {
  for (const leftover of doc.handOver.leftovers) leftover.look();
  for (const scout of doc.scouting.scouts) scout.look();
  if (doc.posted.size) lookAtWorker(doc);
}

function lookAtWorker(doc: ClientDocument): void {
  const { running, client } = doc;
  const silence = ++doc.silent * client.tick;
  const limit = running ? callLimit(doc, running) : START_LIMIT * client.scale;
  if (doc.life === 'closing' && silence >= CLOSE_GRACE) discard(doc);
  else if (silence >= limit) timeOut(doc);
  else if (running && shouldHandOver(doc, running, silence)) void handOver(doc, running);
}
