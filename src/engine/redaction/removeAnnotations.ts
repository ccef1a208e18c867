// Removes annotations so that nothing of them is saved: tags, replies, actions and the form may all still lead to them.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { RemovedAnnotations } from '../../shared/operations/redact';
import { deleteEntries, deleteFromArray, emptyDictionary } from '../base/dictionaries';
import { forgetXfa } from '../base/forgetXfa';
import { IDENTITY, transformRect, type Matrix, type Rect } from '../base/geometry';
import { annotationsOf, catalogOf, elements, get, identityOf, isPresent, rectOf, subtypeOf } from '../base/pdfObjects';
import { fullName, isFieldNode } from '../forms/fieldTree';
import { appearanceStreams } from '../resources/scanResources';
import { coreOf, intersects, mappedCorners, touches, type Patch } from './areas';
import type { Leftovers } from './page/Leftovers';

const DEEPEST_FIELD = 32;

/** On the page as shown. */
export function annotationRect(annotation: PDFObject, userToPage: Matrix): Rect | undefined {
  const rect = rectOf(get(annotation, 'Rect'));
  return rect && transformRect(rect, userToPage);
}

/** 'links' takes only these: under a mark they still lead to what it hides. */
export type AnnotationChoice = 'all' | 'links' | 'none';

interface Removal {
  /** Popups included. */
  removedAnnotations: number;
  removed: RemovedAnnotations;
}

/** Tells of an annotation's place whether it goes with the marks. Among many, most are ruled out by their boxes. */
export function isUnderMarks(patches: Patch[]): (rect: Rect | undefined) => boolean {
  const cores = patches.map(coreOf);
  return rect =>
    rect !== undefined && cores.some(core => intersects(core.box, rect) && touches(core, mappedCorners(rect, IDENTITY)));
}

export function removeOverlappingAnnotations(
  pdf: PDFDocument,
  page: PDFObject,
  patches: Patch[],
  userToPage: Matrix,
  choice: AnnotationChoice,
  leftovers: Leftovers,
): Removal {
  const isUnder = isUnderMarks(patches);
  function goes(annotation: PDFObject): boolean {
    const subtype = subtypeOf(annotation);
    if (choice === 'none' || ['Redact', 'Popup'].includes(subtype) || (choice === 'links' && subtype !== 'Link')) return false;
    return isUnder(annotationRect(annotation, userToPage));
  }
  const going = annotationsOf(page).filter(goes);
  const fields = going.filter(annotation => subtypeOf(annotation) === 'Widget').map(fullName);
  const links = going.filter(annotation => subtypeOf(annotation) === 'Link').length;
  const removed = { fields: [...new Set(fields)], links, comments: going.length - fields.length - links };

  const belongsHere = (stray: PDFObject) => identityOf(get(stray, 'P')) === identityOf(page) || fields.includes(fullName(stray));
  const strays = choice === 'all' ? leftovers.strayWidgets().filter(stray => goes(stray) && belongsHere(stray)) : [];
  removeAnnotations(pdf, page, strays, leftovers);
  return { removedAnnotations: removeAnnotations(pdf, page, going, leftovers), removed };
}

/** With their popups. Answers how many went, popups included. */
export function removeAnnotations(pdf: PDFDocument, page: PDFObject, chosen: PDFObject[], leftovers: Leftovers): number {
  if (!chosen.length) return 0;
  const going = new Map(chosen.map(annotation => [identityOf(annotation), annotation]));
  const popups = [
    ...chosen.map(annotation => get(annotation, 'Popup')),
    ...annotationsOf(page).filter(annotation => going.has(identityOf(get(annotation, 'Parent')))),
  ];
  for (const popup of popups) if (subtypeOf(popup) === 'Popup') going.set(identityOf(popup), popup);

  deleteFromArray(get(page, 'Annots'), annotation => going.has(identityOf(annotation)));
  for (const reply of annotationsOf(page)) {
    if (going.has(identityOf(get(reply, 'IRT')))) deleteEntries(reply, key => key === 'IRT' || key === 'RT');
  }
  for (const annotation of going.values()) {
    if (subtypeOf(annotation) === 'Widget') removeField(pdf, annotation, leftovers);
    leftovers.noteAnnotation(annotation);
    // One written in place has gone with its entry.
    if (annotation.isIndirect()) emptyDictionary(annotation);
  }
  return going.size;
}

/** A field that loses its last widget on a page goes too, and so on upwards. */
function removeField(pdf: PDFDocument, widget: PDFObject, leftovers: Leftovers): void {
  const form = get(catalogOf(pdf), 'AcroForm');
  const isStrayWidget = (kid: PDFObject) => subtypeOf(kid) === 'Widget' && !isPresent(get(kid, 'T')) && !leftovers.isOnPage(kid);
  forgetXfa(pdf);
  // The form lists the parts of a signature's appearance once more.
  for (const appearance of appearanceStreams(widget)) leftovers.noteUsedBy(appearance);
  let field = widget;
  for (let level = 0; level < DEEPEST_FIELD; level++) {
    const identity = identityOf(field);
    const parent = get(field, 'Parent');
    for (const list of [get(form, 'CO'), get(form, 'Fields'), get(parent, 'Kids')]) {
      deleteFromArray(list, entry => identityOf(entry) === identity);
    }
    if (level > 0) emptyDictionary(field);
    const kids = elements(get(parent, 'Kids'));
    if (!isFieldNode(parent) || !kids.every(isStrayWidget)) return;
    kids.forEach(emptyDictionary);
    field = parent;
  }
}
