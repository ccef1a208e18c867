// One edit of one page: it replaces the bytes of some operations, and keeps every other byte and every shared object as it is.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { Capability } from '../../../shared/operations/objects';
import { invert, transformRect, union, type Rect } from '../../base/geometry';
import { latinBytes } from '../../base/latinText';
import { get, rectOf } from '../../base/pdfObjects';
import { pruneResources } from '../../content/changing/pruneResources';
import { forgetCopies } from '../../content/changing/oldContent';
import { contentRefs } from '../../content/contentStreams';
import type { PageModel } from '../../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../../content/pageDetails';
import { serializeName } from '../../content/syntax/operands';
import { serializeContent } from '../../content/syntax/parseContent';
import { PATH_OPERATORS } from '../../content/syntax/vocabulary';
import { readModel } from '../../document/pageModel';
import { invalidateFontCache } from '../../fonts/resolveFont';
import { StaleObjectError, UnsupportedEditError } from '../errors';
import { pageResources, PrivateResources } from '../PrivateResources';
import { retireUndrawn } from '../retireUndrawn';
import { callBy, callOf, mapIds, type NewIds, type Relocations } from './mapIds';
import { markSpent, startingModel } from './startingModel';
import { newStream, rewriteStream, writePageContent } from './writeStreams';

export interface ContentEditOptions {
  /** Saves the reading of the page, if it is still current. An edit that replaces anything uses it up. */
  model?: PageModel;
  /** Also move and delete the program's own text boxes, and text of fonts that don't say how it reads. */
  allowShapedText?: boolean;
  allowUnreadText?: boolean;
}

export interface ContentEditResult {
  /** The page as it is now. Hand it to the next edit, or keep it as the page's model. */
  model: PageModel;
  newIds: NewIds;
}

/** Use it inside one change of the document: a session that fails part way leaves its writes behind. */
export class EditSession {
  readonly model: PageModel;
  /** Without those inside a form that is a target itself. */
  readonly targets: ObjectDetail[];
  readonly relocations: Relocations = new Map();

  private readonly chosen: ReadonlySet<ObjectDetail>;
  private readonly formsChosen: ReadonlySet<ContentSource>;
  private readonly changed = new Set<ContentSource>();
  private readonly formCopies = new Map<ContentSource, PDFObject>();
  private readonly privateResources = new Map<ContentSource, PrivateResources>();
  private leavesUndrawn = false;

  constructor(
    readonly doc: PDFDocument,
    readonly pageIndex: number,
    ids: readonly string[],
    operation?: Capability,
    known?: PageModel,
  ) {
    const model = startingModel(doc, pageIndex, known, true);
    markSpent(model);
    this.model = model;
    this.chosen = new Set(ids.map(id => detailOf(model, id)));
    this.formsChosen = sourcesDrawnBy(model, this.chosen);
    this.targets = [...this.chosen].filter(({ source }) => !this.formsChosen.has(source));
    for (const target of this.targets) assertEditable(target, operation);
  }

  /** Whether the object is a target, or is drawn by one. */
  covers(detail: ObjectDetail): boolean {
    return this.chosen.has(detail) || this.coversSource(detail.source);
  }

  coversSource(source: ContentSource): boolean {
    return this.formsChosen.has(source);
  }

  /** The resources of the page, or of this session's copy of a form, to which names may be added. */
  resource(source: ContentSource): PrivateResources {
    const resources =
      this.privateResources.get(source) ??
      (source.parent
        ? new PrivateResources(this.doc, this.copyOf(source), source.resources)
        : pageResources(this.doc, this.pageIndex));
    this.privateResources.set(source, resources);
    return resources;
  }

  /** Writes the content in place of all of the object's operations. */
  replace({ source, object }: ObjectDetail, content: string): void {
    const { first, last } = object.ops;
    for (let index = first; index <= last; index++) this.replaceOperation(source, index, index === first ? content : '');
  }

  /** The content brings its own white space. */
  replaceOperation(source: ContentSource, index: number, content: string): void {
    if (source.parent) this.copyOf(source);
    source.parsed.operations[index]!.replacement = latinBytes(content);
    this.changed.add(source);
  }

  /** Makes the form show what is drawn there, in user space. */
  widenForm(form: ContentSource, room: Rect): void {
    const copy = this.copyOf(form);
    copy.put('BBox', union(rectOf(get(copy, 'BBox')) ?? room, transformRect(room, invert(form.initialCTM))));
  }

  /** Says that a picture or a form may no longer be drawn: while its name stays in the resources, it would be saved. */
  dropUndrawn(): void {
    this.leavesUndrawn = true;
  }

  finish(): ContentEditResult {
    this.write();
    const model = readModel(this.doc, this.pageIndex);
    return { model, newIds: mapIds(this.model, model, this.relocations) };
  }

  /** For those who don't ask what has become of the page. */
  write(): void {
    const { doc, pageIndex } = this;
    const page = doc.findPage(pageIndex);
    const streams = new Set(contentRefs(page).map(stream => stream.asIndirect()));
    for (const source of this.changed) {
      if (source.parent) rewriteStream(this.copyOf(source), serializeContent(source.parsed));
      else writePageContent(doc, page, source, this.streamsOfTargetsIn(source));
    }
    if (this.leavesUndrawn) for (const holder of [...this.formCopies.values(), page]) pruneResources(doc, holder);
    // Resources that other pages share would keep a form as it was before the edit.
    retireUndrawn(doc, new Map(Array.from(this.formCopies, ([form, copy]) => [form.ref.asIndirect(), copy])));
    if (this.changed.size) forgetCopies(doc, [page, ...this.formCopies.values()], streams);
    invalidateFontCache(doc);
  }

  /** Other pages, and other places on this one, go on drawing the form itself. */
  private copyOf(form: ContentSource): PDFObject {
    const earlier = this.formCopies.get(form);
    if (earlier) return earlier;
    const parent = form.parent!;
    const parentResources = this.resource(parent.source);
    const copy = newStream(this.doc, form.parsed.bytes, form.ref);
    this.formCopies.set(form, copy);
    this.replaceOperation(parent.source, parent.op, `\n${serializeName(parentResources.add('PellixForm', copy))} Do\n`);
    this.dropUndrawn();
    return copy;
  }

  private streamsOfTargetsIn(source: ContentSource): Set<number> {
    return new Set(this.targets.flatMap(target => (target.source === source ? target.object.ops.streams : [])));
  }
}

export function detailOf(model: PageModel, id: string): ObjectDetail {
  const detail = getPageDetails(model).objects.get(id);
  if (!detail) throw new StaleObjectError(id);
  return detail;
}

/** After the page's content or fonts have changed. */
export function readAgain(doc: PDFDocument, pageIndex: number): PageModel {
  invalidateFontCache(doc);
  return readModel(doc, pageIndex);
}

/** Without an operation it only asks whether the object's bytes can be replaced at all. */
export function assertEditable({ source, object }: ObjectDetail, operation?: Capability): void {
  const { id, editability, ops } = object;
  if (operation && !editability[operation])
    throw new UnsupportedEditError(operation, id, editability.reason ?? 'Operation is unsupported');
  if (object.kind !== 'path') return;
  if (source.parsed.operations.slice(ops.first, ops.last + 1).some(({ operator }) => !PATH_OPERATORS.has(operator)))
    throw new UnsupportedEditError(operation ?? 'replace', id, 'Path has interleaved state changes');
}

/** The content of the forms among the objects, and of all forms inside those. */
function sourcesDrawnBy(model: PageModel, objects: ReadonlySet<ObjectDetail>): Set<ContentSource> {
  const calls = new Set([...objects].map(callBy));
  const drawn = new Set<ContentSource>();
  for (const source of getPageDetails(model).sources) {
    const { parent } = source;
    if (parent && (drawn.has(parent.source) || calls.has(callOf(source)))) drawn.add(source);
  }
  return drawn;
}
