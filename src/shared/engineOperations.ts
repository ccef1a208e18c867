// Every engine operation with its arguments and its result: the window's calls and the worker's handlers are both checked against it.
import type { AnnotsOperations } from './operations/annots';
import type { AttachmentsOperations } from './operations/attachments';
import type { ContentOperations } from './operations/content';
import type { CoreOperations, OnDocument, SaveArgs, SnapshotResult } from './operations/core';
import type { EraseOperations } from './operations/erase';
import type { ExampleOperations } from './operations/example';
import type { ExportOperations } from './operations/export';
import type { FormsOperations } from './operations/forms';
import type { LayersOperations } from './operations/layers';
import type { MetadataOperations } from './operations/metadata';
import type { ObjectsOperations } from './operations/objects';
import type { OptimizeOperations } from './operations/optimize';
import type { OutlineOperations } from './operations/outline';
import type { PagesOperations } from './operations/pages';
import type { RedactOperations } from './operations/redact';
import type { SecurityOperations } from './operations/security';
import type { TextOperations } from './operations/text';
import type { WordOperations } from './operations/word';

export interface EngineOperations
  extends
    AnnotsOperations,
    AttachmentsOperations,
    ContentOperations,
    CoreOperations,
    EraseOperations,
    ExampleOperations,
    ExportOperations,
    FormsOperations,
    LayersOperations,
    MetadataOperations,
    ObjectsOperations,
    OptimizeOperations,
    OutlineOperations,
    PagesOperations,
    RedactOperations,
    SecurityOperations,
    TextOperations,
    WordOperations {
  // These two are given operations themselves.
  'core.snapshot'(args: SnapshotArgs): SnapshotResult;
  /** Makes changes and takes them back, as a snapshot does: after it, new objects get the numbers that they got before. */
  'core.rehearse'(args: OnDocument & { calls: EngineCall[] }): void;
}

export type Method = keyof EngineOperations;
export type ArgsOf<M extends Method> = Parameters<EngineOperations[M]>[0];
export type ResultOf<M extends Method> = ReturnType<EngineOperations[M]>;

/** An operation with its arguments, to be called later. */
export type EngineCall = { [M in Method]: { method: M; args: ArgsOf<M> } }[Method];

export interface SnapshotArgs extends SaveArgs {
  /**
   * Changes that the bytes are to hold, and the document not yet: they leave neither an undo step nor a new revision.
   * One that fails is left out.
   */
  unsent?: EngineCall[];
}

/** A set of operations, in which a misspelt name is a type error, and which can be asked for any text. */
export const methods = (names: Method[]): ReadonlySet<string> => new Set(names);
