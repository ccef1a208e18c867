// Has MuPDF draw an annotation or a form field anew in an empty document, where it remembers no fonts that are gone.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copier } from '../../mupdf/objects/copier';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { UNSTATED_BOX } from '../base/geometry';
import { nameOf, rectOf } from '../base/pdfObjects';

/** The old appearance, and entries that draw nothing but lead to the rest of the document. */
const LEFT_OUT = new Set(['AP', 'P', 'Popup', 'IRT', 'Parent', 'StructParent', 'OC', 'A', 'AA', 'Dest', 'Kids']);
/** What a widget inherits from the fields above it and, last, from the form. */
const FIELD_ENTRIES = ['FT', 'Ff', 'V', 'DA', 'Q', 'MaxLen', 'Opt'];

type Entries = Map<string, PDFObject>;

/**
 * True when the annotation has got a new normal appearance, which is then its only one.
 * `shown` are entries to draw in place of the stored ones; a plain text among them is a name.
 */
export function rebuildAppearance(pdf: PDFDocument, annotRef: PDFObject, pageObj: PDFObject, shown: object = {}): boolean {
  const isWidget = nameOf(annotRef.get('Subtype')) === 'Widget';
  const entries = isWidget ? fieldEntries(pdf, annotRef) : ownEntries(annotRef);

  return destroyAfter(new mupdf.PDFDocument(), scratch => {
    const page = scratch.addPage(rectOf(pageObj.getInheritable('MediaBox')) ?? UNSTATED_BOX, 0, {}, '');
    const copy = scratch.addObject({ P: page });
    const toScratch = copier(pdf, scratch);
    for (const [key, value] of entries) copy.put(key, toScratch.copy(value));
    for (const [key, value] of Object.entries(shown)) copy.put(key, value instanceof mupdf.PDFObject ? toScratch.copy(value) : value);
    page.put('Annots', [copy]);
    scratch.insertPage(0, page);
    drawFirstAnnotation(scratch, isWidget);

    const appearance = copy.get('AP', 'N');
    if (!appearance.isDictionary()) return false;
    annotRef.put('AP', { N: copier(scratch, pdf).copy(appearance) });
    return true;
  });
}

function drawFirstAnnotation(scratch: PDFDocument, isWidget: boolean): void {
  destroyAfter(scratch.loadPage(0), page => {
    const [annotation] = isWidget ? page.getWidgets() : page.getAnnotations();
    if (!annotation) return;
    destroyAfter(annotation, () => {
      annotation.setFlags(annotation.getFlags()); // marks it as changed; new contents would take away the style of its words
      annotation.update();
    });
  });
}

function ownEntries(annotation: PDFObject): Entries {
  const entries: Entries = new Map();
  annotation.forEach((value, key) => {
    if (!LEFT_OUT.has(String(key))) entries.set(String(key), value);
  });
  return entries;
}

function fieldEntries(pdf: PDFDocument, widget: PDFObject): Entries {
  const entries = ownEntries(widget);
  for (const key of FIELD_ENTRIES) {
    const inherited = widget.getInheritable(key);
    const value = inherited.isNull() ? pdf.getTrailer().get('Root', 'AcroForm', key) : inherited;
    if (!value.isNull()) entries.set(key, value);
  }
  showChoiceByLabel(entries);
  return entries;
}

/** A choice field stores an option's export value but shows its label; MuPDF draws whatever is stored. */
function showChoiceByLabel(entries: Entries): void {
  const stored = entries.get('V');
  if (!stored?.isString()) return;
  entries.get('Opt')?.forEach(option => {
    if (option.length > 1 && option.get(0).asString() === stored.asString()) entries.set('V', option.get(1));
  });
}
