// Finds scripts and form actions: on the document, its pages, bookmarks, annotations and fields, and chained behind harmless ones.
import type { PDFObject } from 'mupdf';
import type { SanitizeKey } from '../../../shared/sanitizeKinds';
import { deleteFromArray, dictionariesWith } from '../../base/dictionaries';
import { catalogOf, elements, firstVisits, get, identityOf, nameOf, subtypeOf } from '../../base/pdfObjects';
import { emptyStrayPage, templatePages } from '../../base/strayPages';
import type { Findings } from './Findings';

const SCRIPT_ACTIONS = new Set(
  'JavaScript Launch Rendition Movie Sound GoToE GoToR Hide SetOCGState Trans GoTo3DView RichMediaExecute'.split(' '),
);
const FORM_ACTIONS = new Set(['SubmitForm', 'ResetForm', 'ImportData']);

/** Whether an action does more than lead to a place or an address. */
export function isActive(action: PDFObject): boolean {
  return kindOf(action, false) !== undefined;
}

/** A script on a field belongs to the form. */
function kindOf(action: PDFObject, isField: boolean): SanitizeKey | undefined {
  const type = nameOf(get(action, 'S'));
  if (FORM_ACTIONS.has(type) || (isField && type === 'JavaScript')) return 'formActions';
  return SCRIPT_ACTIONS.has(type) ? 'javascript' : undefined;
}

/** The roots, and all that `below` leads to, each once and without recursion. */
export function treeNodes(roots: PDFObject[], below: (node: PDFObject) => PDFObject[]): PDFObject[] {
  const isNew = firstVisits();
  const nodes = roots.filter(node => node.isDictionary() && isNew(node));
  for (const node of nodes) for (const next of below(node)) if (next.isDictionary() && isNew(next)) nodes.push(next);
  return nodes;
}

const kidsOf = (node: PDFObject) => elements(get(node, 'Kids'));

/** The values of a name tree. */
export function namedValues(tree: PDFObject): PDFObject[] {
  return treeNodes([tree], kidsOf).flatMap(node => elements(get(node, 'Names')).filter((_, at) => at % 2 === 1));
}

/** With the outline that holds them. */
export function bookmarksOf(catalog: PDFObject): PDFObject[] {
  return treeNodes([get(catalog, 'Outlines')], node => [get(node, 'First'), get(node, 'Next')]);
}

/** `annotations` are those that stay; `going` holds the identities of the others. */
export function findActions(findings: Findings, pages: PDFObject[], annotations: PDFObject[], going: Set<number>): void {
  if (!findings.options.javascript && !findings.options.formActions) return;
  const catalog = catalogOf(findings.pdf);
  const [names, form] = [get(catalog, 'Names'), get(catalog, 'AcroForm')];
  findings.addEntry('javascript', names, 'JavaScript', Math.max(1, namedValues(get(names, 'JavaScript')).length));
  const templates = templatePages(findings.pdf);
  findings.addEntry('javascript', names, 'Templates', Math.max(1, templates.length));
  for (const page of findings.options.javascript ? templates : []) findings.add('javascript', 0, () => emptyStrayPage(page));
  findInChain(findings, catalog, 'OpenAction', false);
  for (const holder of [catalog, ...pages]) findings.addEntry('javascript', holder, 'AA');
  for (const bookmark of bookmarksOf(catalog)) findInChain(findings, bookmark, 'A', false);
  // A 3D drawing runs it when it is shown.
  for (const drawing of dictionariesWith(findings.pdf, 'OnInstantiate'))
    findings.addEntry('javascript', drawing, 'OnInstantiate');

  const fields = treeNodes(elements(get(form, 'Fields')), kidsOf).filter(field => !going.has(identityOf(field)));
  const holders = new Map([
    ...annotations.map(holder => [identityOf(holder), { holder, isField: subtypeOf(holder) === 'Widget' }] as const),
    ...fields.map(holder => [identityOf(holder), { holder, isField: true }] as const),
  ]);
  for (const { holder, isField } of holders.values()) {
    findInChain(findings, holder, 'A', isField);
    findings.addEntry(isField ? 'formActions' : 'javascript', holder, 'AA');
  }
  for (const key of ['CO', 'XFA']) findings.addEntry('formActions', form, key);
}

/** An action that goes takes those behind it along. */
function findInChain(findings: Findings, first: PDFObject, firstKey: string, isField: boolean): void {
  const chosenKind = (action: PDFObject) => {
    const kind = kindOf(action, isField);
    return kind && findings.options[kind] ? kind : undefined;
  };
  const isNew = firstVisits();
  const waiting = [{ holder: first, key: firstKey }];
  for (const { holder, key } of waiting) {
    const value = get(holder, key);
    const isList = key === 'Next' && value.isArray();
    for (const action of isList ? elements(value) : [value]) {
      const kind = chosenKind(action);
      if (kind && isList) findings.add(kind, 1, () => deleteFromArray(value, other => chosenKind(other) !== undefined));
      else if (kind) findings.addEntry(kind, holder, key);
      else if (action.isDictionary() && isNew(action)) waiting.push({ holder: action, key: 'Next' });
    }
  }
}
