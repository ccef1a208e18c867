// Which pages an attached file belongs to: those that list it under /AF, as the data of one invoice among many.
import type { PDFDocument, PDFObject } from 'mupdf';
import { arrayAt } from '../base/dictionaries';
import { catalogOf, elements, get, identityOf, isPresent } from '../base/pdfObjects';
import { embeddedFiles, numberSpecs, UNNAMED } from './embeddedFiles';
import { fileName } from './fileSpec';

export interface OwnedFile {
  /** In the document's tree of files, or else the file's own. */
  name: string;
  spec: PDFObject;
  /** The indexes of the pages that list it; none for one that belongs to the document as a whole. */
  pages: Set<number>;
}

export function ownedFiles(pdf: PDFDocument, pages: PDFObject[]): OwnedFile[] {
  const files = new Map<number, OwnedFile>();
  for (const [name, spec] of embeddedFiles(pdf)) files.set(identityOf(spec), { name, spec, pages: new Set() });
  pages.forEach((page, index) => {
    for (const spec of elements(page.get('AF')).filter(spec => isPresent(get(spec, 'EF')))) {
      const file = files.get(identityOf(spec)) ?? { name: fileName(spec, UNNAMED), spec, pages: new Set() };
      files.set(identityOf(spec), file);
      file.pages.add(index);
    }
  });
  return [...files.values()];
}

/** Before pages of other documents join these: what was attached so far then speaks only of the pages so far. */
export function keepWithPages(pdf: PDFDocument, pages: PDFObject[]): void {
  if (isPresent(catalogOf(pdf).get('Collection'))) return; // its page is only a cover
  numberSpecs(pdf);
  for (const { spec } of ownedFiles(pdf, pages).filter(file => file.pages.size === 0)) {
    for (const page of pages) arrayAt(page, 'AF').push(spec);
  }
}
