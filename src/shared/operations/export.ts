// Operations that answer a new file, and leave the document as it is.
import type { OnDocument, OnPage } from './core';

export type ImageFormat = 'png' | 'jpeg';
export const MIME_OF_FORMAT = { png: 'image/png', jpeg: 'image/jpeg' } as const satisfies Record<ImageFormat, string>;

export interface RenderPageRequest extends OnPage {
  dpi: number;
  format: ImageFormat;
  /** Of a JPEG, from 10 to 100; 90 when absent. */
  quality?: number;
  /** When given, exactly the layers of these indices are hidden, for this one drawing. */
  hiddenLayers?: number[];
}

export interface RenderedPage {
  bytes: ArrayBuffer;
  width: number;
  height: number;
  mime: (typeof MIME_OF_FORMAT)[ImageFormat];
}

export interface ExtractPagesRequest extends OnDocument {
  /** They come out in the document's order, each once. */
  pageIds: number[];
}

export interface ImagesToPdfRequest extends OnDocument {
  images: { name: string; bytes: ArrayBuffer }[];
  /** With "fit" each page is as large as its image, and has no margin. */
  pageSize: 'fit' | 'a4' | 'letter';
  /** In points, from 0 to 144. */
  margin: number;
}

export interface ExportedPdf {
  bytes: ArrayBuffer;
  pageCount: number;
}

export interface ExportOperations {
  'export.renderPage'(args: RenderPageRequest): RenderedPage;
  'export.extractPages'(args: ExtractPagesRequest): ExportedPdf;
  /** `failed` names the files that are no images. The document only says which worker does it. */
  'export.buildFromImages'(args: ImagesToPdfRequest): ExportedPdf & { failed: string[] };
}
