// Runs a form's simple calculations, and tells which scripts a document has.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { PageInfo } from '../../shared/documents';
import type { BoxFonts } from '../annots/drawing/BoxFonts';
import { catalogOf, elements, get, isPresent, nameOf } from '../base/pdfObjects';
import { describeWidget } from './describeWidget';
import { actionOf, fieldNodes, formOf, fullName, inherited, isToggle, text, type Field } from './fieldTree';
import { listWidgets } from './listWidgets';
import { calculate, formatNumber, parseCalculation, toNumber } from './simpleCalculation';
import { storeValue } from './storeValue';

const scriptOf = (action?: PDFObject) => (action ? text(get(action, 'JS')) : '');
const isScript = (action: PDFObject) => nameOf(get(action, 'S')) === 'JavaScript';

function scriptOfField({ widgets }: Field, trigger: 'C' | 'F'): string {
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
  const written: Field[] = [];
  for (const total of totals) {
    const { op, fields: names } = parseCalculation(scriptOfField(total, 'C'))!;
    const inputs = names.flatMap(name => numbersNamed(name, fields));
    const result = formatNumber(calculate(op, inputs), scriptOfField(total, 'F'));
    if (result === valueOf(total)) continue;
    storeValue(pdf, fonts, total, pdf.newString(result));
    written.push(total);
  }
  return written;
}

/** The name of a group stands for the fields below it; an unknown name counts as 0. */
function numbersNamed(name: string, fields: Field[]): number[] {
  const named = fields.find(field => field.name === name);
  const meant = named ? [named] : fields.filter(field => field.name.startsWith(`${name}.`));
  return meant.length ? meant.map(field => toNumber(valueOf(field), scriptOfField(field, 'F'))) : [0];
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
