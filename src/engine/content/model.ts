// A page as objects: what is drawn, where, by which operations, and what may be done to it.
import type { Editability } from '../../shared/operations/objects';
import type { Matrix, Point, QuarterTurn, Rect } from '../../shared/pageSpaces';
import type { Matrix as AnyMatrix } from '../base/geometry';
import type { FontInfo } from '../fonts/types';

/** Each from 0 to 1. */
export type RGB = [red: number, green: number, blue: number];

export interface PageModel {
  /** Changes with every byte of the page's content and of the forms that it draws. */
  revision: string;
  pageIndex: number;
  userToPage: Matrix<'user', 'shown'>;
  /** Both as they are stored. */
  mediaBox: Rect<'user'>;
  cropBox: Rect<'user'>;
  rotate: QuarterTurn;
  /** The page's content streams, with their decoded lengths. */
  streams: { objNum: number | null; length: number }[];
  /** In paint order. A form holds its own objects. */
  objects: ContentObject[];
  /** By key; also those that were selected and never shown. */
  fonts: Map<string, FontInfo>;
  warnings: string[];
}

export interface OperationRange {
  /** Indexes into the operations of the object's source. They differ only for a path. */
  first: number;
  last: number;
  /** Which of the page's content streams holds the first operation; 0 inside a form. */
  stream: number;
  /** All that the operations touch, or the whole BT … ET around them; [0] inside a form. */
  streams: readonly number[];
}

export interface DrawnObject {
  /** "r<revision>/p<page index>/<source tag>/o<first>-<last>": it names nothing once the page's content has changed. */
  id: string;
  bbox: Rect<'user'>;
  pageBBox: Rect<'shown'>;
  /** Where the page may look different when the object changes. */
  renderBBox: Rect<'user'>;
  editability: Editability;
  /** To user space; for a form, from the form's own space. */
  ctm: AnyMatrix;
  /** Paint order over the whole page, from 0. A form comes before its children. */
  z: number;
  /** The resource names of the forms around it, outermost first. */
  formPath: readonly string[];
  ops: OperationRange;
  clipped: boolean;
  /** What the clip leaves of `bbox`. */
  clipBBox?: Rect<'user'>;
  opacity: { fill: number; stroke: number };
  /** The tags of the marked content around it, outermost first. */
  markedContent: readonly string[];
}

export interface Glyph {
  code: number;
  /** Empty when neither the font nor the PDF library can tell. */
  unicode: string;
  byteLength: number;
  origin: Point<'user'>;
  bbox: Rect<'user'>;
  /** In text space, spacing included. Along y in vertical writing, and then negative. */
  advance: number;
  /** Before the glyph. */
  textMatrix: AnyMatrix;
  /** A blank that is drawn over an Arabic word, and no half-space of Persian. */
  partsNothing?: true;
}

/** What one text-showing operation draws. */
export interface TextRun extends DrawnObject {
  kind: 'text';
  fontKey: string;
  /** Begins with "@" when the font was set through the graphics state of that name. */
  fontResName: string;
  /** In text space. */
  size: number;
  /** In points, as drawn. */
  userSize: number;
  /** How long text space's units are in user space. */
  userScale: [horizontal: number, vertical: number];
  /** At the run's start. */
  textMatrix: AnyMatrix;
  charSpacing: number;
  wordSpacing: number;
  /** In percent. */
  hScale: number;
  rise: number;
  leading: number;
  renderMode: number;
  fill: RGB;
  stroke: RGB;
  text: string;
  /** What the marked content around it says that it reads as, and an id that all runs inside that content share. */
  actualText?: string;
  actualTextSpan?: string;
  glyphs: Glyph[];
  /** Its font is one whose letters climb, as those of Nastaliq do. */
  climbs?: true;
  /** The page names the brackets of its Hebrew or Arabic by their shapes, and not by what they are there. */
  namesShapes?: true;
  /** The font is trusted and gives every glyph a text. */
  editable: boolean;
}

export interface PathObject extends DrawnObject {
  kind: 'path';
  paint: { fill: boolean; stroke: boolean; evenOdd: boolean };
  fill: RGB;
  stroke: RGB;
  lineWidth: number;
  /** How many operations build it. */
  segments: number;
}

export interface ImageObject extends DrawnObject {
  kind: 'image';
  resName: string;
  objNum: number;
  /** In pixels. */
  width: number;
  height: number;
  bpc: number;
  /** A name, else the entry in PDF syntax: "7 0 R", "null". */
  colorSpace: string;
  filter: readonly string[];
  hasSMask: boolean;
  isMask: boolean;
}

export interface FormObject extends DrawnObject {
  kind: 'form';
  resName: string;
  objNum: number;
  children: ContentObject[];
}

export interface InlineImageObject extends DrawnObject {
  kind: 'inline-image';
  width: number;
  height: number;
}

export interface ShadingObject extends DrawnObject {
  kind: 'shading';
  resName: string;
}

export type ContentObject = TextRun | PathObject | ImageObject | FormObject | InlineImageObject | ShadingObject;

/** The objects in paint order, each form followed by what it holds. */
export function flattenObjects(objects: readonly ContentObject[]): ContentObject[] {
  const flat: ContentObject[] = [];
  const add = (object: ContentObject) => {
    flat.push(object);
    if (object.kind === 'form') object.children.forEach(add);
  };
  objects.forEach(add);
  return flat;
}
