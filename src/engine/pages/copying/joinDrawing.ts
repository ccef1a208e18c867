// A form leaves the drawing of all its fields to readers, or of none. Where two forms of both kinds are joined, the fields that readers
// would have drawn get our appearances. Readers would otherwise pass over those of the other form, which may say more than its values.
import type { PDFDocument } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { BoxFonts } from '../../annots/drawing/BoxFonts';
import { prepareForSight } from '../../forms/drawing/drawForSight';
import { drawAsReadersWould, leavesDrawingToReaders } from '../../forms/drawing/takeOverDrawing';
import { fieldsOf, formOf, textsIn, widgetsOf } from '../../forms/fieldTree';
import type { PageCopier } from './PageCopier';

/** Hands out the fonts for `joinDrawing`, unless these documents need none. */
export async function withFontsToJoin<Result>(pdfs: PDFDocument[], work: (fonts?: BoxFonts) => Result): Promise<Result> {
  if (!pdfs.some(leavesDrawingToReaders)) return work();
  for (const pdf of pdfs) await prepareForSight(pdf);
  return destroyAfter(await BoxFonts.prepare(pdfs.flatMap(pdf => textsIn(fieldsOf(pdf)))), work);
}

/** Once the copies are among the pages. Without fonts, all fields come from one form. */
export function joinDrawing(pdf: PDFDocument, copiers: PageCopier[], fonts?: BoxFonts): void {
  const wasLeft = leavesDrawingToReaders(pdf);
  const isLeft = new Map(
    copiers.flatMap(({ objects, widgets }) =>
      widgets.map(copy => [copy.asIndirect(), leavesDrawingToReaders(objects.source.pdf)] as const),
    ),
  );
  if (![...isLeft.values()].some(left => left !== wasLeft)) return;
  const widgets = widgetsOf(pdf);
  const left = widgets.filter(({ dictionary }) => isLeft.get(dictionary.asIndirect()) ?? wasLeft);
  if (!fonts || left.length === widgets.length) return void formOf(pdf).put('NeedAppearances', true);
  for (const widget of left) drawAsReadersWould(pdf, widget, fonts);
  formOf(pdf).delete('NeedAppearances');
}
