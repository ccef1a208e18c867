// Before anyone sees a document: leaves out the pages that cannot be read, and gives each other one objects of its own and the
// fields that belong to it.
import type { PDFDocument, PDFObject } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { copier } from '../../mupdf/objects/copier';
import { lib } from '../../mupdf/library';
import { keyPointer, pagePointer } from '../../mupdf/objects/pageEntries';
import { followReferences, prepareForNewObjects } from '../../mupdf/objects/references';
import { adoptKids } from '../base/adoptKids';
import { elements } from '../base/pdfObjects';
import { cutParentCycles } from './cutParentCycles';
import { separateAnnotations } from './separateAnnotations';

/** What a page takes from its parents when it has none of its own. */
export const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'];

const DEEPEST_TREE = 100;

/** The object of each page; none for one that cannot be read. */
type PageObjects = (PDFObject | undefined)[];

/** Answers the indexes that the pages had which are now left out. */
export function mendPageTree(pdf: PDFDocument): number[] {
  const leftOut = leaveOutUnreadable(pdf);
  dropEmptyBoxes(pdf);
  separateAnnotations(pdf);
  cutParentCycles(pdf);
  attempt(() => adoptKids(pdf));
  return leftOut;
}

function leaveOutUnreadable(pdf: PDFDocument): number[] {
  let count = pdf.countPages(); // as the file claims it: MuPDF corrects it at the first look for a page
  if (isSound(pdf, count)) return [];
  const wasRepaired = pdf.wasRepaired();
  prepareForNewObjects(pdf);
  if (pdf.wasRepaired() !== wasRepaired) {
    count = pdf.countPages(); // the repair may have found more pages
    if (isSound(pdf, count)) return [];
  }
  const inTree = findPages(pdf, count);
  const pages = inTree.some(page => page) ? inTree : findStrayPages(pdf);
  if (!pages.length) throw new Error('it has no readable pages');

  replaceTree(pdf, pages);
  const unreadable = [...pages.keys()].filter(index => !pages[index]);
  for (const index of unreadable.toReversed()) pdf.deletePage(index);
  return unreadable;
}

function findPages(pdf: PDFDocument, count: number): PageObjects {
  return Array.from({ length: count }, (_, index) => {
    const page = attempt(() => pdf.findPage(index));
    return page?.isDictionary() ? page : undefined;
  });
}

/**
 * For a file whose tree leads to no page: the pages as they follow each other among the objects. A download that broke off
 * lacks its last objects, with them mostly the catalog, and the content of some pages.
 */
function findStrayPages(pdf: PDFDocument): PageObjects {
  const objects = Array.from({ length: pdf.countObjects() }, (_, number) => pdf.newIndirect(number));
  const found = objects.filter(object => attempt(() => object.isDictionary() && object.get('Type').asName() === 'Page'));
  const pages = found.map(page => (hasLostContent(page) ? undefined : page));
  const kept = pages.filter(page => page !== undefined);
  if (!kept.length) return [];

  const trailer = pdf.getTrailer();
  const isLost = !trailer.get('Root').isDictionary();
  if (isLost) trailer.put('Root', { Type: 'Catalog' });
  trailer.get('Root').put('Pages', { Type: 'Pages', Kids: kept });
  followReferences(pdf); // before there are new objects, to which those to lost ones would lead
  if (isLost) {
    const catalog = pdf.addObject({ Type: 'Catalog' });
    pdf.getTrailer().put('Root', catalog); // with the first new object comes another trailer
  }
  for (const page of kept) {
    const contents = page.get('Contents');
    if (contents.isArray()) page.put('Contents', elements(contents).filter(isStream));
  }
  return pages;
}

/** Such a page would come up blank. One that names no content is meant to. */
function hasLostContent(page: PDFObject): boolean {
  const contents = page.get('Contents');
  if (!contents.isArray()) return contents.isIndirect() && !isStream(contents);
  return contents.length > 0 && !elements(contents).some(isStream);
}

const isStream = (object: PDFObject) => attempt(() => object.isStream()) === true;

/** MuPDF takes a box whose value is missing for an empty one, and gives the page a size of its own. */
function dropEmptyBoxes(pdf: PDFDocument): void {
  const count = pdf.countPages();
  for (let index = 0; index < count; index++) {
    for (const key of ['MediaBox', 'CropBox']) {
      const box = lib._wasm_pdf_dict_get_inheritable(pagePointer(pdf, index), keyPointer(pdf, key));
      if (!box || lib._wasm_pdf_is_array(box)) continue;
      for (
        let node = pdf.findPage(index), depth = 0;
        node.isDictionary() && depth < DEEPEST_TREE;
        node = node.get('Parent'), depth++
      ) {
        if (!node.get(key).isArray()) node.delete(key);
      }
    }
  }
}

/** A page's id goes with its object's number, so no page may lack one or share it. */
function isSound(pdf: PDFDocument, count: number): boolean {
  const numbers = new Set<number>();
  for (let index = 0; index < count; index++) {
    const page = attempt(() => pagePointer(pdf, index));
    if (!page || !lib._wasm_pdf_is_dict(page)) return false;
    numbers.add(lib._wasm_pdf_to_num(page));
  }
  return count > 0 && numbers.size === count && !numbers.has(0);
}

/** With a flat tree, in which empty pages stand for the unreadable ones: MuPDF cannot delete what it cannot find. */
export function replaceTree(pdf: PDFDocument, pages: PageObjects): void {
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
  forgetPageList(pdf);
}

/** MuPDF keeps a list of the pages, which does not follow what is written into their tree. */
export function forgetPageList(pdf: PDFDocument): void {
  pdf.setPageTreeCache(false);
  pdf.setPageTreeCache(true);
}
