// What the engine client adds to a call, and how soon a document is back after its worker has died.
import { randomBytes } from 'node:crypto';
import type { Worker } from 'node:worker_threads';
import type { EngineClient } from '../../src/renderer/engine-client/types';
import type { RereadResult } from '../../src/shared/files';
import { createThreadClient, createThreadWorker } from '../support/engineClient';
import { startEngineThread } from '../support/engineThread';
import { numberedPages, pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { median, medianOf, timed, type Figures } from './measure';

const docId = 'doc';
const CALLS = 2000;
const CHANGES = 50;

export default async function measure(): Promise<Figures> {
  const file = megabytes(20);
  return {
    ...(await callCost()),
    fileBytes: file.length,
    deathToFirstPageMs: await medianOf(5, () => deathToFirstPage(file)),
    ...(await unseenPages(megabytes(100))),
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

/** Five pages for each, with a picture of 200 kB on every page. */
function megabytes(size: number): Uint8Array<ArrayBuffer> {
  const count = 5 * size;
  const pages = Array.from({ length: count }, (_, index) => ({
    text: `Page ${index + 1}`,
    content: 'q 500 0 0 400 40 300 cm /Picture Do Q',
    resources: `/XObject<</Picture ${pageObject(count) + index} 0 R>>`,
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

/** How long a page takes that nobody has drawn yet, at each stage of the work on a large file. */
async function unseenPages(file: Uint8Array<ArrayBuffer>): Promise<Figures> {
  const client = createThreadClient();
  let disk: RereadResult = { bytes: file.slice().buffer, revision: null };
  const source = async () => ({ ...disk, bytes: disk.bytes.slice() });
  await client.call('core.open', { docId, bytes: file.slice().buffer, source });
  let lastPage = 0;
  const change = () => client.call('example.rotate', { docId, pageId: 1 });
  const next = () => timed(() => client.call('core.render', { docId, pageId: ++lastPage, scale: 1 }));

  await change();
  await next();
  const unseenBeforeSaveMs = await next();
  disk = await client.call('core.save', { docId });
  await client.call('core.markSaved', { docId, revision: disk.revision! });
  const unseenAfterSaveMs = await next();
  await change();
  const unseenAfterNextChangeMs = await next();
  const unseenLaterMs = await next();
  client.terminate();
  return { unseenBeforeSaveMs, unseenAfterSaveMs, unseenAfterNextChangeMs, unseenLaterMs };
}

async function checkNothingLost(client: EngineClient): Promise<void> {
  const { journal } = await client.call('core.history', { docId });
  if (journal.position !== CHANGES) throw new Error(`${journal.position} of ${CHANGES} changes came back.`);
}
