// The files that are attached to the document as a whole: the catalog's name tree "EmbeddedFiles".
import type { PDFDocument, PDFObject } from 'mupdf';
import { firstFreeName } from '../../shared/fileNames';
import { firstCharacters } from '../base/firstCharacters';
import { dictionariesWith } from '../base/dictionaries';
import { catalogOf, elements, objectId, s } from '../base/pdfObjects';
import { treePairs } from '../base/trees';

export const UNNAMED = 'Attachment';
const LONGEST_NAME = 200;

interface Entry {
  name: string;
  /** The name as it is stored, so that it is written back with the same bytes. */
  key: PDFObject;
  spec: PDFObject;
}

/** The Filespec of each name, in the order of the tree. Of two with one name, the later. */
export function embeddedFiles(pdf: PDFDocument): Map<string, PDFObject> {
  return new Map(readEntries(pdf).map(({ name, spec }) => [name, spec]));
}

/** A name like the wanted one that is no path, and that no file of the document has. */
export function freeName(pdf: PDFDocument, wanted: string): string {
  const clean = firstCharacters(wanted.replace(/[\\/\p{Control}]+/gu, ' ').trim(), LONGEST_NAME) || UNNAMED;
  const taken = embeddedFiles(pdf);
  return firstFreeName(clean, name => taken.has(name));
}

export function enterFile(pdf: PDFDocument, name: string, spec: PDFObject): void {
  writeEntries(pdf, [...readEntries(pdf), { name, key: pdf.newString(name), spec }]);
}

/** Removes the file that `embeddedFiles` gives for the name. One that it has hidden so far takes its place. */
export function removeFile(pdf: PDFDocument, name: string): void {
  const entries = readEntries(pdf);
  const removed = entries.findLast(entry => entry.name === name);
  if (!removed) return;
  const kept = entries.filter(entry => entry !== removed);
  writeEntries(pdf, kept);
  const number = objectId(removed.spec);
  if (number !== null && !kept.some(({ spec }) => objectId(spec) === number)) dissociate(pdf, new Set([number]));
}

/** Gives each Filespec an object number, so that pages can list it, too. */
export function numberSpecs(pdf: PDFDocument): void {
  const entries = readEntries(pdf);
  if (entries.every(({ spec }) => spec.isIndirect())) return;
  writeEntries(
    pdf,
    entries.map(entry => (entry.spec.isIndirect() ? entry : { ...entry, spec: pdf.addObject(entry.spec) })),
  );
}

/** Removes these files under whatever names they have. */
export function removeSpecs(pdf: PDFDocument, specs: PDFObject[]): void {
  const going = new Set(specs.filter(spec => spec.isIndirect()).map(objectId));
  const entries = readEntries(pdf);
  const kept = entries.filter(({ spec }) => !going.has(objectId(spec)));
  if (kept.length < entries.length) writeEntries(pdf, kept);
  dissociate(pdf, going);
}

/** Invoices, archive files and their pages also list their files under /AF, which alone would carry a deleted one into the saved file. */
function dissociate(pdf: PDFDocument, going: ReadonlySet<number | null>): void {
  for (const owner of dictionariesWith(pdf, 'AF')) {
    const associated = elements(owner.get('AF'));
    const kept = associated.filter(spec => !going.has(objectId(spec)));
    if (kept.length === associated.length) continue;
    if (kept.length > 0) owner.put('AF', kept);
    else owner.delete('AF');
  }
}

function readEntries(pdf: PDFDocument): Entry[] {
  return treePairs(catalogOf(pdf).get('Names', 'EmbeddedFiles'), 'Names').map(([key, spec]) => ({ name: s(key), key, spec }));
}

function writeEntries(pdf: PDFDocument, entries: Entry[]): void {
  const sorted = entries.toSorted((a, b) => Number(a.name > b.name) - Number(a.name < b.name));
  const catalog = catalogOf(pdf);
  if (!catalog.get('Names').isDictionary()) catalog.put('Names', {});
  catalog.get('Names').put('EmbeddedFiles', { Names: sorted.flatMap(({ key, spec }) => [key, spec]) });
}
