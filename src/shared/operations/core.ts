// Arguments and results of the core operations.
import type { DocumentInfo, EncryptionDecision, OpResult, OutlineEntry, PageInfo, RecoveryState } from '../documents';
import type { Point, Quad, Rect } from '../pageSpaces';

export interface OnDocument {
  docId: string;
}
export interface OnPage extends OnDocument {
  pageId: number;
}

export interface OpenArgs {
  /** Moved to the worker, or shared with it. */
  bytes: ArrayBuffer | SharedArrayBuffer;
  /** A type that begins with "image/" opens the bytes as an image. */
  mime?: string;
  password?: string;
  docId?: string;
  /** Never saved, so dirty from the start. */
  unsaved?: boolean;
  /** The bytes are a snapshot: `restore` also gives the protection. */
  recoveryPoint?: boolean;
  /** A short-lived copy, for which nothing is read ahead. */
  helper?: boolean;
  /** Nothing is left to read in idle time, so no late repair raises the revision. */
  readWhole?: boolean;
  restore?: Partial<RecoveryState>;
}

export interface RenderArgs extends OnPage {
  /** Pixels a point, before `dpr`. */
  scale: number;
  dpr?: number;
  annots?: boolean;
  forms?: boolean;
  /** Draw this tile only. */
  rect?: Rect<'shown'>;
  /** Draw what paper shows: some layers, comments and buttons are only meant for the screen, or only for paper. */
  printed?: boolean;
  cache?: boolean;
}
/** Holds a `bitmap` where the platform can make one, else opaque RGBA `pixels`. */
export interface RenderResult {
  bitmap?: ImageBitmap;
  pixels?: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
  elapsedMs: number;
  /** Some letters are drawn as boxes or not at all: their font is neither in the file nor on this computer. */
  lacksLetters?: true;
}

export interface TextChar {
  c: string;
  origin: Point<'shown'>;
  quad: Quad<'shown'>;
  font: string;
  size: number;
  bidi: number;
  /** A blank that is only seen. */
  isUndrawn?: true;
  /** Such a one that may also be the spacing of a word whose letters stand apart. */
  isDoubtful?: true;
  /** It shows nothing, such as what a program has recognised in a scan. */
  isInvisible?: true;
  /** As in 10⁵, m² and s⁻¹: a figure, or its sign, that counts for something else than one on the line. */
  isRaised?: true;
}
export interface TextLine {
  text: string;
  bbox: Rect<'shown'>;
  direction: Point<'shown'>;
  chars: TextChar[];
  /** No other line goes on with it, and its letters and blanks are in order. */
  isWhole?: true;
}
/** A table that the page draws with lines, or what looks like one, such as a form or the frame of a chart. */
export interface RuledTable {
  /** Row by row. They cover every place of the grid once. */
  cells: { row: number; col: number; rowSpan: number; colSpan: number; bbox: Rect<'shown'> }[];
}
export interface PageText {
  text: string;
  lines: TextLine[];
}

export interface SearchArgs extends OnDocument {
  query: string;
  caseSensitive?: boolean;
  wholeWord?: boolean;
  /** Only the pages with an index from `from` up to, but without, `to`. */
  range?: { from: number; to: number };
  /** Answers where recognised words are seen, and not where their unseen letters stand. It takes as long as drawing the pages. */
  onInk?: boolean;
}
/** One quad for each line that the match covers. */
export interface SearchHit {
  pageId: number;
  pageIndex: number;
  quads: Quad<'shown'>[];
}
export type SearchProgress =
  | { type: 'searchHit'; hit: SearchHit }
  | { type: 'searchSkipped'; pageId: number; pageIndex: number }
  /** What differs from the query only in its accents, or in the groups of its numbers. It is no hit. */
  | { type: 'searchOtherwise'; pageId: number; pageIndex: number; words: string[] }
  /** The page's data breaks off, and what lies behind the break can't be found. */
  | { type: 'searchBroken'; pageId: number; pageIndex: number }
  | { type: 'searchProgress'; page: number; pages: number };

/**
 * What a page shows besides its text, and no search finds: many words, or a few, as in a letterhead. "recognised": a program has read
 * the words in the page's picture, and laid them out of sight on it. Some are wrong as a rule.
 */
export type HiddenWords = 'many' | 'few' | 'recognised';

/** `page`: the 0-based index that a link inside the document leads to, named places included. */
export interface LinkInfo {
  bounds: Rect<'shown'>;
  uri: string;
  external: boolean;
  page?: number;
}

export interface SaveArgs extends OnDocument {
  encryption?: EncryptionDecision;
  options?: string;
}
export interface SaveResult {
  bytes: ArrayBuffer;
  pageCount: number;
  revision: number;
  hasSignatures: boolean;
  /** The bytes lack pages or objects of the opened file, which could not be read. */
  incomplete?: boolean;
  /** Redaction marks in them that were never applied; absent when there are none. */
  marks?: number;
}
export interface SnapshotResult {
  bytes: ArrayBuffer;
  pageCount: number;
  revision: number;
  state: RecoveryState;
}
export interface MemoryReport {
  engineHeapBytes?: number;
  workerHeapBytes?: number;
  journalSteps: number;
}

export interface CoreOperations {
  'core.open'(args: OpenArgs): DocumentInfo;
  'core.close'(args: OnDocument): void;
  'core.render'(args: RenderArgs): RenderResult;
  'core.text'(args: OnPage): PageText;
  'core.ruledTables'(args: OnPage): RuledTable[];
  'core.search'(args: SearchArgs): SearchHit[];
  'core.hiddenWords'(args: OnPage): HiddenWords | undefined;
  'core.undo'(args: OnDocument): OpResult;
  'core.redo'(args: OnDocument): OpResult;
  'core.history'(args: OnDocument): OpResult;
  'core.gotoHistory'(args: OnDocument & { position: number }): OpResult;
  'core.save'(args: SaveArgs): SaveResult;
  'core.pageInfo'(args: OnDocument): PageInfo[];
  'core.getOutline'(args: OnDocument): OutlineEntry[];
  'core.getLinks'(args: OnPage): LinkInfo[];
  'core.markSaved'(args: OnDocument & { revision?: number; encryption?: EncryptionDecision }): OpResult;
  'core.memory'(args: OnDocument): MemoryReport;
  'core.clearHistory'(args: OnDocument): OpResult;
  'core.beginTransaction'(args: OnDocument & { label: string }): void;
  'core.endTransaction'(args: OnDocument): OpResult;
  'core.abortTransaction'(args: OnDocument): OpResult;
  'core.setBlockedPages'(args: OnDocument & { pageIds: number[] }): void;
  'core.blockedLike'(args: OnDocument): number[];
}
