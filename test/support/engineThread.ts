// The built engine in a Node thread of its own, for work that may hang or crash it.
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { threadScript } from '../../src/main/programFolder';
import { compileMuPDFInNode } from '../../src/mupdf/node';
import { EngineCaller } from './engineCaller';

/** A bare thread that has been handed the compiled library, which all threads share. It posts "ready" when it is. */
export function spawnEngineThread(): Worker {
  const worker = new Worker(threadScript('engine'));
  void compileMuPDFInNode().then(library => worker.postMessage(library));
  return worker;
}

export class EngineThread extends EngineCaller {
  constructor(private readonly worker: Worker) {
    super(message => worker.postMessage(message));
    worker.on('message', message => this.receive(message));
    worker.on('error', error => this.failWaitingCalls(`The engine failed: ${error.message}`));
    worker.on('exit', () => this.failWaitingCalls('The engine has ended.'));
  }

  /** Calls that are still waiting fail. */
  async stop(): Promise<void> {
    await this.worker.terminate();
  }
}

export async function startEngineThread(): Promise<EngineThread> {
  const worker = spawnEngineThread();
  await once(worker, 'message');
  return new EngineThread(worker);
}
