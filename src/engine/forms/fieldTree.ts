// A form's fields and widgets as the file stores them. Nothing here loads a page.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { lib, textAt } from '../../mupdf/library';
import { numberAnnotations } from '../../mupdf/saving/numberAnnotations';
import { keyPointer, pagePointer } from '../../mupdf/objects/pageEntries';
import type { FormWidgetType } from '../../shared/operations/forms';
import { adoptKids, isStray } from '../base/adoptKids';
import { latinBytes } from '../base/latinText';
import {
  annotationsOf,
  catalogOf,
  elements,
  exactName,
  firstVisits,
  get,
  isPresent,
  n,
  nameOf,
  streamBytes,
  subtypeOf,
  textOf,
} from '../base/pdfObjects';
import { decodePDFText, decodeUnmarkedText } from '../fonts/pdfText';

/** Bits of `Ff`. */
export const FIELD_FLAG = {
  readOnly: 1,
  required: 2,
  multiline: 1 << 12,
  password: 1 << 13,
  noToggleToOff: 1 << 14,
  radio: 1 << 15,
  pushButton: 1 << 16,
  combo: 1 << 17,
  edit: 1 << 18,
  multiSelect: 1 << 21,
  comb: 1 << 24,
  richText: 1 << 25,
  /** Of radio buttons. */
  inUnison: 1 << 25,
};
const DEEPEST = 32;

export interface Widget {
  dictionary: PDFObject;
  pageIndex: number;
}

/** All widgets of one full name and one type: real kids repeat the entries that should tell a field from a widget. */
export interface Field {
  name: string;
  type: FormWidgetType;
  widgets: [Widget, ...Widget[]];
}

export const formOf = (pdf: PDFDocument) => get(catalogOf(pdf), 'AcroForm');

/** In page order. */
export function widgetsOf(pdf: PDFDocument): Widget[] {
  const widgets: Widget[] = [];
  for (let pageIndex = 0, count = pdf.countPages(); pageIndex < count; pageIndex++) {
    if (!attempt(() => hasWidgets(pdf, pageIndex))) continue;
    numberAnnotations(pdf, pageIndex);
    const found = annotationsOf(pdf.findPage(pageIndex)).filter(entry => subtypeOf(entry) === 'Widget');
    for (const dictionary of found) widgets.push({ dictionary, pageIndex });
  }
  if (widgets.some(({ dictionary }) => isStray(dictionary))) adoptKids(pdf);
  return widgets;
}

/** Through pointers: every document is asked for its fields, also one with thousands of links. */
function hasWidgets(pdf: PDFDocument, pageIndex: number): boolean {
  const list = lib._wasm_pdf_dict_get(pagePointer(pdf, pageIndex), keyPointer(pdf, 'Annots'));
  for (let position = 0, count = list && lib._wasm_pdf_array_len(list); position < count; position++) {
    const subtype = lib._wasm_pdf_dict_get(lib._wasm_pdf_array_get(list, position), keyPointer(pdf, 'Subtype'));
    if (textAt(lib._wasm_pdf_to_name(subtype)) === 'Widget') return true;
  }
  return false;
}

export function fieldsOf(pdf: PDFDocument): Field[] {
  const fields = new Map<string | number, Field>();
  for (const widget of widgetsOf(pdf)) {
    const [name, type] = [fullName(widget.dictionary), typeOf(widget.dictionary)];
    const key = name ? `${type} ${name}` : fieldNumberOf(widget.dictionary);
    const field = fields.get(key);
    if (field) field.widgets.push(widget);
    else fields.set(key, { name, type, widgets: [widget] });
  }
  return [...fields.values()];
}

/** All that the fields may come to show. */
export function textsIn(fields: Field[]): string[] {
  const dictionaries = fields.flatMap(({ widgets }) => widgets.map(({ dictionary }) => dictionary));
  return dictionaries.flatMap(widget => [
    ...['V', 'DV'].flatMap(key => texts(inherited(widget, key))),
    ...elements(inherited(widget, 'Opt')).flatMap(texts),
  ]);
}

export function fieldOf(widget: PDFObject): PDFObject {
  const isField = get(widget, 'T').isString() || get(widget, 'FT').isName();
  return isField || !get(widget, 'Parent').isDictionary() ? widget : widget.get('Parent');
}

function fieldNumberOf(widget: PDFObject): number {
  return fieldOf(widget).asIndirect() || widget.asIndirect();
}

/** The node, its parent, and so on upwards. */
export function lineageOf(node: PDFObject): PDFObject[] {
  const lineage: PDFObject[] = [];
  const isNew = firstVisits();
  for (let at = node; at.isDictionary() && isNew(at) && lineage.length < DEEPEST; at = at.get('Parent')) lineage.push(at);
  return lineage;
}

/** A circle of parents makes MuPDF fail; the entry then counts as missing. */
export function inherited(node: PDFObject, key: string): PDFObject {
  return attempt(() => node.getInheritable(key)) ?? get(node, key);
}

export function fullName(node: PDFObject): string {
  const parts = lineageOf(node).map(level => textOf(level.get('T')));
  return parts.filter(Boolean).reverse().join('.');
}

export function typeOf(widget: PDFObject): FormWidgetType {
  const flags = n(inherited(widget, 'Ff'));
  switch (nameOf(inherited(widget, 'FT'))) {
    case 'Btn':
      if (flags & FIELD_FLAG.pushButton) return 'button';
      return flags & FIELD_FLAG.radio ? 'radio' : 'checkbox';
    case 'Ch':
      return flags & FIELD_FLAG.combo ? 'combobox' : 'listbox';
    case 'Sig':
      return 'signature';
    default:
      return 'text';
  }
}

export const isToggle = (type: FormWidgetType) => type === 'checkbox' || type === 'radio';
export const isChoice = (type: FormWidgetType) => type === 'combobox' || type === 'listbox';

/** Calculating, formatting and validating a field's value. */
export type Trigger = 'C' | 'F' | 'V';

/** What the widget's field does then. */
export function actionOf(widget: PDFObject, trigger: Trigger): PDFObject | undefined {
  return lineageOf(widget)
    .map(node => node.get('AA', trigger))
    .find(isPresent);
}

export const scriptOf = (action?: PDFObject) => (action ? text(get(action, 'JS')) : '');

/**
 * Every node of the tree below `Fields`. Some programs join files without renumbering that list: it then leads to the content of
 * pages, to fonts and the like.
 */
export function fieldNodes(pdf: PDFDocument): PDFObject[] {
  const nodes: PDFObject[] = [];
  const isNew = firstVisits();
  function visit(list: PDFObject, depth: number): void {
    if (depth > DEEPEST || !isNew(list)) return;
    for (const node of elements(list)) {
      if (!isFieldNode(node) || !isNew(node)) continue;
      nodes.push(node);
      visit(node.get('Kids'), depth + 1);
    }
  }
  visit(get(formOf(pdf), 'Fields'), 0);
  return nodes;
}

/** Some programs name the page, or anything else, where a field belongs. */
export function isFieldNode(node: PDFObject): boolean {
  if (!node.isDictionary() || node.isStream() || !['', 'Annot'].includes(nameOf(node.get('Type')))) return false;
  return subtypeOf(node) === 'Widget' || ['T', 'FT', 'Kids'].some(key => isPresent(node.get(key)));
}

/** A string, a name, a stream or a number as text; "" for anything else. */
export function text(object: PDFObject): string {
  if (object.isStream()) return attempt(() => decodePDFText(streamBytes(object))) ?? '';
  if (object.isName()) return decodeUnmarkedText(latinBytes(exactName(object)));
  return object.isNumber() ? String(object.asNumber()) : textOf(object);
}

/** The entries of an array, or the single value. */
export function texts(object: PDFObject): string[] {
  if (object.isArray()) return elements(object).map(text);
  return isPresent(object) ? [text(object)] : [];
}
