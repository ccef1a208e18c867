// All that the client knows of one open document: enough to guard it, and to build it again in another worker.
import type { DocumentInfo, PageInfo } from '../../../shared/documents';
import type { RereadResult } from '../../../shared/files';
import type { OpenArgs } from '../../../shared/operations/core';
import type { Invocation } from '../operationClasses';
import type { ClientState, Watched } from '../workers/ClientState';
import type { WorkerLine, WorkerMessage } from '../workers/WorkerLine';
import { HandOverState } from './HandOverState';
import { KnownBytes } from './KnownBytes';
import { PageEvidence } from './PageEvidence';
import { PageVerdicts } from './PageVerdicts';
import type { PendingCall } from './PendingCall';
import { ReplayLog } from './ReplayLog';
import { RestartState } from './RestartState';
import { ScoutState } from './ScoutState';

/** What happens when the worker speaks or fails, or time passes. They are handed in, since each of them builds on all the rest. */
export interface Guards {
  receive(doc: ClientDocument, message: WorkerMessage): void;
  fault(doc: ClientDocument, text: string): void;
  look(doc: ClientDocument): void;
}

type Life =
  | 'opening'
  | 'open'
  /** Its worker has ended, and another is being given the document. */
  | 'reopening'
  /** It could not be reopened. */
  | 'lost'
  /** Waits for the posted calls. */
  | 'closing'
  | 'closed';

export class ClientDocument implements Watched {
  // Its worker and its calls.
  line!: WorkerLine;
  /** Raised whenever the document leaves a worker, so that nothing meant for or sent by that worker counts any more. */
  generation = 0;
  /** Watchdog ticks since the worker's last message. */
  silent = 0;
  /** The engine's memory in bytes, as last reported. */
  memory = 0;
  /** Every call without an answer yet, by id and so in the order of sending. */
  readonly pending = new Map<number, PendingCall>();
  /** Of those, the ones that the present worker has. */
  readonly posted = new Set<PendingCall>();
  running?: PendingCall;

  life: Life = 'opening';
  /** Answers the caller of the close. */
  onClosed?: () => void;

  // The document as last answered.
  revision = 0;
  dirty = false;
  pages: PageInfo[] = [];
  /** Above every page id that it has had: what is known of a page that is gone must never pass to another. */
  nextPageId = 1;
  historySteps = 0;
  transaction = false;
  /** The revision of each page's last change, and of the last change of all pages. */
  readonly changedAt = new Map<number, number>();
  allChangedAt = 0;

  // Building it again.
  readonly known: KnownBytes;
  readonly log = new ReplayLog();
  /** `place` is how many entries the log had then. */
  readonly workerState: (Invocation & { place: number })[] = [];

  // What each guard keeps of it. Others read these, and change them only through their methods.
  readonly evidence = new PageEvidence();
  readonly handOver = new HandOverState();
  readonly scouting = new ScoutState();
  readonly verdicts: PageVerdicts;
  readonly restart = new RestartState();

  constructor(
    readonly client: ClientState,
    private readonly guards: Guards,
    readonly docId: string,
    /** Holds the password: never let it into an error or an event. */
    readonly open: Omit<OpenArgs, 'bytes'>,
    /** The size of the file as opened. */
    readonly bytes: number,
    readonly source?: () => Promise<RereadResult>,
  ) {
    this.known = new KnownBytes(source !== undefined);
    this.verdicts = new PageVerdicts(open.restore?.blocked);
  }

  /** Whether its worker has it and takes calls. */
  get isServed(): boolean {
    return this.life === 'open' || this.life === 'closing';
  }

  /** Whether no worker will ever have it again. */
  get isOver(): boolean {
    return this.life === 'lost' || this.life === 'closed';
  }

  get busy(): boolean {
    return this.pending.size > 0 || this.scouting.needsWatch || this.handOver.leftovers.size > 0;
  }

  get pageIds(): number[] {
    return this.pages.map(page => page.id);
  }

  /** Whether a twin could be built of it. */
  get replayable(): boolean {
    return this.log.complete && this.known.hasOriginal;
  }

  /** Whether the call has no answer yet. */
  isPending(call: PendingCall): boolean {
    return this.pending.has(call.id);
  }

  page(pageId: number | undefined): PageInfo | undefined {
    return this.pages.find(page => page.id === pageId);
  }

  unchangedSince(pageId: number, revision: number): boolean {
    return Math.max(this.changedAt.get(pageId) ?? 0, this.allChangedAt) <= revision;
  }

  take({ revision, dirty, pages }: Pick<DocumentInfo, 'revision' | 'dirty' | 'pages'>): void {
    this.revision = revision;
    this.dirty = dirty;
    this.pages = pages;
    for (const { id } of pages) this.nextPageId = Math.max(this.nextPageId, id + 1);
  }

  /** What an event tells of it. */
  now() {
    return { docId: this.docId, pages: this.pages, pageCount: this.pages.length, dirty: this.dirty, revision: this.revision };
  }

  /** Makes this worker the document's own. What becomes of the one before is the caller's matter. */
  adopt(line: WorkerLine): void {
    this.nextGeneration();
    this.line = line;
    line.onMessage = message => this.guards.receive(this, message);
    line.onError = text => this.guards.fault(this, text);
  }

  look(): void {
    this.guards.look(this);
  }

  endLine(why: string): void {
    this.nextGeneration();
    this.line.end(why);
  }

  private nextGeneration(): void {
    this.generation++;
    this.running = undefined;
    this.silent = 0;
    this.memory = 0;
    this.posted.clear();
  }
}
