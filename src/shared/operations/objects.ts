// Arguments and results of the operations on the objects that a page draws.
import type { OpResult } from '../documents';
import type { Matrix, Rect } from '../pageSpaces';
import type { OnPage } from './core';

/** Red, green and blue, each from 0 to 1. */
export type ObjectColor = [red: number, green: number, blue: number];
export type ObjectKind = 'text' | 'path' | 'image' | 'form' | 'inline-image' | 'shading';
export type StackingDirection = 'front' | 'forward' | 'backward' | 'back';
/** How a new picture fills the old frame: exactly, whole and centred, or without gaps and cut to it. */
export type ImageFit = 'stretch' | 'contain' | 'cover';

export interface Editability {
  /** Also scaling and turning. */
  move: boolean;
  delete: boolean;
  recolor: boolean;
  opacity: boolean;
  reorder: boolean;
  replace: boolean;
  crop: boolean;
  /** When something is refused: the sentence that the user reads. */
  reason?: string;
}
export type Capability = Exclude<keyof Editability, 'reason'>;

export interface ObjectTransform {
  id: string;
  matrix: Matrix<'user'>;
}

export type ObjectAction =
  | { type: 'transform'; ids: string[]; matrix: Matrix<'user'> }
  | { type: 'transformMany'; transforms: ObjectTransform[] }
  | { type: 'delete'; ids: string[] }
  | { type: 'fill'; ids: string[]; color: ObjectColor }
  | { type: 'stroke'; ids: string[]; color: ObjectColor }
  | { type: 'opacity'; ids: string[]; alpha: number }
  /** In the path's own units. */
  | { type: 'strokeWidth'; ids: string[]; width: number }
  | { type: 'expandForm'; id: string }
  | { type: 'reorder'; ids: string[]; direction: StackingDirection }
  | { type: 'replace'; id: string; bytes: Uint8Array; fit: ImageFit; allUses?: boolean }
  | { type: 'crop'; id: string; clip: Rect<'user'> }
  /** The picture fills `rect` and stands upright on the page as it is shown, whatever its rotation tag and the page's rotation. */
  | { type: 'insert'; bytes: Uint8Array; rect: Rect<'user'> };

export interface InspectedImage {
  /** In pixels. */
  width: number;
  height: number;
  hasSMask: boolean;
  hasMask: boolean;
  /** A stencil, which paints in the current colour. */
  isMask: boolean;
  /** Text shows through it. */
  replaceRequiresAlpha: boolean;
  filter: string[];
}

/** A stretch of content that clips what it draws. It moves along when all of that moves, and stays otherwise. */
export interface ClipFrame {
  /** How many objects it draws. Those that share it hold the same `ClipFrame`. */
  members: number;
  /** The clip that is in force outside of it; absent when there is none. */
  around?: Rect<'user'>;
}

export interface InspectedObject {
  /** It names nothing once the page's content has changed. */
  id: string;
  kind: ObjectKind;
  /** Of a stroked path: the path with half its line width, without room for mitres. */
  bbox: Rect<'user'>;
  pageBBox: Rect<'shown'>;
  /** Where the page may look different when the object changes. */
  renderBBox: Rect<'user'>;
  /** When it is clipped: what the clip leaves of `bbox`. */
  clipBBox?: Rect<'user'>;
  /** What its clips leave, but for those that hide nothing and let go of what leaves them; and their frames, outer ones first. */
  clip?: Rect<'user'>;
  frames?: ClipFrame[];
  /** From its own space to user space. */
  ctm: Matrix<'user'>;
  /** Paint order, from 0. */
  z: number;
  formPath: string[];
  editability: Editability;
  opacity: { fill: number; stroke: number };
  /** Of text and paths. */
  fill?: ObjectColor;
  stroke?: ObjectColor;
  /** Of paths. */
  lineWidth?: number;
  paint?: { fill: boolean; stroke: boolean; evenOdd: boolean };
  /** Of paths: nothing but lines along the edges of `bbox`. */
  isFrame?: true;
  image?: InspectedImage;
  /** Of forms: all that they draw, in paint order, and whether that can become objects of the page. */
  childrenIds?: string[];
  editForm?: { enabled: boolean; reason?: string };
  /** Of forms: it is a header, footer, watermark or background that this program has put on the page. */
  isStamp?: boolean;
}

export interface InspectedPage {
  /** The document's. */
  revision: number;
  /** Changes with every byte of the page's content. */
  contentRevision: string;
  userToPage: Matrix<'user', 'shown'>;
  /** Those that the page draws itself, text runs included: forms are not opened. */
  objects: InspectedObject[];
  warnings: string[];
}

export interface ObjectEditResult extends OpResult {
  /** By the old id of each target, what it has become. */
  newIds: Record<string, string[]>;
  selectedIds: string[];
}

export interface ExtractedImage {
  bytes: Uint8Array<ArrayBuffer>;
  mime: 'image/jpeg' | 'image/jp2' | 'image/png';
  filename: string;
}

export interface ObjectsOperations {
  'objects.inspect'(args: OnPage): InspectedPage;
  'objects.edit'(args: OnPage & { action: ObjectAction }): ObjectEditResult;
  'objects.extract'(args: OnPage & { id: string }): ExtractedImage;
}
