// Finds hidden layers with all that is drawn in them: on pages, and in forms, patterns and appearances.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries, dictionariesWith } from '../../base/dictionaries';
import { entries, get, identityOf } from '../../base/pdfObjects';
import { allDrawings, type Drawing } from '../../content/drawings';
import { groupsOf, isHiddenOC, removeLayers, type Groups } from '../../content/hiddenGroups';
import { type Findings } from './Findings';
import { hiddenContentOf, stripHiddenContent } from './hiddenContent';

/**
 * A group stays while content that stays depends on it: without the group, that content would appear or vanish.
 * Counted are the groups that go, and those that stay but lose content.
 */
export function findHiddenLayers(findings: Findings, hidden: Groups, hiddenAnnotations: PDFObject[]): void {
  const { pdf } = findings;
  const memberships = [...dictionariesWith(pdf, 'OCGs'), ...dictionariesWith(pdf, 'VE')];
  const staying = new Set(memberships.filter(membership => !isHiddenOC(membership, hidden)).flatMap(groupsOf));
  const losing = new Set(hiddenAnnotations.flatMap(annotation => groupsOf(get(annotation, 'OC'))));
  const stripped: Drawing[] = [];
  const lists = new Map<number, PDFObject>();
  for (const drawing of drawingsThatMayHide(pdf, hidden)) {
    const { references, isReadable } = hiddenContentOf(pdf, drawing, hidden);
    for (const group of references.flatMap(groupsOf)) (isReadable ? losing : staying).add(group);
    if (isReadable && references.length) stripped.push(drawing);
    const list = get(drawing.resources, 'Properties');
    lists.set(identityOf(list), list);
  }

  const going = new Set([...hidden].filter(group => !staying.has(group)));
  const counted = [...hidden].filter(group => going.has(group) || losing.has(group));
  // Content can also be hidden because a layer is shown.
  const count = counted.length || Math.min(1, losing.size);
  findings.add('hiddenLayers', count, leftovers => {
    for (const drawing of stripped) stripHiddenContent(pdf, drawing, hidden, leftovers);
    const isUnused = (reference: PDFObject) => groupsOf(reference).some(group => going.has(group));
    for (const list of lists.values()) deleteEntries(list, (_, reference) => isUnused(reference));
    if (going.size) removeLayers(pdf, going);
  });
}

/** Told by their resources, since reading all content takes long. */
function drawingsThatMayHide(pdf: PDFDocument, hidden: Groups): Drawing[] {
  const answers = new Map<number, boolean>();
  function listsHidden(resources: PDFObject): boolean {
    const references = [
      ...entries(get(resources, 'Properties')).map(([, reference]) => reference),
      ...entries(get(resources, 'XObject')).map(([, xobject]) => get(xobject, 'OC')),
    ];
    return references.some(reference => isHiddenOC(reference, hidden));
  }
  return [...allDrawings(pdf)].filter(({ holder, resources }) => {
    if (!answers.has(identityOf(resources))) answers.set(identityOf(resources), listsHidden(resources));
    return answers.get(identityOf(resources)) || isHiddenOC(get(holder, 'OC'), hidden);
  });
}
