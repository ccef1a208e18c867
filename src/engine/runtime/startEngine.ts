// Takes calls from a port and runs them one at a time; reads the rest of large files while there are none.
import type { ToWorker } from '../../shared/engineProtocol';
import { DocumentStore } from '../document/DocumentStore';
import { drawForSight } from '../forms/drawing/drawForSight';
import { CallRunner, type Post } from './CallRunner';
import { loadOperations } from './loadOperations';
import { nextTurn } from './nextTurn';
import { PriorityQueue } from './PriorityQueue';

export interface EnginePort {
  post: Post;
  listen(handler: (message: ToWorker) => void): void;
}

export function startEngine(port: EnginePort, operations = loadOperations()): DocumentStore {
  const context = new DocumentStore(drawForSight);
  const runner = new CallRunner(context, operations, (message, transfers) => port.post(message, transfers));
  const queue = new PriorityQueue();
  let busy = false;
  let idleTurnIsScheduled = false;

  async function runWaitingCalls(): Promise<void> {
    busy = true;
    for (let call = queue.shift(); call && !runner.dead; call = queue.shift()) {
      await runner.run(call);
      // What was sent meanwhile must be in the queue before the next call is chosen, or priorities and cancels would never count.
      await nextTurn();
    }
    busy = false;
    scheduleIdleTurn();
  }

  function scheduleIdleTurn(): void {
    if (idleTurnIsScheduled) return;
    idleTurnIsScheduled = true;
    setTimeout(readInIdleTime);
  }

  /** A failure here belongs to no call: it leaves by the worker's error channel. */
  function readInIdleTime(): void {
    idleTurnIsScheduled = false;
    if (busy || runner.dead) return;
    for (const docId of context.documents.keys()) {
      const outcome = context.readMore(docId);
      if (outcome === 'repaired') port.post({ type: 'refresh', docId });
      if (outcome === 'more') scheduleIdleTurn();
    }
  }

  port.listen(message => {
    if (message.type === 'cancel') return runner.cancel(message.id);
    queue.push(message);
    if (!busy && !runner.dead) void runWaitingCalls();
  });
  return context;
}
