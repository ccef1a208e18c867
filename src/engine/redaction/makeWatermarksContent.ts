// Headers that lie over the whole page as one annotation, which a removal would take as a whole or leave as a whole.
import type { PDFDocument } from 'mupdf';
import { isInvisible } from '../annots/annotations';
import { bakeIntoPage } from '../annots/bake';
import { annotationsOf, subtypeOf } from '../base/pdfObjects';
import type { Leftovers } from './page/Leftovers';
import { removeAnnotations } from './removeAnnotations';

/** Call it before content is removed: they then lose only what lies there. */
export function makeWatermarksContent(pdf: PDFDocument, index: number, leftovers: Leftovers): void {
  const page = pdf.findPage(index);
  const watermarks = annotationsOf(page).filter(entry => subtypeOf(entry) === 'Watermark' && !isInvisible(entry));
  bakeIntoPage(pdf, index, watermarks);
  removeAnnotations(pdf, page, watermarks, leftovers);
}
