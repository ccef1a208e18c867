// Fills in one field, or puts all of them back to their defaults.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { SetFieldValueRequest } from '../../shared/operations/forms';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { firstCharacters } from '../base/firstCharacters';
import { forgetXfa } from '../base/forgetXfa';
import { isPresent, n } from '../base/pdfObjects';
import { describeWidget, OFF, onStateOf, optionsOf, type WidgetFacts } from './describeWidget';
import { FIELD_FLAG, inherited, isToggle, texts, type Field } from './fieldTree';
import { storeValue } from './storeValue';

/**
 * Reads the facts from the one `widget`, but stores for the whole `field`. A read-only field, a
 * button or a signature throws before anything is stored.
 */
export function setFieldValue(
  pdf: PDFDocument,
  fonts: BoxFonts,
  field: Field,
  widget: PDFObject,
  request: SetFieldValueRequest,
): void {
  const facts = describeWidget(widget);
  const value = String(request.value ?? '');
  if (facts.readOnly) throw new Error('This field is read-only.');
  switch (facts.type) {
    case 'text':
      // A `maxLen` of 0 means no limit, and the value is then stored uncut.
      return storeValue(pdf, fonts, field, pdf.newString(facts.maxLen ? firstCharacters(value, facts.maxLen) : value));
    case 'checkbox':
    case 'radio':
      if (request.checked) turnOn(pdf, fonts, field, widget);
      else if (facts.checked && !facts.noToggleToOff) storeValue(pdf, fonts, field, pdf.newName(OFF));
      return;
    case 'combobox':
      return choose(pdf, fonts, field, widget, value);
    case 'listbox':
      // `values` wins over `value`. With neither, the empty list clears the choice, whereas an
      // empty string is still looked up as an option.
      return chooseInList(pdf, fonts, field, widget, request.values ?? (request.value === undefined ? [] : [value]));
    default:
      throw new Error('This field cannot be filled here.');
  }
}

export const isResettable = ({ type }: Field) => type !== 'signature' && type !== 'button';

/** A field that holds its default already keeps the appearance that its maker gave it. */
export function resetField(pdf: PDFDocument, fonts: BoxFonts, field: Field): void {
  const standard = inherited(field.widgets[0].dictionary, 'DV');
  // Joined texts make a lone string equal to an array of that one string, and a missing value
  // equal to a missing default. An `RV` or `I` entry counts as a difference even where the values
  // agree.
  const holdsOther = (widget: PDFObject) =>
    texts(inherited(widget, 'V')).join('\n') !== texts(standard).join('\n') ||
    ['RV', 'I'].some(key => isPresent(inherited(widget, key)));
  // Toggles are stored regardless, because `holdsOther` doesn't look at the state in `AS`.
  if (isToggle(field.type) || field.widgets.some(({ dictionary }) => holdsOther(dictionary))) {
    storeValue(pdf, fonts, field, isPresent(standard) ? copyOf(pdf, standard) : null);
  }
  forgetXfa(pdf);
}

function turnOn(pdf: PDFDocument, fonts: BoxFonts, field: Field, button: PDFObject): void {
  storeValue(pdf, fonts, field, onStateOf(button));
  // Groups in unison keep what `storeValue` gave them. For the others the loop compares JavaScript
  // objects, so `button` must be the very object held in `field.widgets`, or it would be switched
  // off too.
  if (field.type !== 'radio' || n(inherited(button, 'Ff')) & FIELD_FLAG.inUnison) return;
  // In a carelessly made group all buttons have one state, and all would be on.
  for (const { dictionary } of field.widgets) if (dictionary !== button) dictionary.put('AS', pdf.newName(OFF));
}

function choose(pdf: PDFDocument, fonts: BoxFonts, field: Field, widget: PDFObject, value: string): void {
  const facts = describeWidget(widget);
  const index = indexOfOption(facts, value);
  if (value && !facts.editable && index < 0) throw new Error('Choose one of the listed options.');
  // The position found in `facts.options` picks the entry of `optionsOf`, whose value is stored.
  // The index goes along only where the two values differ. For typed text the index is -1, so the
  // text itself is stored with no index.
  const exported = optionsOf(widget)[index]?.value ?? value;
  storeValue(pdf, fonts, field, pdf.newString(exported), exported === value ? [] : [index]);
}

function chooseInList(pdf: PDFDocument, fonts: BoxFonts, field: Field, widget: PDFObject, wanted: string[]): void {
  const facts = describeWidget(widget);
  const known = [...new Set(wanted)].map(value => indexOfOption(facts, value)).filter(index => index >= 0);
  // Cutting comes before sorting, so a single choice keeps the first one wanted, not the topmost.
  // With options a, b, c and c, a wanted, `known` is [2, 0]: a single choice gives [2], a multiple
  // one [0, 2].
  const indexes = known.slice(0, facts.multiSelect ? undefined : 1).sort((a, b) => a - b);
  const options = optionsOf(widget);
  const values = indexes.map(index => options[index]!.value);
  if (values.length > 1) storeValue(pdf, fonts, field, arrayOf(pdf, values), indexes);
  else storeValue(pdf, fonts, field, values.length ? pdf.newString(values[0]!) : null, indexes);
}

function indexOfOption({ options = [] }: WidgetFacts, value: string): number {
  return options.findIndex(option => option.value === value);
}

function copyOf(pdf: PDFDocument, value: PDFObject): PDFObject {
  // A new array keeps `V` from sharing one with `DV`.
  return value.isArray() ? arrayOf(pdf, texts(value)) : value;
}

function arrayOf(pdf: PDFDocument, values: string[]): PDFObject {
  const array = pdf.newArray();
  for (const value of values) array.push(pdf.newString(value));
  return array;
}
