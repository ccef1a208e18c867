// Compiles and starts the PDF library under Node: for the main process's threads, the tools and the tests.
import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fontFiles } from './fonts/lettersAtHand';
import type { CompiledMuPDF } from './library';
import { repairWasm } from './repair/repair';
import { startMuPDF } from './start';

let compiled: Promise<CompiledMuPDF> | undefined;
let started: Promise<void> | undefined;

/** Compiles the library in this thread, once however often it is asked. */
export function compileMuPDFInNode(): Promise<CompiledMuPDF> {
  return (compiled ??= repairAndCompile());
}

/** Starts the library in this thread, once however often it is asked. */
export function startMuPDFInNode(): Promise<void> {
  return (started ??= compileMuPDFInNode().then(startCompiledInNode));
}

export function startCompiledInNode(library: CompiledMuPDF): Promise<void> {
  // Also from dist/threads/, where the build puts this script.
  fontFiles.read = address => new Uint8Array(readFileSync(new URL(`../../resources/${address}`, import.meta.url)));
  return startMuPDF(library);
}

async function repairAndCompile(): Promise<CompiledMuPDF> {
  const folder = dirname(createRequire(import.meta.url).resolve('mupdf'));
  const { bytes, repairs } = repairWasm(await readFile(join(folder, 'mupdf-wasm.wasm')));
  return { module: await WebAssembly.compile(bytes), repairs };
}
