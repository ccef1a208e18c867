// While a form leaves its drawing to readers, we are one of them: what MuPDF draws otherwise than the others is drawn by us whenever
// a page is loaded, for screen, paper, pictures and search. None of it is saved.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { beyondSaving } from '../../../mupdf/beyondSaving';
import { BoxFonts } from '../../annots/drawing/BoxFonts';
import { annotationsOf, elements, subtypeOf } from '../../base/pdfObjects';
import { withoutReuse } from '../../resources/undoSafe';
import { fieldsOf, textsIn, typeOf } from '../fieldTree';
import { drawWidget } from './drawWidget';
import { leavesDrawingToReaders, needsOurs } from './takeOverDrawing';

/** On a page, the widgets that were drawn; on each of them, how. Both are gone after a change, with all that isn't saved. */
const DRAWN = 'PellixDrawn';

/** For all forms that this thread has met: loading a page can't wait for fonts. */
const texts = new Set<string>();
let fonts: BoxFonts | undefined;

/** For a document that is being opened, or whose pages are about to join another. */
export async function prepareForSight(pdf: PDFDocument): Promise<void> {
  if (!leavesDrawingToReaders(pdf)) return;
  const fields = attempt(() => fieldsOf(pdf).filter(needsOurs)); // a damaged form keeps no file from opening
  if (!fields?.length) return;
  for (const text of textsIn(fields)) texts.add(text);
  const former = fonts;
  fonts = await BoxFonts.prepare([...texts]);
  former?.destroy();
}

/** For a page that has just been loaded, at which MuPDF has drawn all of its fields anew. */
export function drawForSight(pdf: PDFDocument, pageIndex: number): void {
  const ready = fonts;
  if (!ready || !leavesDrawingToReaders(pdf)) return;
  const page = pdf.findPage(pageIndex);
  const stored = annotationsOf(page).map(widget => [widget, widget.get('AP')] as const);
  beyondSaving(pdf, () => {
    if (!page.get(DRAWN).isArray()) {
      const drawn = stored.filter(([widget, appearance]) => attempt(() => draw(pdf, widget, appearance, pageIndex, ready)));
      page.put(
        DRAWN,
        drawn.map(([widget]) => widget),
      );
    }
    for (const widget of elements(page.get(DRAWN))) widget.put('AP', { N: widget.get(DRAWN) });
  });
}

/** True when it was for us to draw. Which way the text is turned may be told only by the `stored` appearance. */
function draw(pdf: PDFDocument, widget: PDFObject, stored: PDFObject, pageIndex: number, ready: BoxFonts): boolean {
  if (subtypeOf(widget) !== 'Widget') return false;
  const type = typeOf(widget);
  const asWidget = { dictionary: widget, pageIndex };
  if ((type !== 'text' && type !== 'combobox') || !needsOurs({ name: '', type, widgets: [asWidget] })) return false;
  widget.put('AP', stored);
  withoutReuse(pdf, () => drawWidget(pdf, asWidget, ready));
  widget.put(DRAWN, widget.get('AP', 'N'));
  return true;
}
