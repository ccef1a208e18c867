// Takes what nothing draws out of resources: while a name leads to them, they are saved.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries, deleteEntries, entryCount } from '../../base/dictionaries';
import { entries, get, isPresent, objectId } from '../../base/pdfObjects';
import {
  allDrawings,
  CATEGORIES,
  DRAWING_CATEGORIES,
  drawingOf,
  drawingOfPage,
  drawingsOnPage,
  maskOf,
  usedNames,
  type Drawing,
  type Category,
  type UsedNames,
} from '../drawings';

/** Fonts stay: form fields and later edits use them without the content naming them. */
const PRUNED: Category[] = ['XObject', 'Pattern', 'ExtGState'];

/** Finds out what drawings use, and reads each of them once. */
export class Usage {
  /** The numbers of the resources that the drawings read so far use. */
  readonly objects = new Set<number>();
  readonly drawings: [Drawing, UsedNames][] = [];
  private readonly namesByHolder = new Map<number, UsedNames>();

  /** With the names that the forms inside it take from its resources, for want of their own. */
  read(drawing: Drawing): UsedNames {
    const key = objectId(drawing.holder) ?? -drawing.holder.pointer;
    const known = this.namesByHolder.get(key);
    if (known) return known;
    const used = usedNames(drawing);
    this.namesByHolder.set(key, used);
    this.drawings.push([drawing, used]);
    const waiting = CATEGORIES.flatMap(category => [...used[category]].map(name => ({ category, name })));
    for (const { category, name } of waiting) {
      const resource = get(get(drawing.resources, category), name);
      // Some programs list a picture's masks as well.
      for (const part of [resource, get(resource, 'SMask'), get(resource, 'Mask')]) this.objects.add(part.asIndirect());
      const inner = DRAWING_CATEGORIES.some(leading => leading === category) ? drawingOf(resource, drawing.resources) : undefined;
      if (inner) this.objects.add(inner.holder.asIndirect());
      for (const borrowed of inner ? this.borrowedBy(inner) : []) {
        if (!used[borrowed.category].has(borrowed.name)) waiting.push(borrowed);
        used[borrowed.category].add(borrowed.name);
      }
    }
    return used;
  }

  private borrowedBy(drawing: Drawing): { category: Category; name: string }[] {
    const used = this.read(drawing);
    const own = get(drawing.holder, 'Resources');
    return CATEGORIES.flatMap(category =>
      [...used[category]].filter(name => !isPresent(get(get(own, category), name))).map(name => ({ category, name })),
    );
  }
}

/**
 * Leaves a page or a form only the pictures, forms, patterns and graphics states that it draws. Where any go, it gets resources
 * of its own, so those who shared them keep theirs. With `deep`, the same for every form and pattern inside it, in place.
 */
export function pruneResources(pdf: PDFDocument, holder: PDFObject, { deep = false } = {}): void {
  const drawing = holder.isStream() ? drawingOf(holder, get(holder, 'Resources')) : drawingOfPage(holder);
  if (!drawing) return;
  const usage = new Usage();
  const used = usage.read(drawing);
  keepOnly(pdf, drawing, used);
  if (!deep) return;
  for (const [inner, names] of usage.drawings.slice(1)) {
    if (get(inner.holder, 'Resources').isDictionary()) keepOnly(pdf, inner, names);
  }
}

function keepOnly(pdf: PDFDocument, { holder, resources }: Drawing, used: UsedNames): void {
  const own = prunedCopy(pdf, resources, used);
  if (own) holder.put('Resources', own);
}

/** A new dictionary without what is unused in the `categories`; none when everything is used. */
export function prunedCopy(
  pdf: PDFDocument,
  resources: PDFObject,
  used: UsedNames,
  categories: readonly Category[] = PRUNED,
): PDFObject | undefined {
  let own: PDFObject | undefined;
  for (const category of categories) {
    const list = get(resources, category);
    const kept = copyEntries(pdf, list, name => used[category].has(name));
    if (entryCount(kept) < entryCount(list)) (own ??= copyEntries(pdf, resources)).put(category, kept);
  }
  return own;
}

/** Of these resources, takes those that no page draws any more out of all lists, and answers their numbers. */
export function removeUndrawn(pdf: PDFDocument, candidates: ReadonlySet<number>): Set<number> {
  if (!candidates.size) return new Set();
  const lists = listsHolding(pdf, candidates);
  const listed = lists.flatMap(list => entries(list).flatMap(([, resource]) => numbersOf(resource)));
  // What no list holds can't be drawn, so the pages are read only until all others have been met.
  let sought = [...new Set(listed)].filter(number => candidates.has(number));
  const usage = new Usage();
  for (let index = 0, count = pdf.countPages(); index < count && sought.length; index++) {
    for (const drawing of drawingsOnPage(pdf.findPage(index))) usage.read(drawing);
    sought = sought.filter(number => !usage.objects.has(number));
  }
  const undrawn = new Set([...candidates].filter(number => !usage.objects.has(number)));
  for (const list of lists) deleteEntries(list, (_, value) => isAmong(value, undrawn));
  return undrawn;
}

/** A graphics state counts by the form of its soft mask too. */
function numbersOf(resource: PDFObject): number[] {
  return [resource, maskOf(resource)].flatMap(object => objectId(object) ?? []);
}

function isAmong(resource: PDFObject, numbers: ReadonlySet<number>): boolean {
  return numbersOf(resource).some(number => numbers.has(number));
}

function listsHolding(pdf: PDFDocument, numbers: ReadonlySet<number>): PDFObject[] {
  const lists = new Map<number, PDFObject>();
  const add = (resources: PDFObject) => {
    for (const list of CATEGORIES.map(category => get(resources, category))) lists.set(list.pointer, list);
  };
  for (const { holder, resources } of allDrawings(pdf)) {
    add(resources);
    // A page that has resources of its own now may have left those of its parents to nobody.
    const parent = get(holder, 'Parent');
    if (parent.isDictionary()) add(parent.getInheritable('Resources'));
  }
  const ofFields = pdf.getTrailer().get('Root', 'AcroForm', 'DR');
  add(ofFields);
  // Fields write with these whenever they are filled in.
  lists.delete(get(ofFields, 'Font').pointer);
  return [...lists.values()].filter(list => entries(list).some(([, value]) => isAmong(value, numbers)));
}
