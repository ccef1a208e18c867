// What is kept beside a page model for those who rewrite the page: where each object stands in the content, and in which state.
import type { PDFObject } from 'mupdf';
import type { Matrix } from '../base/geometry';
import { get, isPresent } from '../base/pdfObjects';
import type { ContentPart } from './contentStreams';
import type { GraphicsState } from './graphicsState';
import type { ContentObject, PageModel } from './model';
import type { PathBuilder } from './PathBuilder';
import type { ParsedContent } from './syntax/parseContent';
import { BUILDS_PATH } from './syntax/vocabulary';

/** The page's content, or one drawing of a form. */
export interface ContentSource {
  /** For the page, its first content stream. */
  ref: PDFObject;
  parsed: ParsedContent;
  resources: PDFObject;
  index: 0;
  /** "s0" for the page; "<parent's tag>/<resource name>@<index of the Do>" for a form. */
  tag: string;
  formPath: readonly string[];
  initialCTM: Matrix;
  /** Of the page: where each of its streams lies in the parsed bytes. */
  parts?: ContentPart[];
  /** Of a form: the operation that draws it, or sets it as the soft mask. */
  parent?: { source: ContentSource; op: number; name: string; ref: PDFObject };
  /** A soft mask, or a form inside one. */
  isInMask?: boolean;
}

/** Names a resource of the source among those of all sources. A slash in its name must not read as a step into a form. */
export function placeOf({ tag }: ContentSource, resName: string): string {
  return `${tag}/${resName.replaceAll('#', '#23').replaceAll('/', '#2F')}`;
}

/** A form takes what its own resources lack from the content that draws it, as readers let it. */
export function lookUp(source: ContentSource, category: string, name: string): PDFObject {
  const found = get(get(source.resources, category), name);
  return !source.parent || isPresent(found) ? found : lookUp(source.parent.source, category, name);
}

export interface PathDetail {
  path: PathBuilder;
  /** Its painting operator also sets a clip. */
  hasClip: boolean;
}

export interface ObjectDetail extends Partial<PathDetail> {
  source: ContentSource;
  object: ContentObject;
  /** Just before the operation that paints it; for ' and ", before their own line move. */
  before: GraphicsState;
  /** After the text position has advanced, and before a clip that the same operation sets. */
  after: GraphicsState;
  /** Objects that share it may change places. */
  scope: number;
  /** The indexes of the BT and the ET around it. */
  textBlock?: [begin: number, end: number];
}

/** The indexes of the operations that build a path. */
export function pathOps({ source, object }: ObjectDetail): number[] {
  const { first, last } = object.ops;
  const indexes = Array.from({ length: last - first }, (_, at) => first + at);
  return indexes.filter(index => BUILDS_PATH.has(source.parsed.operations[index]!.operator));
}

export interface PageDetails {
  /** The page, then the forms as they are entered. */
  sources: ContentSource[];
  /** By id, in paint order. */
  objects: Map<string, ObjectDetail>;
  endState: GraphicsState;
  /** How many q are left open at the end of the page. */
  stackDepth: number;
}

const detailsOfModel = new WeakMap<PageModel, PageDetails>();

export function keepPageDetails(model: PageModel, details: PageDetails): void {
  detailsOfModel.set(model, details);
}

export function getPageDetails(model: PageModel): PageDetails {
  const details = detailsOfModel.get(model);
  if (!details) throw new Error('Model was not created by interpretPage');
  return details;
}
