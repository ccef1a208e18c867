// A form may ask readers to draw all of its fields themselves. They then pass over our appearances, and so does MuPDF: it sinks
// "Łódź" below the field's edge, shows a choice's export value, and a password in the clear.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { BoxFonts } from '../../annots/drawing/BoxFonts';
import { hasOurLines } from '../../annots/drawing/LineWriter';
import { get, isPresent } from '../../base/pdfObjects';
import { rebuildAppearance } from '../../resources/rebuildAppearance';
import { describeWidget, nameTickAsDrawn, OFF, onStateOf } from '../describeWidget';
import { fieldsOf, formOf, isToggle, type Field, type Widget } from '../fieldTree';
import { drawWidget, holdStatesInPlace, lacksLetters, shownText, sightOf } from './drawWidget';

/** Some of the others sink below the edge there. And where the form's font names no encoding, "María" is "Mara" elsewhere. */
const BEYOND_ASCII = /[^\s\x20-\x7e]/;

export function leavesDrawingToReaders(pdf: PDFDocument): boolean {
  return get(formOf(pdf), 'NeedAppearances').asBoolean();
}

/** Then it may show letters that no font here has. */
export function isDrawnByAnother(widget: PDFObject): boolean {
  const appearance = widget.get('AP', 'N');
  return appearance.isStream() && !leavesDrawingToReaders(widget._doc) && !hasOurLines(appearance);
}

/**
 * For a value with letters that none of our fonts has. Where asking for all fields would spoil others, this one goes without
 * an appearance, which readers take for the same request.
 */
export function leaveToReaders(pdf: PDFDocument, field: Field, fonts: BoxFonts): void {
  if (formOf(pdf).isDictionary() && !fieldsOf(pdf).some(other => needsOurs(other, fonts)))
    formOf(pdf).put('NeedAppearances', true);
  else for (const { dictionary } of field.widgets) dictionary.delete('AP');
}

/**
 * When one that was `written` needs our appearance, all fields get theirs and the request goes. Choices and ticks need it too: in the
 * forms of office programs, some readers leave them blank when they draw them.
 */
export function takeOverDrawing(pdf: PDFDocument, fonts: BoxFonts, written: Field[], fields: Field[]): void {
  if (!leavesDrawingToReaders(pdf) || written.every(field => field.type === 'text' && !needsOurs(field, fonts))) return;
  for (const widget of fields.flatMap(field => field.widgets)) drawAsReadersWould(pdf, widget, fonts);
  formOf(pdf).delete('NeedAppearances');
}

function needsOurs(field: Field, fonts: BoxFonts): boolean {
  // Others cut a long text off rather than set it smaller than its field asks for.
  const isTooLong = () => field.widgets.some(widget => !sightOf(widget, fonts).isAsAsked);
  return (isDrawnOtherwise(field) || isTooLong()) && !lacksLetters(field.widgets[0], fonts);
}

/** Where MuPDF would draw another text than other readers, or cut its letters. */
export function isDrawnOtherwise({ type, widgets: [widget] }: Field): boolean {
  if (type === 'listbox' || isToggle(type)) return false;
  const facts = describeWidget(widget.dictionary);
  return shownText(facts) !== facts.value || BEYOND_ASCII.test(facts.value);
}

export function drawAsReadersWould(pdf: PDFDocument, widget: Widget, fonts: BoxFonts): void {
  const { dictionary, pageIndex } = widget;
  const { type } = describeWidget(dictionary);
  const showsText = type === 'text' || type === 'combobox' || type === 'listbox';
  if (isToggle(type)) {
    nameTickAsDrawn(dictionary);
    drawMissingStates(pdf, widget, fonts);
    holdStatesInPlace(pdf, dictionary);
  }
  if (type === 'signature' || (!showsText && isPresent(dictionary.get('AP', 'N')))) return;
  if (type === 'button') rebuildAppearance(pdf, dictionary, pdf.findPage(pageIndex));
  else if (showsText && lacksLetters(widget, fonts)) dictionary.delete('AP');
  else drawWidget(pdf, widget, fonts);
}

/** For a check box or radio button, which stays as it is. */
export function drawMissingStates(pdf: PDFDocument, widget: Widget, fonts: BoxFonts): void {
  const { dictionary } = widget;
  if (hasDrawnStates(dictionary)) return;
  const state = describeWidget(dictionary).checked ? onStateOf(dictionary) : OFF;
  drawWidget(pdf, widget, fonts);
  dictionary.put('AS', state);
}

/** LaTeX writes ticks that are empty, and radio buttons that don't say which state they are in: readers would show all as chosen. */
export function hasDrawnStates(toggle: PDFObject): boolean {
  const states = toggle.get('AP', 'N');
  return states.isStream() || (isPresent(get(toggle, 'AS')) && states.get(onStateOf(toggle)).isStream());
}
