// Runs a form's simple calculations, and tells which scripts a document has.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { PageInfo } from '../../shared/documents';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { catalogOf, elements, get, isPresent, n, nameOf } from '../base/pdfObjects';
import { describeWidget } from './describeWidget';
import {
  actionOf,
  fieldNodes,
  formOf,
  fullName,
  inherited,
  isToggle,
  scriptOf,
  text,
  type Field,
  type Trigger,
} from './fieldTree';
import { listWidgets } from './listWidgets';
import { calculate, formatNumber, haveDecimalCommas, isShareIn, parseCalculation, toNumber } from './simpleCalculation';
import { storeValue } from './storeValue';
import { parseVisibility } from './visibilityScript';

/** A bit of a widget's `F`. */
const HIDDEN = 2;
/** Those whose scripts may show a total. */
const TRIGGERS = ['V', 'F'] as const;

const isScript = (action: PDFObject) => nameOf(get(action, 'S')) === 'JavaScript';

function scriptOfField({ widgets }: Field, trigger: Trigger): string {
  return scriptOf(widgets.map(({ dictionary }) => actionOf(dictionary, trigger)).find(Boolean));
}

/** The fields that a calculation may write, in the order in which they are worked out. */
export function calculatedFields(pdf: PDFDocument, pages: PageInfo[], fields: Field[]): Field[] {
  const totals = fields.filter(field => field.type === 'text' && parseCalculation(scriptOfField(field, 'C')));
  const byName = new Map(totals.map(field => [field.name, field]));
  const order = new Set(
    elements(get(formOf(pdf), 'CO'))
      .filter(entry => entry.isIndirect())
      .map(fullName),
  );
  if (totals.some(field => !order.has(field.name))) for (const { name } of listWidgets(pdf, pages)) order.add(name);
  return [...order].flatMap(name => byName.get(name) ?? []);
}

/** Answers the totals that were written. */
export function runCalculations(pdf: PDFDocument, fonts: BoxFonts, totals: Field[], fields: Field[]): Field[] {
  const written = new Set<Field>();
  const numberIn = numberReader(fields);
  for (const total of totals) {
    const { op, fields: names } = parseCalculation(scriptOfField(total, 'C'))!;
    const values = names
      .flatMap(name => fieldsNamed(name, fields))
      .map(field => (field && isShareIn(op, valueOf(field)) ? numberIn(field) / 100 : numberIn(field)));
    const number = calculate(op, values);
    const result = formatNumber(number, scriptOfField(total, 'F'));
    if (result !== valueOf(total)) {
      storeValue(pdf, fonts, total, pdf.newString(result));
      written.add(total);
    }
    if (followVisibility(total, number, fields)) written.add(total);
  }
  return [...written];
}

/** A total without a number format was written by a program, and has no decimal comma. */
function numberReader(fields: Field[]): (field: Field | undefined) => number {
  const entered = fields.filter(field => field.type === 'text' && !scriptOfField(field, 'C'));
  const hasDecimalCommas = haveDecimalCommas(entered.map(valueOf));
  return field => (field ? toNumber(valueOf(field), scriptOfField(field, 'F'), hasDecimalCommas && entered.includes(field)) : 0);
}

/** Some forms hide a total until a script finds something in it. Answers whether that has changed. */
function followVisibility(total: Field, number: number, fields: Field[]): boolean {
  const rule = TRIGGERS.map(trigger => parseVisibility(scriptOfField(total, trigger), total.name)).find(Boolean);
  if (!rule) return false;
  const isNothing = (name: string) => fieldsNamed(name, fields).every(field => !field || Number(valueOf(field)) === 0);
  const isHidden = rule === 'its value' ? number === 0 : rule.every(isNothing);
  const changed = total.widgets.filter(({ dictionary }) => isHidden !== (n(get(dictionary, 'F')) & HIDDEN) > 0);
  for (const { dictionary } of changed) dictionary.put('F', n(get(dictionary, 'F')) ^ HIDDEN);
  return changed.length > 0;
}

/** The name of a group stands for the fields below it; an unknown name for one without a value. */
function fieldsNamed(name: string, fields: Field[]): (Field | undefined)[] {
  const named = fields.find(field => field.name === name);
  const meant = named ? [named] : fields.filter(field => field.name.startsWith(`${name}.`));
  return meant.length ? meant : [undefined];
}

function valueOf({ type, widgets }: Field): string {
  if (!isToggle(type)) return text(inherited(widgets[0].dictionary, 'V'));
  return widgets.map(({ dictionary }) => describeWidget(dictionary)).find(button => button.checked)?.exportValue ?? '';
}

/** What totals are made of: names of fields, or of groups of fields. */
export function calculationInputs(pdf: PDFDocument): string[] {
  const scripts = fieldNodes(pdf).map(node => scriptOf(node.get('AA', 'C')));
  return [...new Set(scripts.flatMap(script => parseCalculation(script)?.fields ?? []))];
}

export function countCalculations(pdf: PDFDocument): { supported: number; unsupported: number } {
  const actions = fieldNodes(pdf)
    .map(node => node.get('AA', 'C'))
    .filter(isPresent);
  const supported = actions.filter(action => parseCalculation(scriptOf(action))).length;
  return { supported, unsupported: actions.length - supported };
}

export function documentHasScripts(pdf: PDFDocument): boolean {
  const catalog = catalogOf(pdf);
  const hasOwn =
    [get(get(catalog, 'Names'), 'JavaScript'), get(catalog, 'AA')].some(isPresent) || isScript(get(catalog, 'OpenAction'));
  return hasOwn || fieldNodes(pdf).some(node => isPresent(node.get('AA')) || isScript(node.get('A')));
}
