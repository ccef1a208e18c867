// What removed content leaves elsewhere in the document. Finding that takes a walk through all of it, so pages share one.
import type { PDFDocument, PDFObject } from 'mupdf';
import { isInvisible } from '../../annots/annotations';
import { deleteEntries, deleteFromArray, emptyDictionary } from '../../base/dictionaries';
import {
  annotationsOf,
  catalogOf,
  elements,
  firstVisits,
  get,
  identityOf,
  isPresent,
  n,
  pageRefs,
  subtypeOf,
} from '../../base/pdfObjects';
import { removeUndrawn, Usage } from '../../content/changing/pruneResources';
import { namesPageContent } from '../../content/changing/oldContent';
import { contentRefs } from '../../content/contentStreams';
import { drawingOf, usedNames } from '../../content/drawings';
import { DESCRIPTION_KEYS } from '../../content/syntax/vocabulary';
import { treePairs } from '../../base/trees';
import { fieldNodes } from '../../forms/fieldTree';
import { appearanceStreams } from '../../resources/scanResources';
import { forgetWordSigns, type WordSign } from './forgetWordSigns';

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
  /** The streams of pages in whose place others stand, by number. */
  private readonly contents = new Set<number>();
  /** "<number of the page or form> <marked-content id>"; and with the number 0, for tags that name no page. */
  private readonly sections = new Set<string>();
  /** The same for those that drew nothing before, without the number 0. */
  private readonly emptySections = new Set<string>();
  private readonly annotations = new Set<number>();
  private readonly wordSigns: WordSign[] = [];
  private readonly unused = new Set<number>();
  /** The forms that tags name as their content, by number. Since another program's change, no page may draw them. */
  private readonly taggedForms = new Set<number>();
  /** By identity. Holding them keeps their addresses from being given to others. */
  private readonly lists = new Map<number, PDFObject>();
  private annotationsOnPages?: Set<number>;
  private strays?: PDFObject[];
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

  noteOldContent(stream: PDFObject): void {
    this.contents.add(stream.asIndirect());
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

  /** A resource that leaves the lists, unless some page uses it. */
  noteUnused(resource: PDFObject): void {
    if (resource.isIndirect()) this.unused.add(resource.asIndirect());
  }

  /** The same for all that a form uses, at any depth. */
  noteUsedBy(form: PDFObject): void {
    const drawing = drawingOf(form, get(form, 'Resources'));
    const usage = new Usage();
    if (drawing) usage.read(drawing);
    for (const number of usage.objects) if (number) this.unused.add(number);
  }

  /** Many pages may share one list of resources. */
  isFirstLookAt(list: PDFObject): boolean {
    if (this.lists.has(identityOf(list))) return false;
    this.lists.set(identityOf(list), list);
    return true;
  }

  /** As the pages were when this was first asked. */
  isOnPage(annotation: PDFObject): boolean {
    this.annotationsOnPages ??= new Set(this.annotationsNow().map(identityOf));
    return this.annotationsOnPages.has(identityOf(annotation));
  }

  /** The form's widgets that no page lists: twins of those that show, or what another program has left behind. */
  strayWidgets(): PDFObject[] {
    this.strays ??= fieldNodes(this.pdf).filter(node => subtypeOf(node) === 'Widget' && !this.isOnPage(node));
    return this.strays;
  }

  noteSection(holder: PDFObject, id: number): void {
    this.sections.add(`${holder.asIndirect()} ${id}`).add(`0 ${id}`);
  }

  noteEmptySection(holder: PDFObject, id: number): void {
    this.emptySections.add(`${holder.asIndirect()} ${id}`);
  }

  noteWordSign(sign: WordSign): void {
    this.wordSigns.push(sign);
  }

  noteAnnotation(annotation: PDFObject): void {
    if (annotation.isIndirect()) this.annotations.add(annotation.asIndirect());
  }

  clear(): void {
    forgetWordSigns(this.pdf, this.wordSigns);
    const undrawn = removeUndrawn(this.pdf, new Set([...this.replaced.keys(), ...this.unused]));
    if (this.contents.size + this.replaced.size + this.sections.size + this.emptySections.size + this.annotations.size > 0)
      this.clearStructure(undrawn);
    for (const number of this.unreadContents()) emptyDictionary(this.pdf.newIndirect(number));
    const gone = [...undrawn].filter(number => number && this.replaced.has(number));
    // A box shows another of its appearances when it is ticked, and a hidden comment may be shown again.
    const appearances = this.taggedForms.size ? this.annotationsNow().flatMap(appearanceStreams) : [];
    for (const appearance of appearances) this.taggedForms.delete(appearance.asIndirect());
    gone.push(...removeUndrawn(this.pdf, this.taggedForms));
    const shown = gone.length ? this.shownAppearances() : new Set();
    // Whatever else may still lead to them, such as a button's icon or an editor's private data, finds nothing.
    for (const number of gone) if (!shown.has(number)) emptyDictionary(this.pdf.newIndirect(number));
  }

  /** Pages may share a stream, of which only some have been changed. */
  private unreadContents(): number[] {
    const pages = this.contents.size ? pageRefs(this.pdf) : [];
    const read = new Set(pages.flatMap(contentRefs).map(stream => stream.asIndirect()));
    return [...this.contents].filter(number => number && !read.has(number));
  }

  /** What was content on one page may be an annotation on others, such as headers that were baked before the redaction. */
  private shownAppearances(): Set<number> {
    const shown = this.annotationsNow().filter(annotation => !isInvisible(annotation));
    return new Set(shown.map(annotation => get(get(annotation, 'AP'), 'N').asIndirect()));
  }

  private annotationsNow(): PDFObject[] {
    return pageRefs(this.pdf).flatMap(annotationsOf);
  }

  private clearStructure(undrawn: Set<number>): void {
    const isNew = firstVisits();
    const root = get(catalogOf(this.pdf), 'StructTreeRoot');
    this.clearTags({ element: root, page: 0 }, undrawn, isNew);
    // Some programs take tags only out of the tree, and leave them in the list of what belongs to each page.
    for (const [, listed] of treePairs(get(root, 'ParentTree'), 'Nums'))
      for (const element of listed.isArray() ? elements(listed) : [listed])
        if (element.isDictionary() && isNew(element)) this.clearTags({ element, page: 0 }, undrawn, isNew);
  }

  private clearTags(first: Tag, undrawn: Set<number>, isNew: (element: PDFObject) => boolean): void {
    const waiting = [first];
    for (let tag = waiting.pop(); tag; tag = waiting.pop()) {
      const list = get(tag.element, 'K');
      const kids = list.isArray() ? elements(list) : [list];
      const { page: tagPage } = tag;
      if (kids.length > 0 && kids.every(kid => this.emptySections.has(sectionOf(kid, tagPage)))) stripTag(tag);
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
    const object = get(content, 'Obj').asIndirect();
    return object ? this.annotations.has(object) || this.replaced.has(object) : this.sections.has(sectionOf(content, page));
  }

  private followReplacement(content: PDFObject, undrawn: Set<number>): void {
    // It may be the page's content as it was before some earlier change. Without it, the page's present one is meant.
    if (namesPageContent(content)) content.delete('Stm');
    for (const key of ['Stm', 'Obj']) {
      const number = get(content, key).asIndirect();
      const successor = undrawn.has(number) && this.replaced.get(number);
      if (successor) content.put(key, successor);
    }
    const form = get(content, 'Stm').asIndirect();
    if (form) this.taggedForms.add(form);
  }
}

/** `content` is a marked-content id, or a reference to marked content. */
function sectionOf(content: PDFObject, page: number): string {
  const form = namesPageContent(content) ? 0 : get(content, 'Stm').asIndirect();
  const holder = form || get(content, 'Pg').asIndirect() || page;
  return `${holder} ${n(content.isNumber() ? content : get(content, 'MCID'), -1)}`;
}

function stripTag({ element }: Tag): void {
  deleteEntries(element, key => key === 'T' || DESCRIPTION_KEYS.includes(key));
}

function stripWithParents(first: Tag): void {
  for (let tag: Tag | undefined = first; tag; tag = tag.parent) stripTag(tag);
}
