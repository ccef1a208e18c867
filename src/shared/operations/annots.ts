// Arguments and results of the operations on comments. All geometry is in the page as shown.
import type { OpResult } from '../documents';
import type { Matrix, Point, Quad, Rect } from '../pageSpaces';
import type { OnDocument, OnPage } from './core';

/** A note's icon is a square of this size, in points. */
export const NOTE_SIZE = 20;

/** Each from 0 to 1. */
export type RGB = [red: number, green: number, blue: number];

export const FILL_SIGN_KINDS = ['signature', 'initials', 'text', 'date', 'tick', 'cross', 'dot'] as const;
export type FillSignKind = (typeof FILL_SIGN_KINDS)[number];

export type MarkupType = 'Highlight' | 'Underline' | 'StrikeOut' | 'Squiggly';
/** The types that can be created. */
export type AnnotationType =
  MarkupType | 'Text' | 'FreeText' | 'Square' | 'Circle' | 'Line' | 'PolyLine' | 'Polygon' | 'Ink' | 'Stamp';
export type BorderStyle = 'Solid' | 'Dashed' | 'Beveled' | 'Inset' | 'Underline';
export type BorderEffect = 'None' | 'Cloudy';
// prettier-ignore
export type LineEnding =
  | 'None' | 'Square' | 'Circle' | 'Diamond' | 'OpenArrow' | 'ClosedArrow' | 'Butt' | 'ROpenArrow' | 'RClosedArrow' | 'Slash';

export interface LineEndings {
  start: LineEnding;
  end: LineEnding;
}

export interface AnnotationRef {
  pageId: number;
  /** The number of the annotation's object. */
  id: number;
}

/** An optional field is absent where the type has no such property. */
export interface AnnotationSummary extends AnnotationRef {
  pageIndex: number;
  /** An `AnnotationType`, or another subtype such as "Redact" or "FileAttachment". */
  type: string;
  /** As drawn. */
  bounds: Rect<'shown'>;
  contents: string;
  author: string;
  subject: string;
  /** Both in milliseconds since 1970. */
  created?: number;
  modified?: number;
  color: RGB | null;
  interiorColor: RGB | null;
  opacity: number;
  hidden: boolean;
  locked: boolean;
  rect?: Rect<'shown'>;
  borderWidth?: number;
  borderStyle?: BorderStyle;
  dashes?: number[];
  borderEffect?: BorderEffect;
  intent?: string;
  icon?: string;
  quads?: Quad<'shown'>[];
  vertices?: Point<'shown'>[];
  line?: [Point<'shown'>, Point<'shown'>];
  lineEndings?: LineEndings;
  ink?: Point<'shown'>[][];
  /** Two or three points, the tip first. */
  callout?: Point<'shown'>[];
  font?: string;
  fontSize?: number;
  textColor?: RGB | null;
  /** 0 left, 1 centre, 2 right. */
  align?: number;
  /** The id of the annotation that this one replies to. */
  irt?: number;
  fillSign?: FillSignKind;
  isOpen?: boolean;
}

/** An absent field leaves the annotation as it is; a null colour removes it. */
export interface AnnotationStyle {
  color?: RGB | null;
  interiorColor?: RGB | null;
  opacity?: number;
  borderWidth?: number;
  borderStyle?: BorderStyle;
  dashes?: number[];
  borderEffect?: BorderEffect;
  lineEndings?: LineEndings;
  icon?: string;
  fontSize?: number;
  textColor?: RGB;
  align?: number;
}

export interface AnnotationSpec extends AnnotationStyle {
  type: AnnotationType;
  quads?: Quad<'shown'>[];
  rect?: Rect<'shown'>;
  line?: [Point<'shown'>, Point<'shown'>];
  vertices?: Point<'shown'>[];
  ink?: Point<'shown'>[][];
  callout?: Point<'shown'>[];
  intent?: string;
  /** A stamp's picture, as a file. */
  image?: ArrayBuffer | Uint8Array;
  contents?: string;
  author?: string;
  subject?: string;
  fillSign?: FillSignKind;
}

export interface AnnotationPatch extends AnnotationStyle {
  rect?: Rect<'shown'>;
  contents?: string;
  author?: string;
  subject?: string;
  isOpen?: boolean;
}

export type FlattenScope = 'comments' | 'selected' | 'fill-sign';

/** In points. */
export const TEXT_SIZES = { min: 4, max: 144 };

/** A text box without a frame. Some programs write the name with a small w. */
export const isTypewriterIntent = (intent = '') => intent.toLowerCase() === 'freetexttypewriter';

/** All others on a page are comments and markup. */
export const NO_COMMENTS = ['Widget', 'Popup', 'Link', 'Redact'];
/** Flattening leaves these: they hold or promise more than their picture. */
export const NEVER_FLATTENED = [...NO_COMMENTS, 'FileAttachment', 'Sound', 'Movie', 'Screen', 'RichMedia', '3D'];

export interface CreateAnnotationRequest extends OnPage {
  spec: AnnotationSpec;
  label?: string;
  /** The id of a comment of that page whose place the new one takes, with its id and its replies. */
  replaces?: number;
}

export interface UpdateAnnotationRequest extends OnPage {
  id: number;
  patch: AnnotationPatch;
  label?: string;
}

export interface TransformAnnotationsRequest extends OnPage {
  ids: number[];
  matrix: Matrix<'shown'>;
  label?: string;
}

export interface DeleteAnnotationsRequest extends OnDocument {
  items: AnnotationRef[];
  label?: string;
}

export interface ReplyToAnnotationRequest extends OnPage {
  parentId: number;
  contents: string;
  author?: string;
}

export interface FlattenAnnotationsRequest extends OnDocument {
  scope: FlattenScope;
  /** For the scope "selected". */
  items?: AnnotationRef[];
}

export interface AnnotsOperations {
  'annots.list'(args: OnDocument & { pageId?: number }): { revision: number; items: AnnotationSummary[] };
  'annots.create'(args: CreateAnnotationRequest): OpResult & { annotId: number };
  'annots.update'(args: UpdateAnnotationRequest): OpResult;
  'annots.transform'(args: TransformAnnotationsRequest): OpResult;
  /** `deleted` counts the replies too. */
  'annots.delete'(args: DeleteAnnotationsRequest): OpResult & { deleted: number };
  'annots.reply'(args: ReplyToAnnotationRequest): OpResult & { annotId: number };
  /** Fails with the code NOTHING_TO_FLATTEN. `kept` has the index of the page of each that stays, as a field would hide it. */
  'annots.flatten'(args: FlattenAnnotationsRequest): OpResult & { baked: number; kept: number[] };
}
