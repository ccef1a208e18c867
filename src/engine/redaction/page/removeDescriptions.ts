// Marked content may say in words what it shows. Around anything that was removed, those words go too.
import type { PDFDocument, PDFObject } from 'mupdf';
import { copyEntries, deleteEntries } from '../../base/dictionaries';
import { get, isPresent, n } from '../../base/pdfObjects';
import { hasType, name, serializeValue } from '../../content/syntax/operands';
import { STAMP_JSON_KEY, STAMP_KEY, STAMP_SPEC_KEY, TEXT_BOXES_KEY } from '../../content/changing/ownMarks';
import type { ContentOperation } from '../../content/syntax/parseContent';
import { replaceOperation, type ContentRewrite } from './ContentRewrite';

export const DESCRIPTION_KEYS = ['ActualText', 'Alt', 'E'];

/** Answers the marked-content ids of the sections that have lost something: the structure tree may describe them too. */
export function removeDescriptions(pdf: PDFDocument, page: PDFObject, rewrite: ContentRewrite): number[] {
  const { ref, resources, parent } = rewrite.source;
  const sections = touchedSections(rewrite);
  forgetTextBoxes(pdf, page, new Set(sections.map(({ operands }) => name(operands[0]))));
  if (parent) deleteEntries(get(get(ref, STAMP_KEY), STAMP_SPEC_KEY), key => key === STAMP_JSON_KEY);
  return sections.flatMap(section => strip(section, resources) ?? []);
}

/** The operations that open them. */
function touchedSections({ operations, touched }: ContentRewrite): ContentOperation[] {
  const open: ContentOperation[] = [];
  const found = new Set<ContentOperation>();
  operations.forEach((operation, index) => {
    if (operation.operator === 'BMC' || operation.operator === 'BDC') open.push(operation);
    else if (operation.operator === 'EMC') open.pop();
    else if (touched.has(index)) for (const section of open) found.add(section);
  });
  return [...found];
}

/** Answers the section's marked-content id, if it has one. */
function strip(section: ContentOperation, resources: PDFObject): number | undefined {
  const properties = section.operands[1];
  if (hasType(properties, 'dict')) {
    const removed = DESCRIPTION_KEYS.filter(key => properties.entries.delete(key));
    if (removed.length) replaceOperation(section, `${section.operands.map(serializeValue).join(' ')} BDC`);
    const id = properties.entries.get('MCID');
    return typeof id === 'number' ? id : undefined;
  }
  const named = get(get(resources, 'Properties'), name(properties));
  deleteEntries(named, key => DESCRIPTION_KEYS.includes(key));
  return isPresent(get(named, 'MCID')) ? n(get(named, 'MCID')) : undefined;
}

function forgetTextBoxes(pdf: PDFDocument, page: PDFObject, tags: Set<string>): void {
  const boxes = get(page, TEXT_BOXES_KEY);
  if (![...tags].some(tag => isPresent(get(boxes, tag)))) return;
  page.put(
    TEXT_BOXES_KEY,
    copyEntries(pdf, boxes, tag => !tags.has(tag)),
  );
}
