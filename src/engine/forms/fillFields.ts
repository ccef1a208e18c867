// Fills in one field, or puts all of them back to their defaults.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { SetFieldValueRequest } from '../../shared/operations/forms';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { firstCharacters } from '../base/firstCharacters';
import { forgetXfa } from '../base/forgetXfa';
import { isPresent } from '../base/pdfObjects';
import { describeWidget, OFF, onStateOf, type WidgetFacts } from './describeWidget';
import { inherited, isToggle, texts, type Field } from './fieldTree';
import { storeValue } from './storeValue';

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
      return storeValue(pdf, fonts, field, pdf.newString(facts.maxLen ? firstCharacters(value, facts.maxLen) : value));
    case 'checkbox':
    case 'radio':
      if (request.checked) storeValue(pdf, fonts, field, onStateOf(widget));
      else if (facts.checked && !facts.noToggleToOff) storeValue(pdf, fonts, field, pdf.newName(OFF));
      return;
    case 'combobox':
      if (value && !facts.editable && indexOfOption(facts, value) < 0) throw new Error('Choose one of the listed options.');
      return storeValue(pdf, fonts, field, pdf.newString(value));
    case 'listbox':
      return chooseInList(pdf, fonts, field, facts, request.values ?? (request.value === undefined ? [] : [value]));
    default:
      throw new Error('This field cannot be filled here.');
  }
}

export const isResettable = ({ type }: Field) => type !== 'signature' && type !== 'button';

/** A field that holds its default already keeps the appearance that its maker gave it. */
export function resetField(pdf: PDFDocument, fonts: BoxFonts, field: Field): void {
  const standard = inherited(field.widgets[0].dictionary, 'DV');
  const holdsOther = (widget: PDFObject) =>
    texts(inherited(widget, 'V')).join('\n') !== texts(standard).join('\n') ||
    ['RV', 'I'].some(key => isPresent(inherited(widget, key)));
  if (isToggle(field.type) || field.widgets.some(({ dictionary }) => holdsOther(dictionary))) {
    storeValue(pdf, fonts, field, isPresent(standard) ? copyOf(pdf, standard) : null);
  }
  forgetXfa(pdf);
}

function chooseInList(pdf: PDFDocument, fonts: BoxFonts, field: Field, facts: WidgetFacts, wanted: string[]): void {
  const known = [...new Set(wanted)].map(value => indexOfOption(facts, value)).filter(index => index >= 0);
  const indexes = known.slice(0, facts.multiSelect ? undefined : 1).sort((a, b) => a - b);
  const values = indexes.map(index => facts.options![index]!.value);
  if (values.length > 1) storeValue(pdf, fonts, field, arrayOf(pdf, values), indexes);
  else storeValue(pdf, fonts, field, values.length ? pdf.newString(values[0]!) : null, indexes);
}

function indexOfOption({ options = [] }: WidgetFacts, value: string): number {
  return options.findIndex(option => option.value === value);
}

function copyOf(pdf: PDFDocument, value: PDFObject): PDFObject {
  return value.isArray() ? arrayOf(pdf, texts(value)) : value;
}

function arrayOf(pdf: PDFDocument, values: string[]): PDFObject {
  const array = pdf.newArray();
  for (const value of values) array.push(pdf.newString(value));
  return array;
}
