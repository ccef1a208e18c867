// Which layers a document hides when it is opened, and what that means for content that depends on them.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteFromArray } from '../base/dictionaries';
import { catalogOf, elements, get, nameOf } from '../base/pdfObjects';

/** Object numbers. */
export type Groups = ReadonlySet<number>;

const DEEPEST = 32;

const numbersIn = (array: PDFObject) => elements(array).flatMap(group => group.asIndirect() || []);

/** Whether a layer says that it is meant for the screen, or for paper; nothing when it doesn't say. */
function isMeantFor(group: PDFObject, use: 'View' | 'Print'): boolean | undefined {
  const state = nameOf(get(get(get(group, 'Usage'), use), `${use}State`));
  return state ? state !== 'OFF' : undefined;
}

export function hiddenGroups(pdf: PDFDocument): Groups {
  const isOff = switchedOff(pdf);
  return new Set(groupNumbers(pdf).filter(group => isOff(group) || isMeantFor(pdf.newIndirect(group), 'View') === false));
}

/** In a print. A layer that is off stays off there, unless the document has it switched by what it is meant for. */
export function hiddenOnPaper(pdf: PDFDocument): Groups {
  const isOff = switchedOff(pdf);
  const hidden = hiddenGroups(pdf);
  const uses = elements(get(defaultsOf(pdf), 'AS')).filter(use => nameOf(get(use, 'Event')) === 'Print');
  const switchedForPrint = new Set(uses.flatMap(use => numbersIn(get(use, 'OCGs'))));
  function isHidden(group: number): boolean {
    const isForPaper = isMeantFor(pdf.newIndirect(group), 'Print');
    if (isForPaper === undefined) return hidden.has(group);
    return !isForPaper || (isOff(group) && !switchedForPrint.has(group));
  }
  return new Set(groupNumbers(pdf).filter(isHidden));
}

const defaultsOf = (pdf: PDFDocument) => get(get(catalogOf(pdf), 'OCProperties'), 'D');
const groupNumbers = (pdf: PDFDocument) => numbersIn(get(get(catalogOf(pdf), 'OCProperties'), 'OCGs'));

function switchedOff(pdf: PDFDocument): (group: number) => boolean {
  const defaults = defaultsOf(pdf);
  const startsOff = nameOf(get(defaults, 'BaseState')) === 'OFF';
  const exceptions = new Set(numbersIn(get(defaults, startsOff ? 'ON' : 'OFF')));
  return group => exceptions.has(group) !== startsOff;
}

const isMembership = (reference: PDFObject) => nameOf(get(reference, 'Type')) === 'OCMD';

/** `reference` is a group, or a membership dictionary. */
export function isHiddenOC(reference: PDFObject, hidden: Groups): boolean {
  if (!isMembership(reference)) return hidden.has(reference.asIndirect());
  const expression = get(reference, 'VE');
  if (expression.isArray()) return !holdsTrue(expression, hidden, 0);
  const members = groupsOf(reference);
  const off = members.filter(group => hidden.has(group)).length;
  const byPolicy: Record<string, boolean> = { AllOn: off > 0, AnyOff: off === 0, AllOff: off < members.length };
  return members.length > 0 && (byPolicy[nameOf(get(reference, 'P'))] ?? off === members.length);
}

function holdsTrue(expression: PDFObject, hidden: Groups, depth: number): boolean {
  if (!expression.isArray() || depth > DEEPEST) return !hidden.has(expression.asIndirect());
  const values = elements(expression)
    .slice(1)
    .map(operand => holdsTrue(operand, hidden, depth + 1));
  const operator = nameOf(expression.get(0));
  if (operator === 'Not') return !values[0];
  return operator === 'Or' ? values.includes(true) : !values.includes(false);
}

/** The groups on which it depends. */
export function groupsOf(reference: PDFObject): number[] {
  const leaves = (value: PDFObject, depth: number): number[] =>
    value.isArray() && depth <= DEEPEST ? elements(value).flatMap(inner => leaves(inner, depth + 1)) : [value.asIndirect()];
  const members = isMembership(reference) ? [get(reference, 'OCGs'), get(reference, 'VE')] : [reference];
  return members.flatMap(value => leaves(value, 0)).filter(Boolean);
}

export function removeLayers(pdf: PDFDocument, groups: Groups): void {
  function clean(list: PDFObject, depth = 0): void {
    deleteFromArray(list, entry => groups.has(entry.asIndirect()));
    if (depth < DEEPEST) for (const inner of elements(list)) clean(inner, depth + 1);
  }
  const properties = get(catalogOf(pdf), 'OCProperties');
  clean(get(properties, 'OCGs'));
  for (const configuration of [get(properties, 'D'), ...elements(get(properties, 'Configs'))]) {
    for (const key of ['ON', 'OFF', 'Order', 'Locked', 'RBGroups']) clean(get(configuration, key));
    for (const usage of elements(get(configuration, 'AS'))) clean(get(usage, 'OCGs'));
  }
  if (!get(properties, 'OCGs').length) catalogOf(pdf).delete('OCProperties');
}
