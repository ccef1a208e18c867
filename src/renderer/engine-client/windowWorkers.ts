// Starts engine workers in the window. The PDF library is compiled once, and every worker is handed the result.
import { compileMuPDF } from '../../mupdf/compile';
import type { CompiledMuPDF } from '../../mupdf/library';
import type { FromWorker } from '../../shared/engineProtocol';
import { messageOf } from '../../shared/errorCodes';
import type { EngineWorker } from './types';

let compiled: Promise<CompiledMuPDF> | undefined;
let prepared: EngineWorker | undefined;

/** Starts a worker now, for the first document to come. */
export function prepareWorker(): void {
  prepared ??= startWorker();
}

export function createWindowWorker(): EngineWorker {
  const worker = prepared ?? startWorker();
  prepared = undefined;
  return worker;
}

function startWorker(): EngineWorker {
  const worker = new Worker('/worker.js', { type: 'module' });
  const early: FromWorker[] = [];
  let reportFailure: (text: string) => void;
  const failure = new Promise<string>(resolve => (reportFailure = resolve));

  worker.onmessage = ({ data }) => early.push(data);
  worker.onmessageerror = () => reportFailure('');
  worker.onerror = event => {
    event.preventDefault();
    reportFailure(event.message);
  };
  compiled ??= compileMuPDF();
  compiled.then(
    library => worker.postMessage(library),
    error => {
      compiled = undefined; // the next worker tries again
      reportFailure(messageOf(error));
    },
  );

  return {
    post: (message, transfer) => worker.postMessage(message, transfer),
    listen(onMessage, onError) {
      worker.onmessage = ({ data }) => onMessage(data);
      queueMicrotask(() => early.forEach(message => onMessage(message)));
      void failure.then(onError);
    },
    terminate: () => worker.terminate(),
  };
}
