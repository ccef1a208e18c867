// Some programs list other objects in the form than those that the pages show: twins of the same names, or none. Readers show what is
// typed, but programs that collect a form's data go by the list, and would find it empty.
import type { PDFDocument, PDFObject } from 'mupdf';
import { dictionaryAt } from '../base/dictionaries';
import { catalogOf, elements, firstVisits, identityOf } from '../base/pdfObjects';
import { fieldNodes, fullName, lineageOf, type Field } from './fieldTree';

/** Before a value is stored: puts the fields of the pages in the form's list, in their twins' place. */
export function listShownFields(pdf: PDFDocument, fields: Field[]): void {
  const widgets = fields.flatMap(field => field.widgets.map(({ dictionary }) => dictionary));
  const shown = widgets
    .map(widget => lineageOf(widget).at(-1)!)
    .filter(top => top.isIndirect())
    .filter(firstVisits());
  const listed = new Set(fieldNodes(pdf).map(identityOf));
  const missing = shown.filter(top => !listed.has(identityOf(top)));
  if (missing.length === 0) return;

  const isShown = new Set(shown.map(identityOf));
  const names = new Set(missing.map(fullName));
  const isTwin = (field: PDFObject) => !isShown.has(identityOf(field)) && names.has(fullName(field));
  const form = dictionaryAt(catalogOf(pdf), 'AcroForm');
  const waiting = new Set(missing);
  const list = elements(form.get('Fields')).flatMap(field => {
    if (!isTwin(field)) return [field];
    const successors = [...waiting].filter(top => fullName(top) === fullName(field));
    for (const successor of successors) waiting.delete(successor);
    return successors;
  });
  form.put('Fields', [...list, ...waiting]);
}
