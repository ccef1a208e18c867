// Marked content may say in words what it shows. Around anything that was removed, those words go too.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries, deleteEntries } from '../../base/dictionaries';
import { get, isPresent, n } from '../../base/pdfObjects';
import { STAMP_JSON_KEY, STAMP_KEY, STAMP_SPEC_KEY, TEXT_BOXES_KEY } from '../../content/changing/ownMarks';
import { hasType, name, serializeValue } from '../../content/syntax/operands';
import type { ContentOperation } from '../../content/syntax/parseContent';
import { DESCRIPTION_KEYS, OBJECT_OPERATORS } from '../../content/syntax/vocabulary';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';
import { SHOWS } from './removeGlyphs';

/** Answers the marked-content ids of the sections that have lost something: the structure tree may describe them too. */
export function removeDescriptions(pdf: PDFDocument, page: PDFObject, rewrite: ContentRewrite): number[] {
  const { ref, resources, parent } = rewrite.source;
  const touched = sectionsAround(rewrite, index => rewrite.touched.has(index));
  const sections = [...touched, ...emptySections(rewrite)];
  forgetTextBoxes(pdf, page, new Set(sections.map(({ operands }) => name(operands[0]))));
  if (parent) deleteEntries(get(get(ref, STAMP_KEY), STAMP_SPEC_KEY), key => key === STAMP_JSON_KEY);
  for (const section of sections) strip(section, resources);
  return touched.flatMap(section => idOf(section, resources) ?? []);
}

/** Of the sections that draw nothing: an edit has deleted their content, or set it anew elsewhere. */
export function emptySectionIds(rewrite: ContentRewrite): number[] {
  return emptySections(rewrite).flatMap(section => idOf(section, rewrite.source.resources) ?? []);
}

function emptySections(rewrite: ContentRewrite): ContentOperation[] {
  const { operations } = rewrite;
  const drawing = new Set(sectionsAround(rewrite, index => draws(operations[index]!)));
  return operations.filter(operation => operation.operator === 'BDC' && !drawing.has(operation));
}

function draws({ operator, operands }: ContentOperation): boolean {
  if (!SHOWS.has(operator)) return OBJECT_OPERATORS.has(operator) && operator !== 'n';
  return operands.flat().some(operand => hasType(operand, 'string') && operand.bytes.length > 0);
}

/** The operations that open them. */
function sectionsAround({ operations }: ContentRewrite, counts: (index: number) => boolean): ContentOperation[] {
  const open: ContentOperation[] = [];
  const found = new Set<ContentOperation>();
  operations.forEach((operation, index) => {
    if (operation.operator === 'BMC' || operation.operator === 'BDC') open.push(operation);
    else if (operation.operator === 'EMC') open.pop();
    else if (open.length > 0 && counts(index)) for (const section of open) found.add(section);
  });
  return [...found];
}

/** It leaves the operands as they are, which other drawings of a form share. */
function strip(section: ContentOperation, resources: PDFObject): void {
  const properties = section.operands[1];
  deleteEntries(namedProperties(section, resources), key => DESCRIPTION_KEYS.includes(key));
  if (!hasType(properties, 'dict')) return;
  const kept = new Map([...properties.entries].filter(([key]) => !DESCRIPTION_KEYS.includes(key)));
  if (kept.size === properties.entries.size) return;
  const operands = section.operands.with(1, { ...properties, entries: kept });
  replaceOperation(section, `${operands.map(serializeValue).join(' ')} BDC`);
}

/** The section's marked-content id, if it has one. */
function idOf(section: ContentOperation, resources: PDFObject): number | undefined {
  const properties = section.operands[1];
  const id = hasType(properties, 'dict')
    ? properties.entries.get('MCID')
    : n(get(namedProperties(section, resources), 'MCID'), -1);
  return typeof id === 'number' && id >= 0 ? id : undefined;
}

function namedProperties({ operands }: ContentOperation, resources: PDFObject): PDFObject {
  return get(get(resources, 'Properties'), name(operands[1]));
}

function forgetTextBoxes(pdf: PDFDocument, page: PDFObject, tags: Set<string>): void {
  const boxes = get(page, TEXT_BOXES_KEY);
  if (![...tags].some(tag => isPresent(get(boxes, tag)))) return;
  page.put(
    TEXT_BOXES_KEY,
    copyEntries(pdf, boxes, tag => !tags.has(tag)),
  );
}
