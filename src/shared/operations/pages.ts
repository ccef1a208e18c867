// Arguments and results of the operations on pages. Lengths are points of the page as the window shows it.
import type { LabelRange } from '../pages/labels';
import type { PageRangeText } from '../pages/pageRange';
import type { QuarterTurn } from '../pageSpaces';
import type { OnDocument, OnPage } from './core';
import type { OnPages, OnPagesOrAll, PageOpResult } from './onPages';
import type { Margins, StampOperations } from './pageStamps';

export type { Margins };
export type PageSize = [width: number, height: number];

export type RenamedField = [oldName: string, newName: string];
export interface CopyResult extends PageOpResult {
  /** The form fields of the new pages whose names the document had already. */
  renamedFields: RenamedField[];
}

/** A PDF or image file whose pages are copied. */
export interface PageSource {
  /** Absent only with `useOpenDocument`. */
  bytes?: ArrayBuffer | Uint8Array;
  name?: string;
  /** A range as typed, or 0-based indexes; order and repeats are kept. All pages when absent. */
  pages?: PageRangeText | number[];
  /** For images: the size of the page that the picture is fitted to. */
  fitTo?: PageSize;
  /** For combining: the open document instead of `bytes`. */
  useOpenDocument?: boolean;
}

/** A new PDF file made from pages. */
export interface PageFile {
  name: string;
  bytes: ArrayBuffer;
  pageCount: number;
  /** A part of a split by size that has become larger than the limit. */
  oversize?: boolean;
}

/** The fingerprint is that of the page as it was drawn, so that the picture and its key belong together. */
export interface PageThumbnail {
  /** Opaque RGBA. */
  pixels: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
  fingerprint: string;
}

/** The boxes are those of the page before its rotation. */
export interface PageBoxes {
  id: number;
  index: number;
  label: string;
  rotation: QuarterTurn;
  mediaBox: [x0: number, y0: number, x1: number, y1: number];
  cropBox: [x0: number, y0: number, x1: number, y1: number];
}

export interface CropRequest extends OnPages {
  margins?: Margins;
  /** By page id. A page's own margins win over the common ones. */
  marginsByPage?: Record<number, Margins | null>;
  /** What lies outside leaves the file for good. */
  removeContent?: boolean;
}

export interface ResizeRequest extends OnPages {
  size?: PageSize;
  /** By page id. A page's own size wins over the common one. */
  sizeByPage?: Record<number, PageSize>;
  /** "fit", the default, scales the content; "centre" keeps its size. */
  mode?: 'fit' | 'centre';
}

export interface NupOptions extends OnPagesOrAll {
  /** 2, 4, 6 or 9. */
  perSheet: number;
  /** By default the size of the first chosen page. */
  sheet?: PageSize;
  orientation?: 'auto' | 'portrait' | 'landscape';
  order?: 'across' | 'down';
  border?: boolean;
  /** Around the sheet, 18 by default; between the pages, 12. */
  margin?: number;
  gap?: number;
  /** False leaves comments and form fields out. */
  annotations?: boolean;
  /** The document's file name. */
  name?: string;
}

export interface BlankCandidate {
  pageId: number;
  index: number;
  /** The share of inked pixels, from 0 to 1. */
  ink: number;
  hasText: boolean;
  /** It may be a scan with a signature, or a note in pencil. */
  hasWriting: boolean;
  annotations: number;
}

export type SplitMode = 'every' | 'before' | 'bookmarks' | 'size';
export interface SplitOptions extends OnDocument {
  mode: SplitMode;
  /** Pages in each file. */
  every?: number;
  /** The 1-based numbers of the pages that begin a new file. */
  before?: number[];
  maxBytes?: number;
  /** The document's file name. */
  baseName?: string;
  /** With the tokens {name}, {n}, {bookmark}, {first} and {last}. */
  pattern?: string;
}

/** A planned file. `first` and `last` are 1-based page numbers. */
export interface SplitPart {
  name: string;
  first: number;
  last: number;
  pageCount: number;
  estimatedBytes?: number;
  oversize?: boolean;
}

/** What margin detection, the search for blank pages and a split report while they work. */
export interface PagesProgress {
  done: number;
  total: number;
}

/** Positions (`at`, `before`, `splitAt`) are gaps: 0 lies before the first page, the page count behind the last. */
export interface PagesOperations extends StampOperations {
  /** Without `size`, that of the page before `at`. */
  'pages.insertBlank'(args: OnDocument & { at: number; count?: number; size?: PageSize; rotate?: number }): PageOpResult;
  /**
   * With `bookmarks`, each file gets one that holds its own. With `returning`, the pages were extracted from this document with
   * `cut`, and bookmarks, links and fields return to their places. `droppedLinks` led to pages that stayed behind.
   */
  'pages.insertFrom'(
    args: OnDocument & { at: number; sources: PageSource[]; bookmarks?: boolean; returning?: boolean },
  ): CopyResult & { droppedLinks: number };
  'pages.delete'(args: OnPages): PageOpResult;
  /** `delta` is in degrees, clockwise. */
  'pages.rotate'(args: OnPages & { delta: number }): PageOpResult;
  /** Without `at`, behind the last chosen page. */
  'pages.duplicate'(args: OnPages & { at?: number }): CopyResult;
  /** The pages arrive in the order of `pageIds`. */
  'pages.move'(args: OnPages & { before: number }): PageOpResult;
  /** `order` lists every page id once. */
  'pages.reorder'(args: OnDocument & { order: number[] }): PageOpResult;
  'pages.reverse'(args: OnPagesOrAll): PageOpResult;
  /** For sheets whose front sides were scanned first: `splitAt` is the index of the first back side. */
  'pages.interleave'(args: OnDocument & { splitAt?: number; backReversed?: boolean }): PageOpResult;
  /** With `each`, one file for each page. With `cut`, what `returning` needs comes along. `op` comes with `deleteAfter`. */
  'pages.extract'(args: OnPages & { baseName?: string; each?: boolean; cut?: boolean; deleteAfter?: boolean }): {
    files: PageFile[];
    op?: PageOpResult;
  };
  /** The chosen pages must be one unbroken run. */
  'pages.replace'(args: OnPages & { source: PageSource }): CopyResult;
  'pages.combine'(args: OnDocument & { sources: PageSource[]; bookmarks?: boolean; labels?: boolean }): PageFile;
  'pages.splitPlan'(args: SplitOptions): SplitPart[];
  'pages.split'(args: SplitOptions): { files: PageFile[] };

  /** `ranges` is null for a document without labels. */
  'pages.getLabels'(args: OnDocument): { ranges: LabelRange[] | null; labels: string[] };
  'pages.setLabels'(args: OnDocument & { ranges: LabelRange[] | null }): PageOpResult;

  /** By page id, a text that changes when what the page draws changes. Pages that are gone are left out. */
  'pages.fingerprints'(args: OnPages): Record<number, string>;
  'pages.thumbnail'(args: OnPage & { scale: number; annots: boolean; forms: boolean }): PageThumbnail;
  /** In page order. All pages without `pageIds`, and none for an empty list. */
  'pages.boxes'(args: OnDocument & { pageIds?: number[] }): PageBoxes[];

  'pages.crop'(args: CropRequest): PageOpResult;
  /** By page id; null for a page without ink and for a blocked one. `padding` is 6 by default. */
  'pages.detectMargins'(args: OnPages & { padding?: number }): Record<number, Margins | null>;
  'pages.resize'(args: ResizeRequest): PageOpResult;
  'pages.nup'(args: NupOptions): PageFile;
  /** `maxInk` is 0.004 by default. */
  'pages.findBlank'(args: OnPagesOrAll & { maxInk?: number }): BlankCandidate[];
}
