// Where a form leaves drawing its fields to readers, we are one of them: what MuPDF draws otherwise than the others is drawn by us
// whenever a page is loaded, for screen, paper, pictures and search. None of it is saved.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { beyondSaving } from '../../../mupdf/saving/beyondSaving';
import { BoxFonts } from '../../annots/drawing/BoxFonts';
import { annotationsOf, elements, exactName, get, isPresent, subtypeOf } from '../../base/pdfObjects';
import { withoutReuse } from '../../resources/undoSafe';
import { describeWidget, onStateOf, stateNamedBy } from '../describeWidget';
import { inherited, isToggle, textsIn, typeOf, widgetsOf, type Field, type Widget } from '../fieldTree';
import { drawWidget } from './drawWidget';
import { isDrawnOtherwise, leavesDrawingToReaders } from './takeOverDrawing';

/** On a page, the widgets that were drawn; on each of them, how. Both are gone after a change, with all that isn't saved. */
const DRAWN = 'PellixDrawn';

/** For all forms that this thread has met: loading a page can't wait for fonts. */
const texts = new Set<string>();
let fonts: BoxFonts | undefined;
const redraws = new WeakMap<PDFDocument, number>();

/** For a document that is being opened, or whose pages are about to join another. Answers whether it has such fields. */
export async function prepareForSight(pdf: PDFDocument): Promise<boolean> {
  const isDrawnByUs = (field: Field) => isForUs(pdf, field, storedLook(field.widgets[0].dictionary));
  const fields = attempt(() => widgetsOf(pdf).map(asField).filter(isDrawnByUs)); // a damaged form keeps no file from opening
  if (!fields?.length) return false;
  for (const text of textsIn(fields)) texts.add(text);
  const former = fonts;
  fonts = await BoxFonts.prepare([...texts]);
  former?.destroy();
  return true;
}

/** With the fonts that have come since it was opened. Answers whether its pages may look different now. */
export async function redrawForSight(pdf: PDFDocument): Promise<boolean> {
  if (!(await prepareForSight(pdf))) return false;
  beyondSaving(pdf, () => {
    for (let index = 0, count = pdf.countPages(); index < count; index++) pdf.findPage(index).delete(DRAWN);
  });
  redraws.set(pdf, redrawsForSight(pdf) + 1);
  return true;
}

/** How often its pages have changed their look in that way. What they hold doesn't tell. */
export function redrawsForSight(pdf: PDFDocument): number {
  return redraws.get(pdf) ?? 0;
}

/** For a page that has just been loaded, at which MuPDF has drawn all of its fields anew. */
export function drawForSight(pdf: PDFDocument, pageIndex: number): void {
  const ready = fonts;
  if (!ready) return;
  const page = pdf.findPage(pageIndex);
  const stored = annotationsOf(page).map(widget => [widget, storedLook(widget)] as const);
  beyondSaving(pdf, () => {
    if (!page.get(DRAWN).isArray()) {
      const drawn = stored.filter(([widget, look]) => attempt(() => draw(pdf, widget, look, pageIndex, ready)));
      page.put(
        DRAWN,
        drawn.map(([widget]) => widget),
      );
    }
    for (const widget of elements(page.get(DRAWN))) widget.put('AP', { N: widget.get(DRAWN) });
  });
}

/** What MuPDF covers up when it draws. */
const storedLook = (widget: PDFObject) => ({ appearance: get(widget, 'AP'), state: get(widget, 'AS') });
type StoredLook = ReturnType<typeof storedLook>;

/** True when it was for us to draw. Which way the text is turned may be told only by the `stored` appearance. */
function draw(pdf: PDFDocument, widget: PDFObject, stored: StoredLook, pageIndex: number, ready: BoxFonts): boolean {
  if (subtypeOf(widget) !== 'Widget') return false;
  const field = asField({ dictionary: widget, pageIndex });
  if (!isForUs(pdf, field, stored)) return false;
  widget.put('AP', stored.appearance);
  if (isToggle(field.type)) widget.put('AS', onStateOf(widget));
  withoutReuse(pdf, () => drawWidget(pdf, field.widgets[0], ready));
  widget.put(DRAWN, widget.get('AP', 'N'));
  return true;
}

const asField = (widget: Widget): Field => ({ name: '', type: typeOf(widget.dictionary), widgets: [widget] });

function isForUs(pdf: PDFDocument, field: Field, { appearance, state }: StoredLook): boolean {
  if (!leavesDrawingToReaders(pdf) && isPresent(get(appearance, 'N'))) return false;
  const [widget] = field.widgets;
  if (isToggle(field.type)) {
    // LaTeX writes radio buttons that don't say which state they are in, and MuPDF shows none of them as chosen.
    const { dictionary } = widget;
    return !state.isName() && stateNamedBy(inherited(dictionary, 'V')) === exactName(onStateOf(dictionary));
  }
  // MuPDF doesn't tell which rows are chosen.
  if (field.type === 'listbox') return describeWidget(widget.dictionary).values.length > 0;
  return (field.type === 'text' || field.type === 'combobox') && isDrawnOtherwise(field);
}
