// Every change since a document was opened: to make them again in a twin, or at least to name them.
import type { OpResult } from '../../../shared/documents';
import type { Chance } from '../../../shared/engineProtocol';
import { MiB } from '../limits';
import type { Args } from '../operationClasses';

const LOG_BYTES = 64 * MiB;

/** Enough of a document's state to tell whether a replay has gone astray. */
export interface CallSummary {
  revision: number;
  dirty: boolean;
  steps: number;
  position: number;
  pages: string;
  objects?: number;
}

export interface LogEntry {
  method: string;
  /** Dropped once the log can't be replayed. */
  args?: Args;
  chance?: Chance;
  /** The pages that it was kept from. */
  blocked?: number[];
  /** What the user calls the change; empty when it is nothing that they would miss. */
  label: string;
  after?: CallSummary;
  /** It must fail in a twin too: even a failure may leave traces, such as used object numbers. */
  failed?: boolean;
  /** Cancelled while it ran, and not known to have been applied: a twin leaves it out. */
  cancelled?: boolean;
}

export class ReplayLog {
  entries: LogEntry[] = [];
  /** The revision before the first entry. */
  startRevision = 0;
  /** Replaying it gives the document. Once false, never true again. */
  complete = true;
  /** The open transaction holds a cancelled change, and nothing shows whether that was applied. */
  doubtfulTransaction = false;

  private logBytes = 0;
  /** Changes from before a reopen that its bytes held. A later reopen from older bytes would lack them. */
  private carried: LogEntry[] = [];

  record(entry: LogEntry): void {
    if (this.overflowsWith(entry.args)) this.giveUp();
    if (this.complete) this.logBytes += binarySize(entry.args);
    else entry.args = undefined;
    this.entries.push(entry);
  }

  overflowsWith(args: Args | undefined): boolean {
    return this.complete && this.logBytes + binarySize(args) > LOG_BYTES;
  }

  /** From now on the log only names changes. */
  giveUp(): void {
    this.complete = false;
    this.entries = this.entries.map(entry => ({ ...entry, args: undefined }));
  }

  forgetOpenTransaction(): void {
    const begin = this.entries.findLastIndex(entry => entry.method === 'core.beginTransaction' && !entry.failed);
    if (begin >= 0) this.entries.length = begin;
  }

  /** The labels of the changes that bytes of this revision lack. */
  missingFrom(revision: number): string[] {
    return changesIn([...this.carried, ...this.entries])
      .filter(entry => !heldBy(entry, revision))
      .map(entry => entry.label);
  }

  /** The document goes on from bytes of this revision, to which no replay leads. */
  startAfresh(revision: number): void {
    this.giveUp();
    this.doubtfulTransaction = false;
    this.carried = changesIn([...this.carried, ...this.entries]).filter(entry => heldBy(entry, revision));
    this.entries = [];
  }
}

function changesIn(entries: LogEntry[]): LogEntry[] {
  return entries.filter(({ label, method }) => label && method !== 'core.markSaved');
}

function heldBy({ after }: LogEntry, revision: number): boolean {
  return after !== undefined && after.revision <= revision;
}

function binarySize(value: unknown, depth = 0): number {
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return value.byteLength;
  if (typeof value !== 'object' || value === null || depth > 4) return 0;
  return Object.values(value).reduce((sum: number, item) => sum + binarySize(item, depth + 1), 0);
}

export function summary({ revision, dirty, journal, pages, objects }: OpResult): CallSummary {
  const pageList = pages.map(page => `${page.id}:${page.rotation}`).join(',');
  return { revision, dirty, steps: journal.steps.length, position: journal.position, pages: pageList, objects };
}

export function sameSummary(a: CallSummary, b: CallSummary): boolean {
  const sameObjects = a.objects === undefined || b.objects === undefined || a.objects === b.objects;
  return sameObjects && (['revision', 'dirty', 'steps', 'position', 'pages'] as const).every(key => a[key] === b[key]);
}
