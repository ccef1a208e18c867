// The changes to a page's content, or to one drawing of a form. They are written into new objects, since others may share the old.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries } from '../../base/dictionaries';
import { latinBytes, latinText } from '../../base/latinText';
import { get, isPresent } from '../../base/pdfObjects';
import { STAMP_PREFIX } from '../../content/changing/ownMarks';
import { pruneResources } from '../../content/changing/pruneResources';
import { maskOf } from '../../content/drawings';
import { lookUp, type ContentSource, type ObjectDetail } from '../../content/pageDetails';
import { name, serializeName } from '../../content/syntax/operands';
import { serializeContent, type ContentOperation } from '../../content/syntax/parseContent';
import { changedParts, streamLike } from '../streams';
import type { Leftovers } from './Leftovers';

const NEW_NAME = 'PellixRedacted';

/** An empty text deletes the operation. */
export function replaceOperation(operation: ContentOperation, text: string): void {
  operation.replacement = latinBytes(text ? ` ${text} ` : ' ');
}

export function isDeleted({ replacement }: ContentOperation): boolean {
  return replacement?.length === 1;
}

export class ContentRewrite {
  /** What the content draws, by the index of the operation that paints it. */
  readonly objects = new Map<number, ObjectDetail>();
  /** The indexes of the operations whose drawing has lost something. */
  readonly touched = new Set<number>();
  /** The pictures and forms that it no longer draws where it did, by number, each with what stands in its place. */
  readonly replaced = new Map<number, PDFObject | undefined>();
  private readonly repainted = new Set<number>();
  private readonly added = { XObject: new Map<string, PDFObject>(), ExtGState: new Map<string, PDFObject>() };

  constructor(
    private readonly pdf: PDFDocument,
    readonly source: ContentSource,
  ) {}

  get operations(): ContentOperation[] {
    return this.source.parsed.operations;
  }

  remove(index: number): void {
    this.change(index, '');
  }

  /** Has other content take the place of an operation that paints a shape. */
  repaint(index: number, content: string): void {
    this.repainted.add(index);
    this.change(index, content);
  }

  /** Whether nothing is left of what the operation painted. */
  isGone(index: number): boolean {
    return this.repainted.has(index) || isDeleted(this.operations[index]!);
  }

  /** Answers its name as content writes it. */
  add(xobject: PDFObject, key = this.freeName('XObject')): string {
    this.added.XObject.set(key, xobject);
    return serializeName(key);
  }

  /** Has the operation draw another picture or form. A stamp keeps its name, by which it is found. */
  drawInstead(index: number, xobject: PDFObject): void {
    const object = this.objects.get(index)?.object;
    const stampName = object?.kind === 'form' && object.resName.startsWith(STAMP_PREFIX) ? object.resName : undefined;
    this.change(index, `${this.add(xobject, stampName)} Do`, xobject);
  }

  /** Has the operation set a graphics state like its own, with another form as the soft mask. */
  maskInstead(index: number, form: PDFObject): void {
    const old = lookUp(this.source, 'ExtGState', name(this.operations[index]!.operands[0]));
    const state = copyEntries(this.pdf, old);
    state.put('SMask', copyEntries(this.pdf, get(old, 'SMask'))).put('G', form);
    const key = this.freeName('ExtGState');
    this.added.ExtGState.set(key, state);
    this.replaced.set(maskOf(old).asIndirect(), form);
    this.change(index, `${serializeName(key)} gs`);
  }

  /** Streams that have not changed stay, and the others keep their places and their keys. */
  writeToPage(page: PDFObject, leftovers: Leftovers): void {
    const { pdf, source } = this;
    const parts = source.parts ?? [];
    const changed = changedParts(source.parsed, parts);
    const streams = parts.map(({ ref, index }) => {
      if (!changed.has(index)) return ref;
      leftovers.noteOldContent(ref);
      return streamLike(pdf, ref, changed.get(index)!);
    });
    page.put('Contents', streams.length === 1 ? streams[0] : streams);
    this.writeResources(page);
  }

  writeAsForm(leftovers: Leftovers): PDFObject {
    const { ref, parsed } = this.source;
    const bytes = serializeContent(parsed);
    const added = Object.values(this.added).flatMap(list => [...list.values()].map(String));
    const write = () => {
      const form = streamLike(this.pdf, ref, bytes);
      this.writeResources(form);
      return form;
    };
    // One without resources draws other things on each page.
    if (!isPresent(get(ref, 'Resources'))) return write();
    return leftovers.sharedCopy([ref.asIndirect(), added, latinText(bytes)].join('\n'), write);
  }

  private change(index: number, text: string, successor?: PDFObject): void {
    const object = this.objects.get(index)?.object;
    if (object?.kind === 'image' || object?.kind === 'form') this.replaced.set(object.objNum, successor);
    replaceOperation(this.operations[index]!, text);
    this.touched.add(index);
  }

  private freeName(category: keyof typeof this.added): string {
    const taken = this.added[category];
    let number = taken.size;
    while (taken.has(NEW_NAME + number) || isPresent(lookUp(this.source, category, NEW_NAME + number))) number++;
    return NEW_NAME + number;
  }

  private writeResources(holder: PDFObject): void {
    const longer = Object.entries(this.added).filter(([, added]) => added.size > 0);
    if (!longer.length && !this.replaced.size) return;
    const resources = copyEntries(this.pdf, this.source.resources);
    for (const [category, added] of longer) {
      const list = resources.put(category, copyEntries(this.pdf, get(resources, category)));
      for (const [key, resource] of added) list.put(key, resource);
    }
    holder.put('Resources', resources);
    pruneResources(this.pdf, holder);
  }
}
