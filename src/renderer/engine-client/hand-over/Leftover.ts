// A leftover is a worker that the document has left, still finishing the slow read that held everything up.
import type { ReplyMessage } from '../../../shared/engineProtocol';
import { CANCELLED } from '../../../shared/errorCodes';
import type { SaveArgs } from '../../../shared/operations/core';
import { fail, succeed } from '../calls/calls';
import type { ClientDocument } from '../document/ClientDocument';
import { callLimit } from '../document/expectations';
import type { LeftWorker } from '../document/HandOverState';
import { learn, learnFile, learnWritten } from '../document/learn';
import { dropResult, pageOf, takesAnotherTry, type PendingCall } from '../document/PendingCall';
import { errorOfReply, stoppedError } from '../errors';
import { isRead, runsTypedPattern, SAVES } from '../operationClasses';
import { announceSkipped, block, tellBlocked } from '../scouts/blockedPages';
import { dispatch } from '../scouts/dispatch';
import { finished } from '../scouts/evidence';
import type { WorkerLine, WorkerMessage } from '../workers/WorkerLine';

export class Leftover implements LeftWorker {
  readonly over: Promise<void>;

  private end!: () => void;
  private readonly line: WorkerLine;
  private readonly revision: number;
  private readonly pages: number[];
  /** How much had been logged when the document left. */
  private readonly held: number;
  private readonly mayDiffer: boolean;
  private silent: number;

  /** Takes the document's present worker. `forgot` are the calls that go on without it. */
  constructor(
    private readonly doc: ClientDocument,
    readonly call: PendingCall,
    private readonly forgot: PendingCall[],
  ) {
    this.over = new Promise(resolve => (this.end = resolve));
    this.line = doc.line;
    this.revision = doc.revision;
    this.pages = doc.pageIds;
    this.held = logged(doc);
    this.silent = doc.silent;
    // A busy worker reads its messages late and in order, so it may run a forgotten change before it sees the cancel.
    this.mayDiffer = doc.log.doubtfulTransaction || !forgot.every(isRead);
    this.line.onMessage = message => this.receive(message);
    this.line.onError = () => this.giveUp(true);
    for (const { id } of forgot) this.line.post({ type: 'cancel', id });
  }

  look(): void {
    if (++this.silent * this.doc.client.tick >= callLimit(this.doc, this.call)) this.giveUp(false);
  }

  drop(why = 'The read it was finishing is over.'): void {
    this.line.end(why);
    this.leave();
  }

  private leave(): void {
    this.doc.handOver.leftovers.delete(this);
    this.end();
  }

  private receive(message: WorkerMessage): void {
    if (message.type === 'refresh' || message.id !== this.call.id) return;
    this.silent = 0;
    if (message.type === 'page') this.call.lastPage = message.pageId;
    else if (message.type === 'progress') this.call.options.onProgress?.(message.data);
    else if (message.type === undefined) this.answer(message);
  }

  private answer(reply: ReplyMessage): void {
    const { doc, call } = this;
    if (reply.ok) finished(doc, call);
    if (reply.ok && this.canTakeBack()) {
      this.takeBack(reply.memory);
      learn(doc, call, reply.result);
    } else {
      this.drop();
      // A save holds the document as it was when the user asked for it, whatever has been changed since.
      const isOutdated = doc.revision !== this.revision && !(reply.ok && SAVES.has(call.method));
      if (isOutdated || doc.life === 'reopening') return this.runAgain(reply);
      if (!reply.ok) return fail(doc, call, errorOfReply(reply.error, call.method));
      if (call.method === 'core.save') learnFile(doc, (call.args as Partial<SaveArgs>).encryption, this.revision, this.pages);
      else if (SAVES.has(call.method) && this.holdsSameDocument()) learnWritten(doc, call, reply.result);
    }
    announceSkipped(doc, call, reply.skipped);
    succeed(doc, call, reply.result);
  }

  /** The answer tells of a document that is no more. */
  private runAgain(reply: ReplyMessage): void {
    if (reply.ok) dropResult(reply.result);
    if (this.call.cancelled) fail(this.doc, this.call, new Error(CANCELLED));
    else dispatch(this.doc, this.call);
  }

  private holdsSameDocument(): boolean {
    return this.doc.revision === this.revision && logged(this.doc) === this.held && !this.doc.log.doubtfulTransaction;
  }

  private canTakeBack(): boolean {
    const { doc } = this;
    const moving = doc.life !== 'open' || doc.handOver.underWay || doc.handOver.twins.size > 0 || doc.handOver.leftovers.size > 1;
    const working = doc.posted.size > 0 || this.forgot.some(call => doc.isPending(call));
    return !moving && !working && !this.mayDiffer && this.holdsSameDocument();
  }

  /** The old worker has the slow page in its caches, so it is the better one to keep. */
  private takeBack(memory: number): void {
    const { doc } = this;
    this.leave();
    doc.endLine('The worker that finished the slow read holds the same document.');
    doc.adopt(this.line);
    doc.memory = memory;
    if (doc.verdicts.everBlocked) tellBlocked(doc);
  }

  private giveUp(failed: boolean): void {
    const { doc, call } = this;
    this.drop();
    const blamedPage = failed || runsTypedPattern(call) ? undefined : pageOf(call);
    if (block(doc, blamedPage, call.method) && takesAnotherTry(call)) dispatch(doc, call);
    else fail(doc, call, stoppedError(call.method, blamedPage, failed));
  }
}

export function leftoverOf(doc: ClientDocument, call: PendingCall): LeftWorker | undefined {
  return [...doc.handOver.leftovers].find(leftover => leftover.call === call);
}

function logged(doc: ClientDocument): number {
  return doc.log.entries.length + doc.workerState.length;
}
