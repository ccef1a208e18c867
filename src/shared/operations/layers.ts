// Arguments and results of the operations on layers.
import type { OpResult } from '../documents';
import type { OnDocument } from './core';

export interface LayerInfo {
  index: number;
  name: string;
  visible: boolean;
}

export interface LayersOperations {
  'layers.list'(args: OnDocument): LayerInfo[];
  /** Changes only what is drawn: it is no undo step, and is not saved. */
  'layers.setVisible'(args: OnDocument & { index: number; visible: boolean }): OpResult;
}
