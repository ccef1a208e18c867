// The watchdog counts each worker's silence. One that keeps talking is never stopped, however long it works.
import { discard } from './calls';
import type { ClientDocument } from './ClientDocument';
import type { ClientState } from './ClientState';
import { callLimit } from './evidence';
import { handOver, shouldHandOver } from './handOver';
import { CLOSE_GRACE, START_LIMIT } from './limits';
import { timeOut } from './restart';

/** One tick. Ticks are counted and no clock is read, so a computer that slept has no workers that hung. */
export function look(client: ClientState): void {
  for (const doc of client.docs.values()) {
    for (const leftover of doc.leftovers) leftover.look();
    for (const scout of doc.scouts) scout.look();
    if (doc.posted.size) lookAtWorker(doc);
  }
  for (const channel of client.channels) channel.look();
  client.rest();
}

function lookAtWorker(doc: ClientDocument): void {
  const { running, client } = doc;
  const silence = ++doc.silent * client.tick;
  const limit = running ? callLimit(doc, running) : START_LIMIT * client.scale;
  if (doc.closing && silence >= CLOSE_GRACE) discard(doc);
  else if (silence >= limit) timeOut(doc);
  else if (running && shouldHandOver(doc, running, silence)) void handOver(doc, running);
}
