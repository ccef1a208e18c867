// What the rest of the window sees of the engine client.
import type { PageInfo } from '../../shared/documents';
import type { ArgsOf, Method, ResultOf } from '../../shared/engineOperations';
import type { FromWorker, ToWorker } from '../../shared/engineProtocol';
import type { RereadResult } from '../../shared/files';

/** A thread that runs the engine. */
export interface EngineWorker {
  post(message: ToWorker, transfer: ArrayBuffer[]): void;
  /** Called once. Whatever the worker said before is delivered afterwards. */
  listen(onMessage: (message: FromWorker) => void, onError: (text: string) => void): void;
  terminate(): void;
}

export interface EngineClientOptions {
  /** The watchdog's period in milliseconds. */
  tick?: number;
  /** Multiplies the time limits. */
  limitScale?: number;
  /** The largest file of which a copy is kept although it can be read again. */
  keepBytesUpTo?: number;
  createWorker?(): EngineWorker;
}

export interface CallOptions {
  /** Firing it fails the call with "CANCELLED". */
  signal?: AbortSignal;
  /** Larger runs first; see `PRIORITY`. */
  priority?: number;
  onProgress?(data: unknown): void;
  /** The caller only reads the bytes that are answered, so that the client can keep them as well and needs no copy. */
  onlyReadsBytes?: boolean;
}

/** `core.open` may name a `source` that reads the document's file again. The client keeps it and never posts it. */
export type CallArgs<M extends Method> = M extends 'core.open'
  ? ArgsOf<M> & { bytes: ArrayBuffer; source?: () => Promise<RereadResult> }
  : ArgsOf<M>;

export interface Engine {
  call<M extends Method>(method: M, args: CallArgs<M>, options?: CallOptions): Promise<ResultOf<M>>;
  /** Ends every worker. */
  terminate(): void;
}

export interface EngineClient extends Engine {
  subscribe(listener: (event: GuardEvent) => void): () => void;
  /** Gives a blocked page another, more patient try. */
  retryPage(docId: string, pageId: number): Promise<void>;
}

interface DocumentNow {
  docId: string;
  pages: PageInfo[];
  pageCount: number;
  dirty: boolean;
  revision: number;
}

/** `notApplied` names the changes that did not survive. */
export type GuardEvent =
  | { type: 'skipped'; docId: string; method: string; pages: number[] }
  | { type: 'blocked'; docId: string; pages: number[] }
  | ({ type: 'refreshed' } & DocumentNow)
  | ({
      type: 'restarted';
      identical: boolean;
      undoLost: boolean;
      notApplied: string[];
      method?: string;
      pageId?: number;
    } & DocumentNow)
  | {
      type: 'lost';
      docId: string;
      /** What is left of the document. `notApplied` is what these bytes lack, `notSaved` what its file lacks. */
      bytes?: ArrayBuffer;
      revision: number;
      dirty: boolean;
      notApplied: string[];
      notSaved: string[];
    };
