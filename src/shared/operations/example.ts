// Arguments and results of the example plugin's operations.
import type { OpResult } from '../documents';
import type { OnDocument, OnPage } from './core';

export interface ExampleOperations {
  'example.pageCount'(args: OnDocument): number;
  'example.rotate'(args: OnPage & { degrees?: number }): OpResult;
}
