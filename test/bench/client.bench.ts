// What the engine client adds to a call, and how soon a document is back after its worker has died.
import { randomBytes } from 'node:crypto';
import type { Worker } from 'node:worker_threads';
import type { EngineClient } from '../../src/renderer/engine-client/types';
import { createThreadClient, createThreadWorker } from '../support/engineClient';
import { startEngineThread } from '../support/engineThread';
import { numberedPages, pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { median, medianOf, timed, type Figures } from './measure';

const docId = 'doc';
const CALLS = 2000;
const CHANGES = 50;

export default async function measure(): Promise<Figures> {
  const file = twentyMegabytes();
  return {
    ...(await callCost()),
    fileBytes: file.length,
    deathToFirstPageMs: await medianOf(5, () => deathToFirstPage(file)),
  };
}

/** The same cheap call through the client and straight to a thread, by turns. */
async function callCost(): Promise<Figures> {
  const client = createThreadClient();
  const thread = await startEngineThread();
  await client.call('core.open', { docId, bytes: numberedPages(1).buffer });
  await thread.open(numberedPages(1), { docId });
  const throughClient = [];
  const direct = [];
  for (let call = 0; call < CALLS; call++) {
    throughClient.push(await timed(() => client.call('example.pageCount', { docId })));
    direct.push(await timed(() => thread.call('example.pageCount', { docId })));
  }
  client.terminate();
  await thread.stop();
  return { callThroughClientMs: median(throughClient), callAddedMs: median(throughClient) - median(direct) };
}

/** 100 pages, each with a picture of 200 kB. */
function twentyMegabytes(): Uint8Array<ArrayBuffer> {
  const pages = Array.from({ length: 100 }, (_, index) => ({
    text: `Page ${index + 1}`,
    content: 'q 500 0 0 400 40 300 cm /Picture Do Q',
    resources: `/XObject<</Picture ${pageObject(100) + index} 0 R>>`,
  }));
  const picture = '/Subtype/Image/Width 500/Height 400/ColorSpace/DeviceGray/BitsPerComponent 8';
  return pdfOfPages(pages, { objects: pages.map(() => stream(randomBytes(500 * 400).toString('latin1'), picture)) });
}

async function deathToFirstPage(file: Uint8Array<ArrayBuffer>): Promise<number> {
  const threads: Worker[] = [];
  const client = createThreadClient({
    createWorker() {
      const worker = createThreadWorker();
      threads.push(worker.thread);
      return worker;
    },
  });
  const source = async () => ({ bytes: file.slice().buffer, revision: null });
  await client.call('core.open', { docId, bytes: file.slice().buffer, source });
  for (let pageId = 1; pageId <= CHANGES; pageId++) await client.call('example.rotate', { docId, pageId });
  const ms = await timed(async () => {
    await threads[0]!.terminate();
    await client.call('core.render', { docId, pageId: 1, scale: 1 });
  });
  await checkNothingLost(client);
  client.terminate();
  return ms;
}

async function checkNothingLost(client: EngineClient): Promise<void> {
  const { journal } = await client.call('core.history', { docId });
  if (journal.position !== CHANGES) throw new Error(`${journal.position} of ${CHANGES} changes came back.`);
}
