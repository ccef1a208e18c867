// Runs one call from its "started" notice to its reply.
import { attempt } from '../../mupdf/attempt';
import { captureDiagnostics, clearDiagnostics } from '../../mupdf/diagnostics';
import { lacksMemory, trapped } from '../../mupdf/library';
import type { CallMessage, FromWorker } from '../../shared/engineProtocol';
import { CANCELLED, hasCode, messageOf, NO_MEMORY, NO_MEMORY_TO_SAVE } from '../../shared/errorCodes';
import type { RenderArgs, RenderResult } from '../../shared/operations/core';
import type { DocumentStore, PageWatcher } from '../document/DocumentStore';
import type { OperationHandler, OperationRequest } from '../document/operations';
import { nextTurn } from './nextTurn';
import { packResult } from './packResult';
import { RenderCache, renderKey } from './RenderCache';
import { withChance } from './withChance';

export type Post = (message: FromWorker, transfers?: Transferable[]) => void;
type Handler = OperationHandler<never, unknown>;

/** A hostile file can make MuPDF complain a million times. */
const DIAGNOSTICS_IN_A_FAILURE = 20;
const SAVES = ['core.save', 'core.snapshot'];

export class CallRunner {
  /** After a trap nothing that MuPDF holds can be trusted, so nothing may run again. */
  dead = false;
  private readonly cancelled = new Set<number>();
  private readonly diagnostics = captureDiagnostics();
  private readonly renderCache = new RenderCache();

  constructor(
    private readonly context: DocumentStore,
    private readonly operations: Map<string, Handler>,
    private readonly post: Post,
  ) {}

  cancel(id: number): void {
    this.cancelled.add(id);
  }

  /** Posts exactly one reply, and never fails. */
  async run(call: CallMessage): Promise<void> {
    try {
      clearDiagnostics();
      this.context.memoryCheckpoint = call.checkpoint !== false;
      this.context.isChanging = false;
      await this.answer(call);
    } catch (error) {
      this.dead = trapped(error);
      const revision = hasCode(error, CANCELLED) ? this.revisionOf(call) : undefined;
      this.post({
        id: call.id,
        ok: false,
        error: this.describe(error, call.method),
        ...(this.dead && { fatal: true, ...(!this.context.isChanging && { untouched: true }) }),
        ...(revision !== undefined && { revision }),
      });
    } finally {
      this.context.watcher = undefined;
      this.context.memoryCheckpoint = false;
      this.cancelled.delete(call.id);
    }
  }

  private async answer(call: CallMessage): Promise<void> {
    const { id, method } = call;
    this.stopIfCancelled(id);
    const handler = this.operations.get(method);
    if (!handler) throw new Error(`Unknown engine operation: ${method}`);
    this.post({ type: 'started', id });

    const skipped = new Set<number>();
    this.context.watcher = this.watcherFor(id, skipped);
    const made = await this.resultOf(call, handler);
    this.stopIfCancelled(id);

    const { result, transfers, discard } = await packResult(method, made, [...this.diagnostics]);
    this.stopIfCancelled(id, discard);
    this.post(
      { id, ok: true, result, ...(skipped.size > 0 && { skipped: [...skipped] }), memory: this.context.memory() },
      transfers,
    );
  }

  private async resultOf({ id, method, args, chance }: CallMessage, handler: Handler): Promise<unknown> {
    const key = method === 'core.render' ? this.cacheKey(args as unknown as RenderArgs) : undefined;
    const cached = key && this.renderCache.find(key);
    if (cached) return cached;

    const result = await withChance(chance, () => handler(this.context, args as never, this.requestFor(id)));
    if (key) this.renderCache.remember(key, result as RenderResult);
    // Another document may be opened under the same id, and its revisions start again.
    if (method === 'core.close') this.renderCache.clear();
    return result;
  }

  /** None inside a transaction, where pages change while the revision stays. */
  private cacheKey(args: RenderArgs): string | undefined {
    const { revision, transaction } = this.context.get(args.docId);
    return args.cache === false || transaction ? undefined : renderKey(args, revision);
  }

  private requestFor(id: number): OperationRequest {
    const request: OperationRequest = {
      cancelled: () => this.cancelled.has(id),
      progress: data => this.post({ type: 'progress', id, data }),
      yield: () => {
        this.post({ type: 'alive', id });
        return nextTurn();
      },
      run: async ({ method, args }) => void (await this.operations.get(method)!(this.context, args as never, request)),
      diagnostics: () => [...this.diagnostics],
    };
    return request;
  }

  private watcherFor(id: number, skipped: Set<number>): PageWatcher {
    let lastReported: number | undefined;
    return {
      page: (_docId, pageId) => {
        if (pageId !== lastReported) this.post({ type: 'page', id, pageId });
        lastReported = pageId;
      },
      skipped: (_docId, pageId) => skipped.add(pageId),
    };
  }

  private stopIfCancelled(id: number, cleanUp?: () => void): void {
    if (!this.cancelled.has(id)) return;
    cleanUp?.();
    throw new Error(CANCELLED);
  }

  private revisionOf({ args }: CallMessage): number | undefined {
    return attempt(() => this.context.get(args.docId as string).revision);
  }

  private describe(error: unknown, method: string): string {
    if (lacksMemory(error)) return SAVES.includes(method) ? NO_MEMORY_TO_SAVE : NO_MEMORY;
    const logged = this.diagnostics.slice(0, DIAGNOSTICS_IN_A_FAILURE);
    // What MuPDF throws when it gives up has a message but is no `Error`.
    const message = trapped(error) ? (error as Error).message : messageOf(error);
    return logged.length ? `${message} (${logged.join('; ')})` : message;
  }
}
