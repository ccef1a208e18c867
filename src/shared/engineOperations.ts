// Every engine operation with its arguments and its result: the window's calls and the worker's handlers are both checked against it.
import type { AttachmentsOperations } from './operations/attachments';
import type { CoreOperations } from './operations/core';
import type { ExampleOperations } from './operations/example';
import type { LayersOperations } from './operations/layers';
import type { MetadataOperations } from './operations/metadata';
import type { OutlineOperations } from './operations/outline';
import type { PagesOperations } from './operations/pages';
import type { SecurityOperations } from './operations/security';

export interface EngineOperations
  extends
    AttachmentsOperations,
    CoreOperations,
    ExampleOperations,
    LayersOperations,
    MetadataOperations,
    OutlineOperations,
    PagesOperations,
    SecurityOperations {}

export type Method = keyof EngineOperations;
export type ArgsOf<M extends Method> = Parameters<EngineOperations[M]>[0];
export type ResultOf<M extends Method> = ReturnType<EngineOperations[M]>;
