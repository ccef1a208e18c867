// The engine as a Node thread, for the tools and the tests. Its first message is the compiled PDF library.
import { parentPort } from 'node:worker_threads';
import type { CompiledMuPDF } from '../mupdf/library';
import { startMuPDF } from '../mupdf/start';
import { startEngine } from './runtime/startEngine';

const port = parentPort!;

port.once('message', async (library: CompiledMuPDF) => {
  await startMuPDF(library);
  startEngine({
    post: (message, transfers) => port.postMessage(message, transfers as ArrayBuffer[]),
    listen: handler => port.on('message', handler),
  });
  port.postMessage({ type: 'ready' });
});
