// All that the client knows of one open document: enough to guard it, and to build it again in another worker.
import type { DocumentInfo, PageInfo, RecoveryState } from '../../shared/documents';
import type { RereadResult } from '../../shared/files';
import type { OpenArgs } from '../../shared/operations/core';
import type { ClientState } from './ClientState';
import { FatalReads } from './fatalReads';
import type { HelperChannel } from './HelperChannel';
import type { Leftover } from './leftovers';
import type { DrawEvidence } from './limits';
import type { Invocation } from './operationClasses';
import type { PendingCall } from './PendingCall';
import { ReplayLog } from './ReplayLog';
import type { Scout } from './scouts';
import type { WorkerLine } from './WorkerLine';

/** A snapshot. Its bytes are unprotected and its state holds the passwords. */
export interface KeptCopy {
  bytes: ArrayBuffer;
  revision: number;
  pages: number[];
  state: RecoveryState;
}

export class ClientDocument {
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
  /** Held back while the document restarts. */
  readonly waiting = new Set<PendingCall>();

  // Its life.
  opened = false;
  restarting = false;
  reopened?: Promise<void>;
  /** `from`: the revision before the last reopen from bytes; `source`: the revision of those bytes. */
  cameBack?: { from: number; source: number };
  /** A reopen lost an open transaction, whose caller does not know yet. */
  ghost = false;
  lost = false;
  readonly fatalReads = new FatalReads();
  /** Completes the close that waits for the posted calls. */
  closing?: () => void;
  closed = false;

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

  // Where bytes of it can be had.
  original?: ArrayBuffer;
  openPages: number[] = [];
  /** The file on disk may still be the one that was opened. */
  diskOriginal: boolean;
  copy?: KeptCopy;
  /** The page ids at each revision that was written. */
  readonly pagesAt = new Map<number, number[]>();
  /** The password that each save wrote: empty for none, undefined when it left the protection as it was. */
  readonly saves = new Map<number, string | undefined>();
  savedRevision?: number;
  savedPassword?: string;

  // Replaying it.
  readonly log = new ReplayLog();
  readonly workerState: Invocation[] = [];
  /** Twins being built. */
  readonly preparing = new Set<HelperChannel>();
  handover = false;
  readonly leftovers = new Set<Leftover>();
  /** The longest time that a read has taken. */
  slowest = 0;

  // Its pages.
  readonly blocked: Set<number>;
  /** A worker looks at the pages of such a list, and one has died of that. Others learn the list only as they open. */
  blockedListIsFatal = false;
  /** Tried in a scout first, until a drawing of them has come to an end. */
  readonly suspect = new Set<number>();
  /** Multiplies a page's limits. */
  readonly patience = new Map<number, number>();
  readonly evidence = new Map<number, DrawEvidence>();
  /** The kinds of read that got through each page. */
  readonly read = new Map<number, Set<string>>();
  readonly knownPages = new Set<number>();
  /** New pages are being compared with the blocked ones. */
  comparing?: Promise<void>;
  /** The checks under way, by kind and page. */
  readonly vouching = new Map<string, Promise<void>>();
  readonly scouts = new Set<Scout>();
  lastScoutRequest: Promise<unknown> = Promise.resolve();

  constructor(
    readonly client: ClientState,
    readonly docId: string,
    /** Holds the password: never let it into an error or an event. */
    readonly open: Omit<OpenArgs, 'bytes'>,
    /** The size of the file as opened. */
    readonly bytes: number,
    readonly source?: () => Promise<RereadResult>,
  ) {
    this.diskOriginal = source !== undefined;
    this.blocked = new Set(open.restore?.blocked);
  }

  get pageIds(): number[] {
    return this.pages.map(page => page.id);
  }

  /** Whether a twin could be built of it. */
  get replayable(): boolean {
    return this.log.complete && (this.original !== undefined || this.diskOriginal);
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
    line.onMessage = message => this.client.reactions.receive(this, message);
    line.onError = text => this.client.reactions.fault(this, text);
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
