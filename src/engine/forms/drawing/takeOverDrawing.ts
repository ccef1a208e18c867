// A form may ask readers to draw all of its fields themselves. They then pass over our appearances, and so does MuPDF: it sinks
// "Łódź" below the field's edge, shows a choice's export value, and a password in the clear.
import type { PDFDocument } from 'mupdf';
import { get, isPresent } from '../../base/pdfObjects';
import { rebuildAppearance } from '../../resources/rebuildAppearance';
import { describeWidget } from '../describeWidget';
import { BEYOND_LATIN_1, drawWidget, lacksLetters, shownText } from './drawWidget';
import type { FieldFonts } from './FieldFonts';
import { formOf, isToggle, type Field, type Widget } from '../fieldTree';

export function leavesDrawingToReaders(pdf: PDFDocument): boolean {
  return get(formOf(pdf), 'NeedAppearances').asBoolean();
}

/** When `written` needs our appearance, all fields get theirs and the request goes. It stays for letters that we can't draw. */
export function takeOverDrawing(pdf: PDFDocument, fonts: FieldFonts, written: Field, fields: Field[]): void {
  const facts = describeWidget(written.widgets[0].dictionary);
  const shown = shownText(facts);
  const needsOurs =
    facts.type !== 'listbox' &&
    !isToggle(facts.type) &&
    (shown !== facts.value || BEYOND_LATIN_1.test(facts.value.replace(/\s/g, '')));
  if (!needsOurs || !leavesDrawingToReaders(pdf) || fields.some(field => lacksLetters(field.widgets[0]))) return;
  for (const widget of fields.flatMap(field => field.widgets)) drawAsReadersWould(pdf, widget, fonts);
  formOf(pdf).delete('NeedAppearances');
}

function drawAsReadersWould(pdf: PDFDocument, widget: Widget, fonts: FieldFonts): void {
  const { dictionary, pageIndex } = widget;
  const { type } = describeWidget(dictionary);
  const showsText = type === 'text' || type === 'combobox' || type === 'listbox';
  if (type === 'signature' || (!showsText && isPresent(dictionary.get('AP', 'N')))) return;
  if (type === 'button') rebuildAppearance(pdf, dictionary, pdf.findPage(pageIndex));
  else drawWidget(pdf, widget, fonts);
}
