// The window's engine client over real engine threads, for tests and benchmarks under Node.
import type { Worker } from 'node:worker_threads';
import { createEngineClient } from '../../src/renderer/engine-client/createEngineClient';
import type { EngineClient, EngineClientOptions, EngineWorker } from '../../src/renderer/engine-client/types';
import { messageOf } from '../../src/shared/errorCodes';
import { spawnEngineThread } from './engineThread';

/** Ending `thread` itself is a crash to the client. */
export function createThreadWorker(): EngineWorker & { thread: Worker } {
  const thread = spawnEngineThread();
  return {
    thread,
    post: (message, transfer) => thread.postMessage(message, transfer),
    listen(onMessage, onError) {
      thread.on('message', onMessage);
      thread.on('error', error => onError(messageOf(error)));
      thread.on('exit', () => onError(''));
    },
    terminate: () => void thread.terminate(),
  };
}

/** Call `terminate()` when done. */
export function createThreadClient(options: EngineClientOptions = {}): EngineClient {
  return createEngineClient({ createWorker: createThreadWorker, ...options });
}
