// The interpreter's place in one source: the state that operators change, and the recording of what they draw.
import type { PDFObject } from 'mupdf';
import type { Editability } from '../../shared/operations/objects';
import { intersect, transformRect, union, type Rect } from '../base/geometry';
import { get } from '../base/pdfObjects';
import { streamsTouched } from './contentStreams';
import { copyState, isSameState, type GraphicsState } from './graphicsState';
import type { ContentObject, DrawnObject, OperationRange } from './model';
import { lookUp, type ContentSource, type PathDetail } from './pageDetails';
import type { PageReading } from './PageReading';
import { PathBuilder } from './PathBuilder';
import { readOnce } from './readOnce';
import { name } from './syntax/operands';
import type { ContentOperation } from './syntax/parseContent';

/** One operation, as its handler sees it. */
export class Step {
  constructor(
    readonly operation: ContentOperation,
    readonly index: number,
  ) {}

  /** The operand at that place; 0 when it is missing or no number. */
  number(place: number): number {
    const operand = this.operation.operands[place];
    return typeof operand === 'number' ? operand : 0;
  }

  /** The first operand; "" when it is no name. */
  get name(): string {
    return name(this.operation.operands[0]);
  }
}

export type OperatorHandlers = Record<string, (walker: Walker, step: Step) => void>;

/** The innermost open marked content. */
export interface MarkedContent {
  outer?: MarkedContent;
  /** Its own tag last. */
  tags: readonly string[];
  /** Its own, else that of the content around it. */
  actual?: { actualText: string; actualTextSpan: string };
}

/** The fields that an object's kind adds. */
export type Particulars<Kind = ContentObject> = Kind extends ContentObject ? Omit<Kind, keyof DrawnObject> : never;

/** By "<category>/<name>", for all sources that share the resource dictionary. */
const lookedUpIn = readOnce(() => new Map<string, PDFObject>());

const EDITABLE: Editability = {
  move: true,
  delete: true,
  recolor: true,
  opacity: true,
  reorder: true,
  replace: true,
  crop: true,
};

/** The streams of what a form draws. */
const OF_FORM = [0];
const UNMARKED: readonly string[] = [];

export class Walker {
  readonly stack: GraphicsState[] = [];
  private readonly steps: number[] = [];
  path = new PathBuilder(this.steps);
  /** The state before the current operation, when that is one which may draw. */
  before: GraphicsState;
  private kept?: GraphicsState;
  private lastOpacity = { fill: 1, stroke: 1 };

  /** A form gets a walker of its own, so nothing that it does reaches the content around it. */
  constructor(
    readonly page: PageReading,
    readonly source: ContentSource,
    private readonly objects: ContentObject[],
    public state: GraphicsState,
    public marked?: MarkedContent,
  ) {
    // Inside a form, objects can't change places with those around it.
    this.newScope();
    this.before = state;
  }

  resource(category: 'ExtGState' | 'Font' | 'Properties' | 'Shading' | 'XObject', name: string): PDFObject {
    const key = `${category}/${name}`;
    const lookedUp = lookedUpIn(this.source.resources);
    const resource = lookedUp.get(key) ?? get(get(this.source.resources, category), name);
    lookedUp.set(key, resource);
    return this.page.options.formsBorrow && resource.isNull() ? lookUp(this.source, category, name) : resource;
  }

  /** Answers the path that ends here, and begins the next. */
  takePath(): PathBuilder {
    const { path } = this;
    this.path = new PathBuilder(this.steps);
    return path;
  }

  newScope(): void {
    this.state.scope = this.page.nextScope();
  }

  /** The state as it is now, to be kept. All that is drawn in one state shares it. */
  keepState(): GraphicsState {
    if (!this.kept || !isSameState(this.kept, this.state)) this.kept = copyState(this.state);
    return this.kept;
  }

  /** A longer copy. Earlier states share the list, so it is never changed in place. */
  appended(list: readonly string[], entry: string): string[] {
    this.page.budget.spend('listEntries', list.length);
    return list.concat(entry);
  }

  /** Records an object that the current operation paints, with the state as it is now. The `particulars` become that object. */
  record(step: Step, bbox: Rect, particulars: Particulars, path?: PathDetail): ContentObject {
    const { page, source, state } = this;
    page.budget.spend('objects');
    page.budget.spend('bytes', source.tag.length);
    const ops = this.operationRange(path?.path.firstOperation ?? step.index, step.index);
    const drawn: DrawnObject = {
      // It is named once the whole page has been read.
      id: '',
      bbox,
      pageBBox: transformRect(bbox, page.model.userToPage),
      renderBBox: state.maskBBox ? union(bbox, state.maskBBox) : bbox,
      editability: EDITABLE,
      ctm: state.ctm,
      z: page.details.length,
      formPath: source.formPath,
      ops,
      clipped: state.clip !== undefined,
      opacity: this.opacity(),
      markedContent: this.marked?.tags ?? UNMARKED,
    };
    if (state.clip) drawn.clipBBox = intersect(bbox, state.clip);
    // In this order, since V8 makes slow maps of objects that are given more than a dozen fields in this way.
    const object: ContentObject = Object.assign(particulars, drawn);
    this.objects.push(object);
    page.details.push({
      source,
      object,
      before: this.before,
      after: this.keepState(),
      scope: state.scope,
      ...path,
    });
    return object;
  }

  /** Those that follow each other share it. */
  private opacity(): DrawnObject['opacity'] {
    const { fillAlpha: fill, strokeAlpha: stroke } = this.state;
    if (this.lastOpacity.fill !== fill || this.lastOpacity.stroke !== stroke) this.lastOpacity = { fill, stroke };
    return this.lastOpacity;
  }

  private operationRange(first: number, last: number): OperationRange {
    const { parts, parsed } = this.source;
    const streams = parts ? streamsTouched(parts, parsed.operations[first]!.start, parsed.operations[last]!.end) : OF_FORM;
    return { first, last, stream: streams[0]!, streams };
  }
}
