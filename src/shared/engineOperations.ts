// Every engine operation with its arguments and its result: the window's calls and the worker's handlers are both checked against it.
import type { CoreOperations } from './operations/core';
import type { ExampleOperations } from './operations/example';
import type { PagesOperations } from './operations/pages';

export interface EngineOperations extends CoreOperations, ExampleOperations, PagesOperations {}

export type Method = keyof EngineOperations;
export type ArgsOf<M extends Method> = Parameters<EngineOperations[M]>[0];
export type ResultOf<M extends Method> = ReturnType<EngineOperations[M]>;
