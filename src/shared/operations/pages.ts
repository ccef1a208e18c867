// Arguments and results of the operations on pages.
import type { OnDocument, OnPage } from './core';

/** The fingerprint is that of the page as it was drawn, so that the picture and its key belong together. */
export interface PageThumbnail {
  /** Opaque RGBA. */
  pixels: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
  fingerprint: string;
}

export interface PagesOperations {
  /** By page id, a text that changes when what the page draws changes. Pages that are gone are left out. */
  'pages.fingerprints'(args: OnDocument & { pageIds: number[] }): Record<number, string>;
  'pages.thumbnail'(args: OnPage & { scale: number; annots: boolean; forms: boolean }): PageThumbnail;
}
