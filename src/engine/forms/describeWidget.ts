// Reads what a widget is and holds.
import type { PDFObject } from 'mupdf';
import { lib } from '../../mupdf/library';
import type { RGB } from '../../shared/operations/annots';
import type { FormOption, FormWidget } from '../../shared/operations/forms';
import { toRGB } from '../annots/annotations';
import { sizeOf, storedRect } from '../annots/placement';
import { fontIn } from '../annots/textLook';
import { elements, exactName, get, isPresent, n, numbers, textOf } from '../base/pdfObjects';
import { actionOf, FIELD_FLAG, formOf, fullName, inherited, isChoice, isToggle, text, texts, typeOf } from './fieldTree';

/** What doesn't depend on the widget's page. */
export type WidgetFacts = Omit<FormWidget, 'pageId' | 'pageIndex' | 'tabIndex' | 'rect' | 'turn' | 'hidden'>;

export const OFF = 'Off';
const COLOUR_OPERANDS = new Map([
  ['g', 1],
  ['rg', 3],
  ['k', 4],
]);

export function describeWidget(widget: PDFObject): WidgetFacts {
  const type = typeOf(widget);
  const flags = n(inherited(widget, 'Ff'));
  const has = (flag: keyof typeof FIELD_FLAG, onlyFor = type) => type === onlyFor && (flags & FIELD_FLAG[flag]) !== 0;
  const stored = inherited(widget, 'V');
  const align = n(inheritedOrForms(widget, 'Q'));
  return {
    id: widget.asIndirect(),
    name: fullName(widget),
    label: labelOf(widget),
    type,
    value: text(stored),
    values: [],
    maxLen: type === 'text' ? Math.max(0, n(inherited(widget, 'MaxLen'))) : 0,
    multiline: has('multiline', 'text'),
    password: has('password', 'text'),
    comb: has('comb', 'text'),
    editable: has('edit', 'combobox'),
    multiSelect: has('multiSelect', 'listbox'),
    readOnly: has('readOnly'),
    required: has('required'),
    noToggleToOff: has('noToggleToOff', 'radio'),
    ...parseDA(text(inheritedOrForms(widget, 'DA'))),
    align: align === 1 || align === 2 ? align : 0,
    hasCalculation: actionOf(widget, 'C') !== undefined,
    ...(isToggle(type) && toggleFacts(widget, stored)),
    ...(isChoice(type) && choiceFacts(widget, texts(stored))),
    ...(type === 'signature' && { signed: isPresent(stored) }),
  };
}

/** Many court forms were labelled by a script that had nothing to say, and wrote just that. */
function labelOf(widget: PDFObject): string {
  const label = text(inherited(widget, 'TU'));
  return label && label !== 'undefined' ? label : text(inherited(widget, 'T'));
}

/** Along its text, and across. */
export function turnedSizeOf(widget: PDFObject): [width: number, height: number] {
  const [width, height] = sizeOf(storedRect(widget));
  return turnOf(widget) % 180 ? [height, width] : [width, height];
}

function parseDA(appearance: string): { fontSize: number; textColor: RGB } {
  const look = { fontSize: 0, textColor: [0, 0, 0] as RGB };
  const tokens = appearance.replaceAll('/', ' /').trim().split(/\s+/);
  tokens.forEach((operator, at) => {
    const count = operator === 'Tf' ? 1 : (COLOUR_OPERANDS.get(operator) ?? Infinity);
    const operands = at < count ? [NaN] : tokens.slice(at - count, at).map(Number);
    if (!operands.every(Number.isFinite)) return;
    if (operator === 'Tf') look.fontSize = Math.max(0, operands[0]!);
    else look.textColor = toRGB(operands)!;
  });
  return look;
}

/** The resource name of the font that the widget's text asks for. */
export function fontOf(widget: PDFObject): string {
  return fontIn(text(inheritedOrForms(widget, 'DA'))) ?? '';
}

/** The names of the normal appearance's states, as objects: their bytes need not be UTF-8. None for a single stream. */
export function statesOf(widget: PDFObject): PDFObject[] {
  const states = widget.get('AP', 'N');
  if (!states.isDictionary() || states.isStream()) return [];
  const nameAt = (index: number) => lib._wasm_pdf_dict_get_key(states.pointer, index) as PDFObject['pointer'];
  const length: number = lib._wasm_pdf_dict_len(states.pointer);
  const names = Array.from({ length }, (_, index) => widget._doc._fromPDFObjectKeep(nameAt(index)));
  return names.filter(name => !states.get(name).isNull());
}

/** Of one without a drawing, only the state that it is in tells the name. */
export function onStateOf(widget: PDFObject): PDFObject {
  const isOn = (state: PDFObject) => ![OFF, ''].includes(exactName(state));
  return [...statesOf(widget), get(widget, 'AS')].find(isOn) ?? widget._doc.newName('Yes');
}

/** By how many degrees its text is turned counter-clockwise on the unturned page. Some makers say so only in the appearance. */
export function turnOf(widget: PDFObject): number {
  const [a = 1, b = 0] = numbers(widget.get('AP', 'N', 'Matrix'));
  const degrees = n(widget.get('MK', 'R'), (Math.atan2(b, a) * 180) / Math.PI);
  return 90 * (Math.round(degrees / 90) & 3);
}

function toggleFacts(widget: PDFObject, stored: PDFObject): Partial<WidgetFacts> {
  const state = onStateOf(widget);
  const onState = text(state);
  const option = /^\d+$/.test(onState) ? elements(inherited(widget, 'Opt'))[Number(onState)] : undefined;
  const checked = (exactName(get(widget, 'AS')) || stateNamedBy(stored)) === exactName(state) || isTickedByOtherName(widget);
  return { onState, exportValue: option ? text(option) : onState, checked, value: text(stored) || OFF };
}

/** With one character per byte. Some programs store a string in place of the state's name. */
export function stateNamedBy(value: PDFObject): string {
  return value.isString() ? textOf(value) : exactName(value);
}

/** LibreOffice writes that a box is in the state "Yes", and draws that under the export value. */
function isTickedByOtherName(widget: PDFObject): boolean {
  const state = exactName(get(widget, 'AS'));
  if (!state || state === OFF || state !== exactName(get(widget, 'V')) || typeOf(widget) !== 'checkbox') return false;
  const states = statesOf(widget).map(exactName);
  return states.length > 0 && !states.includes(state);
}

/** Other readers find a tick only under the name of its drawing. */
export function nameTickAsDrawn(widget: PDFObject): void {
  if (!isTickedByOtherName(widget)) return;
  for (const key of ['AS', 'V']) widget.put(key, onStateOf(widget));
}

/** Options that share one export value, as prices do, go by their labels instead. Which of them is chosen, only `I` tells. */
function choiceFacts(widget: PDFObject, chosen: string[]): Partial<WidgetFacts> {
  const stored = optionsOf(widget);
  const exported = stored.map(({ value }) => value);
  const isShared = (value: string) => exported.indexOf(value) !== exported.lastIndexOf(value);
  if (!exported.some(isShared)) return { options: stored, values: chosen };

  const options = stored.map(({ label, value }) => ({ label, value: isShared(value) ? label : value }));
  const told = numbers(inherited(widget, 'I')).filter(index => chosen.includes(exported[index]!));
  const indexes = told.length === chosen.length ? told : chosen.map(value => exported.indexOf(value));
  const values = indexes.map((index, position) => options[index]?.value ?? chosen[position]!);
  return { options, values, ...(values.length === 1 && { value: values[0] }) };
}

/** As the file stores them. */
export function optionsOf(widget: PDFObject): FormOption[] {
  return elements(inherited(widget, 'Opt')).map(option => {
    const [value = '', label = value] = texts(option);
    return { label, value };
  });
}

function inheritedOrForms(widget: PDFObject, key: string): PDFObject {
  const own = inherited(widget, key);
  return own.isNull() ? get(formOf(widget._doc), key) : own;
}
