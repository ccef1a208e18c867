// Before anyone sees a document: leaves out the pages that cannot be read, and gives each other one an object of its own.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { copier } from '../../mupdf/copier';
import { readObjects } from '../../mupdf/readObjects';
import { prepareForNewObjects } from '../../mupdf/references';

const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'];

/** The object of each page; none for one that cannot be read. */
type PageObjects = (PDFObject | undefined)[];

/** Answers the indexes that the pages had which are now left out. */
export function mendPageTree(pdf: PDFDocument): number[] {
  let pages = findPages(pdf);
  if (!isSound(pages) && !pdf.wasRepaired()) {
    readObjects(pdf); // a repair that came later would undo the mending, and one that comes now may find more pages
    if (pdf.wasRepaired()) pages = findPages(pdf);
  }
  if (isSound(pages)) return [];
  if (!pages.some(page => page)) throw new Error('it has no readable pages');

  prepareForNewObjects(pdf);
  replaceTree(pdf, pages);
  const unreadable = [...pages.keys()].filter(index => !pages[index]);
  for (const index of unreadable.toReversed()) pdf.deletePage(index);
  return unreadable;
}

function findPages(pdf: PDFDocument): PageObjects {
  return Array.from({ length: pdf.countPages() }, (_, index) => {
    const page = attempt(() => pdf.findPage(index));
    return page?.isDictionary() ? page : undefined;
  });
}

/** A page's id goes with its object's number, so no page may lack one or share it. */
function isSound(pages: PageObjects): boolean {
  const numbers = new Set(pages.map(page => page?.asIndirect() ?? 0));
  return pages.length > 0 && numbers.size === pages.length && !numbers.has(0);
}

/** With a flat tree, in which empty pages stand for the unreadable ones: MuPDF cannot delete what it cannot find. */
function replaceTree(pdf: PDFDocument, pages: PageObjects): void {
  const { copy } = copier(pdf, pdf);
  const taken = new Set([0]);
  const kids = pages.map(page => {
    if (!page) return pdf.addObject({ Type: 'Page' });
    const own = taken.has(page.asIndirect()) ? pdf.addObject(copy(page.resolve())) : page;
    taken.add(own.asIndirect());
    for (const key of INHERITED) {
      const inherited = own.get(key).isNull() && attempt(() => own.getInheritable(key));
      if (inherited && !inherited.isNull()) own.put(key, copy(inherited));
    }
    own.put('Type', 'Page');
    return own;
  });

  const tree = pdf.addObject({ Type: 'Pages', Count: kids.length, Kids: kids });
  for (const kid of kids) kid.put('Parent', tree);
  pdf.getTrailer().get('Root').put('Pages', tree);
  // Makes MuPDF forget the list of pages that it keeps.
  pdf.setPageTreeCache(false);
  pdf.setPageTreeCache(true);
}
