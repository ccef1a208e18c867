// Operations on a file's size.
import type { OpResult } from '../documents';
import type { ReduceSettings } from '../reduceSettings';
import type { OnDocument } from './core';

/** Where an image is drawn. Unlike an object's number, it holds in a copy of the document too. */
export interface ImagePath {
  pageIndex: number;
  /** The names of the forms, from the page's resources down to those that hold the image. */
  formPath: readonly string[];
  resName: string;
}

export interface ImageReplacement {
  paths: ImagePath[];
  origWidth: number;
  origHeight: number;
  width: number;
  height: number;
  /** "raw" is samples of 8 bits, row after row. */
  encoding: 'jpeg' | 'raw';
  colorSpace: 'DeviceGray' | 'DeviceRGB';
  bytes: Uint8Array;
  oldLength: number;
}

export interface ReduceResult {
  /** The file would not be smaller, so there is nothing to apply. */
  kept: boolean;
  beforeSize: number;
  afterSize: number;
  imagesFound: number;
  imagesReplaced: number;
  replacements: ImageReplacement[];
  /** The measured file, when it was asked for and is smaller. */
  bytes?: ArrayBuffer;
}

export interface ReduceProgress {
  type: 'reduceProgress';
  phase: 'Checking pages' | 'Compressing images' | 'Measuring the result';
  done: number;
  total: number;
}

export interface ReduceArgs extends OnDocument {
  settings: ReduceSettings;
  /** The file's length as it is. */
  baselineSize: number;
  returnBytes?: boolean;
}

export interface OptimizeOperations {
  /** Works out what `optimize.apply` would do, and changes nothing. */
  'optimize.reduce'(args: ReduceArgs): ReduceResult;
  /** Without a step to undo, the document is unsaved all the same: the smaller file comes with the next save. */
  'optimize.apply'(
    args: OnDocument & { settings: ReduceSettings; replacements: ImageReplacement[] },
  ): OpResult & { imagesReplaced: number; canBeUndone: boolean };
}
