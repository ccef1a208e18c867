// Finds what a document tells of its making: properties, XMP, editors' private data, the camera's data, and what nothing draws.
import type { PDFDocument, PDFObject } from 'mupdf';
import { deleteEntries, dictionariesWith } from '../../base/dictionaries';
import { catalogOf, entries, get, nameOf, subtypeOf } from '../../base/pdfObjects';
import { Usage } from '../../content/changing/pruneResources';
import { allDrawings, drawingsOnPage } from '../../content/drawings';
import { emptyStrayPage, strayPages } from '../../base/strayPages';
import type { Findings } from './Findings';
import { headersWithTraces, removeHeaderTraces } from './headerTraces';
import { photosWithData, removePhotoData } from './photoData';

export function findMetadata(findings: Findings, pages: PDFObject[]): void {
  const { pdf } = findings;
  const info = get(pdf.getTrailer(), 'Info');
  findings.add('metadata', entries(info).length, () => deleteEntries(info, () => true));
  for (const holder of [catalogOf(pdf), ...pages]) {
    for (const key of ['Metadata', 'PieceInfo']) findings.addEntry('metadata', holder, key);
  }
  // Pictures, forms and fonts have XMP of their own. A resource may have that name by chance.
  for (const holder of dictionariesWith(pdf, 'Metadata')) {
    const value = get(holder, 'Metadata');
    if (value.isStream() && !['Image', 'Form'].includes(nameOf(get(value, 'Subtype'))))
      findings.addEntry('metadata', holder, 'Metadata');
  }
  // A placed drawing may carry its editor's whole file.
  for (const holder of dictionariesWith(pdf, 'PieceInfo'))
    if (subtypeOf(holder) === 'Form') findings.addEntry('metadata', holder, 'PieceInfo');

  for (const photo of photosWithData(pdf)) findings.add('metadata', 1, () => removePhotoData(photo));
  for (const header of headersWithTraces(pdf)) findings.add('metadata', 1, () => removeHeaderTraces(pdf, header));
  for (const page of strayPages(pdf)) findings.add('metadata', 1, () => emptyStrayPage(page));
  for (const unseen of undrawnObjects(pdf, pages)) findings.add('metadata', 1, leftovers => leftovers.noteUnused(unseen));
}

/** The pictures and forms that resources list and no page draws. */
function undrawnObjects(pdf: PDFDocument, pages: PDFObject[]): PDFObject[] {
  const listed = new Map<number, PDFObject>();
  for (const { resources } of allDrawings(pdf)) {
    for (const [, object] of entries(get(resources, 'XObject'))) if (object.isStream()) listed.set(object.asIndirect(), object);
  }
  const usage = new Usage();
  for (const page of listed.size ? pages : []) for (const drawing of drawingsOnPage(page)) usage.read(drawing);
  return [...listed].flatMap(([number, object]) => (usage.objects.has(number) ? [] : [object]));
}
