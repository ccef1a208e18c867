// Starts engine workers in the window. The PDF library is compiled once, by the first of them, and later ones are handed the result.
import type { CompiledMuPDF } from '../../mupdf/library';
import { COMPILING_WORKER, COMPILING_WORKER_ON_FULL_DISK, type FromWorker } from '../../shared/engineProtocol';
import type { EngineWorker } from './types';

let compiled: CompiledMuPDF | undefined;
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
  const compiling = 'caches' in globalThis ? COMPILING_WORKER : COMPILING_WORKER_ON_FULL_DISK;
  const worker = new Worker('/worker.js', { type: 'module', name: compiled ? '' : compiling });
  if (compiled) worker.postMessage(compiled);
  const early: FromWorker[] = [];
  let reportFailure: (text: string) => void;
  const failure = new Promise<string>(resolve => (reportFailure = resolve));

  let receive = (message: FromWorker): void => void early.push(message);
  worker.onmessage = ({ data }: MessageEvent<FromWorker | CompiledMuPDF>) => {
    if ('module' in data) compiled = data;
    else receive(data);
  };
  worker.onmessageerror = () => reportFailure('');
  worker.onerror = event => {
    event.preventDefault();
    reportFailure(event.message);
  };

  return {
    post: (message, transfer) => worker.postMessage(message, transfer),
    listen(onMessage, onError) {
      receive = onMessage;
      queueMicrotask(() => early.forEach(message => onMessage(message)));
      void failure.then(onError);
    },
    terminate: () => worker.terminate(),
  };
}
