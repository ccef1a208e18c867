// The real engine in the test's own thread:
//
//   const engine = await startTestEngine();
//   const { docId } = await engine.open(numberedPages(3));
//   await engine.call('example.rotate', { docId, pageId: 2 });
//   engine.context.get(docId).pdf.findPage(1).get('Rotate');
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setAssetReader } from '../../src/engine/base/assets';
import type { DocumentStore } from '../../src/engine/document/DocumentStore';
import type { OperationHandler } from '../../src/engine/document/operations';
import { loadOperations } from '../../src/engine/runtime/loadOperations';
import { startEngine } from '../../src/engine/runtime/startEngine';
import { programFolder } from '../../src/main/programFolder';
import { startMuPDFInNode } from '../../src/mupdf/node';
import type { ToWorker } from '../../src/shared/engineProtocol';
import { EngineCaller } from './engineCaller';

type ExtraOperations = Record<string, OperationHandler<never, unknown>>;

export class TestEngine extends EngineCaller {
  readonly context: DocumentStore;

  constructor(extraOperations: ExtraOperations) {
    let listener: (message: ToWorker) => void;
    super(message => listener(message));
    this.context = startEngine(
      {
        // Cloned as between threads, so that a result which could not cross fails here too.
        post: (message, transfer) => this.receive(structuredClone(message, { transfer })),
        listen: handler => (listener = handler),
      },
      new Map([...loadOperations(), ...Object.entries(extraOperations)]),
    );
  }
}

/** An engine without documents. It needs no stopping. */
export async function startTestEngine(extraOperations: ExtraOperations = {}): Promise<TestEngine> {
  await startMuPDFInNode();
  setAssetReader(async address => new Uint8Array(await readFile(join(programFolder, 'resources', address))));
  return new TestEngine(extraOperations);
}
