// The interpreter's place in one source: the state that operators change, and the recording of what they draw.
import type { PDFObject } from 'mupdf';
import { intersect, transformRect, union, type Rect } from '../base/geometry';
import { get } from '../base/pdfObjects';
import { streamsTouched } from './contentStreams';
import { copyState, type GraphicsState } from './graphicsState';
import type { ContentObject, DrawnObject, OperationRange } from './model';
import { lookUp, type ContentSource, type PathDetail } from './pageDetails';
import type { PageReading } from './PageReading';
import { PathBuilder } from './PathBuilder';
import { readOnce } from './readOnce';
import type { ContentOperation } from './syntax/parseContent';

/** One operation, as its handler sees it. */
export interface Step {
  operation: ContentOperation;
  index: number;
  /** The operand at that place; 0 when it is missing or no number. */
  number(place: number): number;
  /** The first operand; "" when it is no name. */
  name: string;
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

export class Walker {
  readonly stack: GraphicsState[] = [];
  path = new PathBuilder();
  /** The state before the current operation, when that is one which may draw. */
  before: GraphicsState;

  /** A form gets a walker of its own, so nothing that it does reaches the content around it. */
  constructor(
    readonly page: PageReading,
    readonly source: ContentSource,
    private readonly objects: ContentObject[],
    public state: GraphicsState,
    public marked?: MarkedContent,
  ) {
    this.before = state;
  }

  resource(category: 'ExtGState' | 'Font' | 'Properties' | 'Shading' | 'XObject', name: string): PDFObject {
    const key = `${category}/${name}`;
    const lookedUp = lookedUpIn(this.source.resources);
    const resource = lookedUp.get(key) ?? get(get(this.source.resources, category), name);
    lookedUp.set(key, resource);
    return this.page.options.formsBorrow && resource.isNull() ? lookUp(this.source, category, name) : resource;
  }

  newScope(): void {
    this.state.scope = this.page.nextScope();
  }

  copyState(): GraphicsState {
    this.page.budget.spend('listEntries', this.state.dash.length);
    return copyState(this.state);
  }

  /** A longer copy. Earlier states share the list, so it is never changed in place. */
  appended(list: readonly string[], entry: string): string[] {
    this.page.budget.spend('listEntries', list.length);
    return list.concat(entry);
  }

  /** Records an object that the current operation paints, with the state as it is now. */
  record(step: Step, bbox: Rect, particulars: Particulars, path?: PathDetail): ContentObject {
    const { page, source, state } = this;
    page.budget.spend('objects');
    page.budget.spend('bytes', source.tag.length);
    const ops = this.operationRange(path?.pathOps[0] ?? step.index, step.index);
    const drawn: DrawnObject = {
      id: `p${page.model.pageIndex}/${source.tag}/o${ops.first}-${ops.last}`,
      bbox,
      pageBBox: transformRect(bbox, page.model.userToPage),
      renderBBox: union(bbox, state.maskBBox ?? bbox),
      editability: { move: true, delete: true, recolor: true, opacity: true, reorder: true, replace: true, crop: true },
      ctm: [...state.ctm],
      z: page.details.length,
      formPath: source.formPath,
      ops,
      clipped: state.clip !== undefined,
      opacity: { fill: state.fillAlpha, stroke: state.strokeAlpha },
      markedContent: this.marked?.tags ?? [],
    };
    if (state.clip) drawn.clipBBox = intersect(bbox, state.clip);
    const object: ContentObject = Object.assign(drawn, particulars);
    this.objects.push(object);
    page.details.push({
      source,
      object,
      before: this.before,
      after: this.copyState(),
      scope: `${source.tag}/${state.scope}`,
      ...path,
    });
    return object;
  }

  private operationRange(first: number, last: number): OperationRange {
    const { parts, parsed, index } = this.source;
    const streams = parts ? streamsTouched(parts, parsed.operations[first]!.start, parsed.operations[last]!.end) : [index];
    return { first, last, stream: streams[0]!, streams };
  }
}
