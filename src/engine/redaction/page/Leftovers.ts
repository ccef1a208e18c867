// What removed content leaves elsewhere in the document. Finding that takes a walk through all of it, so pages share one.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries, deleteFromArray, emptyDictionary } from '../../base/dictionaries';
import { annotationsOf, catalogOf, elements, firstVisits, get, identityOf, isPresent, n } from '../../base/pdfObjects';
import { DRAWING_CATEGORIES, drawingOf, usedNames } from '../../content/drawings';
import { removeUndrawn } from '../../content/changing/pruneResources';
import { DESCRIPTION_KEYS } from './removeDescriptions';

/** An element of the structure tree, with the number of the page that it or its nearest parent names, else 0. */
interface Tag {
  element: PDFObject;
  page: number;
  parent?: Tag;
}

/** Runs `work`, then clears up what it has noted. */
export function withLeftovers<Result>(pdf: PDFDocument, work: (leftovers: Leftovers) => Result): Result {
  const leftovers = new Leftovers(pdf);
  const result = work(leftovers);
  leftovers.clear();
  return result;
}

export class Leftovers {
  /** Pictures and forms by number, each with what was drawn in its place. */
  private readonly replaced = new Map<number, PDFObject | undefined>();
  /** "<number of the page or form> <marked-content id>"; and with the number 0, for tags that name no page. */
  private readonly sections = new Set<string>();
  private readonly annotations = new Set<number>();
  private readonly fonts = new Set<number>();
  private annotationsOnPages?: Set<number>;
  private readonly copies = new Map<string, unknown>();

  constructor(private readonly pdf: PDFDocument) {}

  /** Pages that lose the same part of a shared picture or form, such as a letterhead, share its copy too. `loss` tells both. */
  sharedCopy<Copy>(loss: string, make: () => Copy): Copy {
    if (!this.copies.has(loss)) this.copies.set(loss, make());
    return this.copies.get(loss) as Copy;
  }

  noteReplaced(number: number, successor?: PDFObject): void {
    this.replaced.set(number, successor);
  }

  /** With everything that it draws in turn, which shared resources may list. */
  noteRemoved(xobject: PDFObject, around: PDFObject): void {
    if (!xobject.isIndirect() || this.replaced.has(xobject.asIndirect())) return;
    this.noteReplaced(xobject.asIndirect());
    const drawing = drawingOf(xobject, around);
    if (!drawing) return;
    for (const name of usedNames(drawing).XObject)
      this.noteRemoved(get(get(drawing.resources, 'XObject'), name), drawing.resources);
  }

  /** One with which a page no longer writes. */
  noteFont(font: PDFObject): void {
    if (font.isIndirect()) this.fonts.add(font.asIndirect());
  }

  /** As the pages were when this was first asked. */
  isOnPage(annotation: PDFObject): boolean {
    const { pdf } = this;
    this.annotationsOnPages ??= new Set(
      Array.from({ length: pdf.countPages() }, (_, index) => annotationsOf(pdf.findPage(index)).map(identityOf)).flat(),
    );
    return this.annotationsOnPages.has(identityOf(annotation));
  }

  noteSection(holder: PDFObject, id: number): void {
    this.sections.add(`${holder.asIndirect()} ${id}`).add(`0 ${id}`);
  }

  noteAnnotation(annotation: PDFObject): void {
    if (annotation.isIndirect()) this.annotations.add(annotation.asIndirect());
  }

  clear(): void {
    const undrawn = removeUndrawn(this.pdf, new Set([...this.replaced.keys(), ...this.fonts]), DRAWING_CATEGORIES);
    if (this.replaced.size + this.sections.size + this.annotations.size > 0) this.clearStructure(undrawn);
    // Whatever else may still lead to them, such as a button's icon or an editor's private data, finds nothing.
    for (const number of undrawn) if (number && this.replaced.has(number)) emptyDictionary(this.pdf.newIndirect(number));
  }

  private clearStructure(undrawn: Set<number>): void {
    const isNew = firstVisits();
    const waiting: Tag[] = [{ element: get(catalogOf(this.pdf), 'StructTreeRoot'), page: 0 }];
    for (let tag = waiting.pop(); tag; tag = waiting.pop()) {
      const list = get(tag.element, 'K');
      const kids = list.isArray() ? elements(list) : [list];
      for (const kid of kids) {
        const page = get(kid, 'Pg').asIndirect() || tag.page;
        if (isPresent(get(kid, 'S'))) {
          if (isNew(kid)) waiting.push({ element: kid, page, parent: tag });
          continue;
        }
        if (this.hasLost(kid, page)) stripWithParents(tag);
        this.followReplacement(kid, undrawn);
      }
      const isGone = (kid: PDFObject) => this.annotations.has(get(kid, 'Obj').asIndirect());
      if (this.annotations.size && isGone(list)) tag.element.delete('K');
      else if (this.annotations.size) deleteFromArray(list, isGone);
    }
  }

  /** `content` is a marked-content id, or a reference to marked content or to an object. */
  private hasLost(content: PDFObject, page: number): boolean {
    if (content.isNumber()) return this.sections.has(`${page} ${n(content)}`);
    const object = get(content, 'Obj').asIndirect();
    if (object) return this.annotations.has(object) || this.replaced.has(object);
    const form = get(content, 'Stm').asIndirect();
    return this.sections.has(`${form || page} ${n(get(content, 'MCID'), -1)}`);
  }

  private followReplacement(content: PDFObject, undrawn: Set<number>): void {
    for (const key of ['Stm', 'Obj']) {
      const number = get(content, key).asIndirect();
      const successor = undrawn.has(number) && this.replaced.get(number);
      if (successor) content.put(key, successor);
    }
  }
}

function stripWithParents(first: Tag): void {
  for (let tag: Tag | undefined = first; tag; tag = tag.parent) {
    deleteEntries(tag.element, key => key === 'T' || DESCRIPTION_KEYS.includes(key));
  }
}
