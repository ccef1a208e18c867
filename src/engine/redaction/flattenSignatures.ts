// What a digital signature shows becomes part of its page. A file that is no longer what was signed would else keep a broken one, which
// readers take for tampering.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { isInvisible } from '../annots/annotations';
import { bakeIntoPage } from '../annots/bake';
import { deleteEntries } from '../base/dictionaries';
import { isPresent } from '../base/pdfObjects';
import { fieldNodes, formOf, inherited, typeOf, widgetsOf } from '../forms/fieldTree';
import { byPage } from '../forms/listWidgets';
import { withLeftovers, type Leftovers } from './page/Leftovers';
import { removeAnnotations } from './removeAnnotations';

const isSigned = (node: PDFObject) => typeOf(node) === 'signature' && isPresent(inherited(node, 'V'));

/** By page index. */
export function signaturesOf(pdf: PDFDocument): Map<number, PDFObject[]> {
  const pages = byPage(widgetsOf(pdf).filter(({ dictionary }) => isSigned(dictionary)));
  return new Map([...pages].map(([index, widgets]) => [index, widgets.map(({ dictionary }) => dictionary)]));
}

export function flattenSignatures(pdf: PDFDocument, leftovers?: Leftovers): void {
  const signatures = signaturesOf(pdf);
  if (!signatures.size && !fieldNodes(pdf).some(isSigned)) return;
  if (!leftovers) return withLeftovers(pdf, own => flattenSignatures(pdf, own));
  for (const [index, widgets] of signatures) {
    const shown = widgets.filter(widget => !isInvisible(widget));
    // A page may be too damaged for it. Then the signature stays, since without its value readers would hide what it shows.
    if (!attempt(() => (bakeIntoPage(pdf, index, shown), true))) return;
    removeAnnotations(pdf, pdf.findPage(index), widgets, leftovers);
  }
  // Some stand on no page.
  for (const field of fieldNodes(pdf).filter(isSigned)) deleteEntries(field, key => key === 'V');
  deleteEntries(formOf(pdf), key => key === 'SigFlags');
}
