// Deletes pages so that nothing leads to them any more, and nothing of them is in the saved file.
import type { PDFDocument, PDFObject } from 'mupdf';
import { removeSpecs } from '../../attachments/embeddedFiles';
import { ownedFiles } from '../../attachments/fileOwners';
import { deleteFromArray, emptyDictionary } from '../../base/dictionaries';
import { forgetXfa } from '../../base/forgetXfa';
import { catalogOf, elements, firstVisits, get, numbers, pageRefs, subtypeOf } from '../../base/pdfObjects';
import { forgetCopies, forgetSigners } from '../../content/changing/oldContent';
import { removeUndrawn, Usage } from '../../content/changing/pruneResources';
import { contentRefs } from '../../content/contentStreams';
import { drawingsOnPage } from '../../content/drawings';
import { fieldNodes, fullName, isFieldNode, typeOf } from '../../forms/fieldTree';
import { shiftLabels } from '../labels/labelTree';
import { afterDelete } from '../labels/shiftedRanges';
import { forgetCaptured } from '../references/forgetCaptured';
import { removeDanglingReferences } from '../references/pageReferences';
import { silenceTags } from '../references/silenceTags';
import { editPages } from './pageTree';

const numbersOf = (objects: PDFObject[]) => new Set(objects.map(object => object.asIndirect()).filter(Boolean));
const annotationsOf = (pages: PDFObject[]) => pages.flatMap(page => elements(page.get('Annots')));

/** Answers the names of the attached files that have gone with the pages. */
export function deletePages(pdf: PDFDocument, indices: number[]): string[] {
  const oldCount = pdf.countPages();
  const removedFiles = removePages(pdf, indices);
  shiftLabels(pdf, ranges => afterDelete(ranges, new Set(indices), oldCount));
  return removedFiles;
}

/** The same, but leaves the labels to the caller. */
export function removePages(pdf: PDFDocument, indices: number[]): string[] {
  const pages = pageRefs(pdf);
  const deleted = new Set(indices);
  if (deleted.size >= pages.length) throw new Error('A document must keep at least one page.');
  const going = pages.filter((_, index) => deleted.has(index));
  const stillListed = numbersOf(annotationsOf(pages.filter((_, index) => !deleted.has(index))));
  const annotations = annotationsOf(going).filter(
    annotation => annotation.isIndirect() && !stillListed.has(annotation.asIndirect()),
  );
  const drawn = resourcesDrawnBy(going);
  const files = ownedFiles(pdf, pages).filter(file => file.pages.size > 0 && [...file.pages].every(index => deleted.has(index)));

  if (files.length > 0)
    removeSpecs(
      pdf,
      files.map(file => file.spec),
    );
  removeDanglingReferences(pdf, pages, deleted);
  editPages(pdf, (page, index) => (deleted.has(index) ? [] : [page]));
  const widgets = annotations.filter(annotation => subtypeOf(annotation) === 'Widget');
  if (widgets.some(widget => typeOf(widget) === 'signature')) forgetSigners(pdf);
  const twins = unlistedWidgets(pdf, widgets, numbersOf(going)).filter(twin => !stillListed.has(twin.asIndirect()));
  const fields = removeFields(pdf, [...widgets, ...twins]);
  if (fields.length > 0) forgetXfa(pdf);
  for (const page of going) page.delete('Type'); // a reader that repairs a file collects its pages by that
  forgetCopies(pdf, going, numbersOf(going.flatMap(contentRefs)));
  silenceTags(pdf, numbersOf(going));
  // Tags, buttons and threads may still refer to these, and would keep all that they hold in the file.
  for (const object of [...going, ...annotations, ...fields]) emptyDictionary(object);
  const undrawn = removeUndrawn(pdf, drawn);
  forgetCaptured(pdf, new Set([...numbersOf(going), ...undrawn]));
  return files.map(file => file.name);
}

/** The object numbers of the pictures, forms, fonts and so on, which resources that stay may list as well. */
function resourcesDrawnBy(pages: PDFObject[]): Set<number> {
  const usage = new Usage();
  for (const drawing of pages.flatMap(drawingsOnPage)) usage.read(drawing);
  usage.objects.delete(0);
  return usage.objects;
}

/** Some programs keep a twin of each widget in the form, with its value. Others leave there one that still names its page. */
function unlistedWidgets(pdf: PDFDocument, widgets: PDFObject[], pages: Set<number>): PDFObject[] {
  const placeOf = (widget: PDFObject) => `${fullName(widget)} ${numbers(get(widget, 'Rect'))}`;
  const places = new Set(widgets.map(placeOf));
  const belongsThere = (node: PDFObject) =>
    pages.has(get(node, 'P').asIndirect()) || (places.size > 0 && places.has(placeOf(node)));
  return fieldNodes(pdf).filter(node => node.isIndirect() && subtypeOf(node) === 'Widget' && belongsThere(node));
}

/** Takes the widgets out of the form, and with them every field that is left without kids. Answers all that have gone. */
function removeFields(pdf: PDFDocument, widgets: PDFObject[]): PDFObject[] {
  const removed: PDFObject[] = [];
  const isFirstRemoval = firstVisits();
  for (let level = widgets.filter(isFirstRemoval); level.length > 0;) {
    for (const node of level) removed.push(node);
    const parents = level
      .map(node => node.get('Parent'))
      .filter(isFieldNode)
      .filter(firstVisits());
    takeOut(
      parents.map(parent => parent.get('Kids')),
      level,
    );
    level = parents.filter(parent => parent.isIndirect() && parent.get('Kids').length === 0).filter(isFirstRemoval);
  }
  const form = catalogOf(pdf).get('AcroForm');
  takeOut([form.get('Fields'), form.get('CO')], removed);
  return removed;
}

function takeOut(arrays: PDFObject[], objects: PDFObject[]): void {
  const going = numbersOf(objects);
  for (const array of arrays) deleteFromArray(array, element => going.has(element.asIndirect()));
}
