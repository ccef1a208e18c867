// Scouts: short-lived workers with a copy of the document, in which a page can hang or crash at no cost.
import { Queue } from '../../../shared/Queues';
import type { ClientDocument } from '../document/ClientDocument';
import { bytesWith, holds, movable, type ReopenSource } from '../document/sources';
import { SCOUT_IDLE, stuckLimit } from '../limits';
import type { Args } from '../operationClasses';
import { HelperChannel, HelperTrouble, type HelperAnswer } from '../workers/HelperChannel';

const MAX_SCOUTS = 2;

export class Scout {
  /** The version of the document that it holds. */
  readonly revision: number;
  readonly pages: number[];
  /** Jobs under way, the opening included. */
  busy = 0;
  /** A page has hung or broken it, so the jobs behind that page never ran. */
  felled = false;

  private readonly channel: HelperChannel;
  private readonly docId: string;
  private readonly jobs = new Queue();
  /** Watchdog ticks without work. */
  private idle = 0;

  constructor(
    private readonly doc: ClientDocument,
    source: ReopenSource,
  ) {
    this.revision = source.revision;
    this.pages = source.pages ?? [];
    this.channel = new HelperChannel(doc.client);
    this.docId = `${doc.docId}-helper-${doc.client.nextId()}`;
    doc.scouting.scouts.add(this);
    doc.client.watch();
    void this.queue(() => this.open(source));
  }

  /** Runs an operation on the scout's copy of a page, after the jobs before it. */
  run(method: string, pageId: number, args: Args, limit: number): Promise<HelperAnswer> {
    // A freshly opened document numbers its pages from 1.
    const ownArgs = { ...args, docId: this.docId, pageId: this.pages.indexOf(pageId) + 1 };
    return this.queue(() =>
      this.channel.call(method, ownArgs, limit).catch(error => {
        this.felled ||= error instanceof HelperTrouble;
        throw error;
      }),
    );
  }

  /** One tick of the watchdog. */
  look(): void {
    this.idle = this.busy ? 0 : this.idle + 1;
    if (this.idle * this.doc.client.tick >= SCOUT_IDLE || this.channel.ended) this.end();
  }

  end(): void {
    this.doc.scouting.scouts.delete(this);
    this.channel.end();
  }

  private async open(source: ReopenSource): Promise<void> {
    const bytes = movable(source);
    const args = { bytes, password: source.password, mime: source.mime, docId: this.docId, helper: true };
    const limit = stuckLimit('core.open', args, { bytes: bytes.byteLength });
    await this.channel.call('core.open', args, limit, { transfer: [bytes] }).catch(() => this.end());
  }

  private queue<Answer>(job: () => Promise<Answer>): Promise<Answer> {
    this.busy++;
    return this.jobs.run(() =>
      job().finally(() => {
        this.busy--;
        this.idle = 0;
        if (this.channel.ended) this.end();
      }),
    );
  }
}

/** A scout that holds the page as it is now. Requests take turns, so that a screenful of pages shares one snapshot. */
export function scoutFor(doc: ClientDocument, pageId: number): Promise<Scout | undefined> {
  return doc.scouting.requests.run(() => findOrStart(doc, pageId));
}

async function findOrStart(doc: ClientDocument, pageId: number): Promise<Scout | undefined> {
  if (doc.closed || doc.restart.lost) return undefined;
  const fitting = [...doc.scouting.scouts].filter(scout => holds(doc, scout, pageId));
  const [leastBusy] = fitting.sort((a, b) => a.busy - b.busy);
  if (leastBusy?.busy === 0 || doc.scouting.scouts.size >= MAX_SCOUTS) return leastBusy;
  const source = await bytesWith(doc, pageId);
  return source && !doc.closed && !doc.restart.lost ? new Scout(doc, source) : undefined;
}

/** Once every page is known, frees what was kept for trying pages. */
export function release(doc: ClientDocument): void {
  const { copy } = doc.known;
  // Work that neither a replay nor the file can bring back lives on in the copy alone.
  const spare = copy && (doc.replayable || copy.revision <= (doc.known.savedRevision ?? 0));
  const dropsCopy = spare && copy.bytes.byteLength > doc.client.keepBytesUpTo;
  if (!dropsCopy && !doc.scouting.scouts.size) return;
  if (!doc.pages.every(({ id }) => doc.evidence.drawingOf(id) || doc.verdicts.blocked.has(id))) return;
  if (dropsCopy) doc.known.dropCopy();
  for (const scout of doc.scouting.scouts) if (!scout.busy) scout.end();
}
