// A row of the table of laws: an operation, a small file, and arguments.
import type { PageInfo } from '../../src/shared/documents';
import type { ArgsOf, Method } from '../../src/shared/engineOperations';
import type { EngineCaller } from '../support/engineCaller';

/** The document as it is now: ids and the revision are read anew before every call. */
export interface Subject {
  call: EngineCaller['call'];
  docId: string;
  /** Of the first page. */
  pageId: number;
  pages: PageInfo[];
  revision: number;
}

export interface Law<M extends Method = Method> {
  method: M;
  /** Tells rows of one operation apart. */
  why?: string;
  file(): Uint8Array | Promise<Uint8Array>;
  /** Changes that come first, such as making the comment that is then deleted. */
  prepare?(subject: Subject): Promise<unknown>;
  /** May read the document, but not change it. */
  args(subject: Subject): ArgsOf<M> | Promise<ArgsOf<M>>;
}

/** Checks the arguments against the operation's type. */
export function law<M extends Method>(method: M, row: Omit<Law<M>, 'method'>): Law {
  return { method, ...row };
}
