// Arguments and results of the operations that find, mark and remove what must not be read.
import type { OpResult } from '../documents';
import type { Quad, Rect } from '../pageSpaces';
import type { PresetId } from '../redactionPresets';
import type { OnDocument, OnPage } from './core';

export type FindSpec =
  | { kind: 'literal'; query: string; caseSensitive?: boolean; wholeWord?: boolean }
  | { kind: 'regex'; pattern: string; caseSensitive?: boolean }
  | { kind: 'presets'; presets: PresetId[] };

/** Typed text that wraps gives one hit for each of its lines. */
export interface RedactionHit {
  /** "<pageId>:<line index>:<start>" */
  id: string;
  pageId: number;
  pageIndex: number;
  text: string;
  /** Up to 32 units of the line on either side. */
  before: string;
  after: string;
  label: string;
  quads: Quad<'shown'>[];
  /** Nobody sees it, for a box or a picture lies over it. */
  isCovered?: true;
}

/** The label of such hits. */
export const SPELLED_OTHERWISE = 'Spelled otherwise';

export interface RedactionFindResult {
  hits: RedactionHit[];
  /** What differs from the typed text only in its accents, or in the groups of its numbers. */
  otherwise?: RedactionHit[];
  /** There was one more match than the limit allows. */
  truncated: boolean;
  /** How many pages have data that breaks off. */
  broken: number;
  /** How many hold text beyond their edges, which is not searched. */
  outside: number;
  /** The indexes of those that are too complex to show, and were not searched. */
  blocked: number[];
}

export interface RedactFindProgress {
  type: 'redactFindProgress';
  page: number;
  pages: number;
  hits: number;
}

/** Of `redact.apply` and `erase.area`, which can't be cancelled: `page` of `pages` pages with something to remove are done. */
export interface RedactApplyProgress {
  type: 'redactApplyProgress';
  page: number;
  pages: number;
}

/** Offsets count UTF-16 units in a line of `core.text`. */
export interface LineRange {
  line: number;
  start: number;
  end: number;
}

export interface RedactionMark {
  /** "<pageId>:<object number>" */
  id: string;
  pageId: number;
  pageIndex: number;
  rect: Rect<'shown'>;
  /** What the mark covers, at most 80 units. */
  text: string;
  /** These words were laid unseen over the page's ink, and that may lie elsewhere. */
  isUnsure?: true;
  /** Of each field that goes with the mark, the words that no mark covers, with "…" in place of the others. */
  unmarked?: string[];
}

export interface RedactionOptions {
  blackBoxes: boolean;
  overlayText?: string;
  /** Keep pictures, remove those that a mark touches, or blank the pixels under the marks. */
  images: 'none' | 'remove' | 'pixels';
  lineArt: 'none' | 'covered' | 'touched';
  /** Comments and form fields under the marks. Links always go. */
  removeAnnotations: boolean;
}

/** Text that is still under the marks of a page. Where it can't be read, `text` says in brackets where it may lie. */
export interface RedactionResidual {
  pageIndex: number;
  text: string;
  source: 'extraction' | 'content';
}

export interface RemovedAnnotations {
  /** Their full names. */
  fields: string[];
  links: number;
  comments: number;
}

/** Where no mark reaches. `hidden` is what no page and no panel shows. */
export type NamedPlace =
  | 'properties'
  | 'bookmarks'
  | 'comments'
  | 'fields'
  | 'links'
  | 'layers'
  | 'pageLabels'
  | 'files'
  | 'actions'
  | 'tags'
  | 'hidden';

/** How many of each kind name something. */
export type NamedPlaces = Partial<Record<NamedPlace, number>>;

/** What a mark covered; or of a person's name the last one alone: "Thornbury", where "Olive J. Thornbury" was redacted. */
export interface NameElsewhere {
  name: string;
  /** The indexes of those that show it. */
  pages: number[];
  places: NamedPlaces;
}

/** An attached file by its name, and what it holds of what the marks covered. */
export interface AttachedWords {
  file: string;
  names: string[];
}

/** What the marks covered may still be named elsewhere. */
export interface NamedElsewhere {
  names: NameElsewhere[];
  /** What may hold anything, and wasn't looked into. The pages are those of which a form's scripts make new ones. */
  unsearched: Record<'files' | 'pages' | 'layers' | 'comments', number>;
}

interface RedactionCounts {
  marks: number;
  /** What the marks covered, for the searches below. */
  covered: string[];
  redactedPages: number;
  /** Each with its popup, which counts too. */
  removedAnnotations: number;
  removed: RemovedAnnotations;
  /** What went with the fields though no mark covered it, as `RedactionMark` has it. */
  unmarked: string[];
  named: NamedElsewhere;
  residuals: RedactionResidual[];
  /** The indexes of the pages that may still hold what the marks covered beyond their edge or a clip. */
  unseenCopies: number[];
  /** The indexes of the pages with marks that may have missed the words that people see. */
  unsure: number[];
}

export type RedactionReport = RedactionCounts & ({ applied: false } | ({ applied: true } & OpResult));

export interface RedactOperations {
  /** `limit` is 5,000 when absent, and at most 20,000. */
  'redact.find'(args: OnDocument & { spec: FindSpec; limit?: number }): RedactionFindResult;
  'redact.markHits'(args: OnDocument & { hits: Pick<RedactionHit, 'pageId' | 'quads'>[] }): OpResult;
  'redact.markAreas'(args: OnPage & { rects: Rect<'shown'>[] }): OpResult;
  'redact.markTextRanges'(args: OnPage & { ranges: LineRange[] }): OpResult;
  'redact.marks'(args: OnDocument): RedactionMark[];
  'redact.removeMarks'(args: OnDocument & { ids: string[] | 'all' }): OpResult;
  'redact.apply'(args: OnDocument & { options: RedactionOptions }): RedactionReport;
  /** What `redact.apply` has reported, as it is now. */
  'redact.namedElsewhere'(args: OnDocument & { covered: string[] }): NamedElsewhere;
  /** PDF files come from anywhere, and may end the engine: ask one that the document can do without. */
  'redact.searchAttached'(args: OnDocument & { covered: string[]; kind: 'text' | 'pdf' }): AttachedWords[];
}
