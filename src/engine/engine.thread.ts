// The engine as a Node thread, for the tools and the tests. Its first message is the compiled PDF library.
import { readFile } from 'node:fs/promises';
import { parentPort } from 'node:worker_threads';
import type { CompiledMuPDF } from '../mupdf/library';
import { startCompiledInNode } from '../mupdf/node';
import { setAssetReader } from './base/assets';
import { startEngine } from './runtime/startEngine';

const port = parentPort!;

// This script is built into dist/threads/.
setAssetReader(async address => new Uint8Array(await readFile(new URL(`../../resources/${address}`, import.meta.url))));

port.once('message', async (library: CompiledMuPDF) => {
  await startCompiledInNode(library);
  startEngine({
    post: (message, transfers) => port.postMessage(message, transfers as ArrayBuffer[]),
    listen: handler => port.on('message', handler),
  });
  port.postMessage({ type: 'ready' });
});
