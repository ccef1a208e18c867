// Takes comments off a page, with their replies and pop-ups.
import type { PDFObject, PDFPage } from 'mupdf';
import { deleteEntries, deleteFromArray, emptyDictionary } from '../base/dictionaries';
import { annotationsOf, get, subtypeOf } from '../base/pdfObjects';
import { findAnnot, repliedId } from './annotations';

/** Fails unless every id is on the page. */
export function assertOnPage(page: PDFPage, ids: number[]): void {
  for (const id of ids) findAnnot(page, id);
}

/** Answers how many went, replies included. */
export function deleteAnnots(page: PDFObject, ids: number[]): number {
  const going = withDependants(annotationsOf(page), ids);
  removeFromPage(page, going);
  return going.size;
}

/** The ids, and those of the candidates that answer one of them, at any depth. */
export function withDependants(candidates: PDFObject[], ids: Iterable<number>): Set<number> {
  const dependants = new Map<number, number[]>();
  for (const candidate of candidates) {
    const parent = repliedId(candidate);
    if (parent && subtypeOf(candidate) !== 'Popup')
      dependants.set(parent, [...(dependants.get(parent) ?? []), candidate.asIndirect()]);
  }
  const found = new Set(ids);
  for (const id of found) for (const dependant of dependants.get(id) ?? []) found.add(dependant);
  return found;
}

/** Their dictionaries are emptied, since the structure tree would keep them in the saved file. */
export function removeFromPage(page: PDFObject, ids: ReadonlySet<number>): void {
  const entries = annotationsOf(page).filter(entry => entry.isIndirect());
  const named = entries.filter(entry => ids.has(entry.asIndirect()));
  const popupIds = new Set(named.map(entry => get(entry, 'Popup').asIndirect()));
  const isTheirs = (popup: PDFObject) => popupIds.has(popup.asIndirect()) || ids.has(get(popup, 'Parent').asIndirect());
  const going = [...named, ...entries.filter(entry => subtypeOf(entry) === 'Popup' && isTheirs(entry))];

  const goingIds = new Set(going.map(entry => entry.asIndirect()));
  deleteFromArray(get(page, 'Annots'), entry => goingIds.has(entry.asIndirect()));
  going.forEach(emptyDictionary);
  for (const staying of entries) if (goingIds.has(repliedId(staying))) for (const key of ['IRT', 'RT']) staying.delete(key);
}

/** The comment becomes what `successor` is, which goes. It keeps its id, and with it its replies and the editor that is open on it. */
export function replaceAnnot(page: PDFObject, id: number, successor: PDFObject): void {
  const comment = annotationsOf(page).find(entry => entry.asIndirect() === id)!;
  deleteEntries(comment, key => key !== 'Popup' && key !== 'StructParent');
  successor.forEach((value, key) => void comment.put(key, value));
  removeFromPage(page, new Set([successor.asIndirect()]));
}
