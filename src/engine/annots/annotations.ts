// What all work on annotations shares: their ids, their flags, our mark, and the page that holds them.
import type { PDFAnnotation, PDFDocument, PDFObject, PDFPage } from 'mupdf';
import { FILL_SIGN_KINDS, NO_COMMENTS, type FillSignKind, type RGB } from '../../shared/operations/annots';
import { pdfDate } from '../base/pdfDate';
import { get, n, nameOf } from '../base/pdfObjects';
import { isHiddenOC, type Groups } from '../content/hiddenGroups';

export const FLAG = { hidden: 2, print: 4, noZoom: 8, noRotate: 16, noView: 32, locked: 128 };
export const FILL_SIGN_KEY = 'PellixFillSign';
/** Begins the `NM` of every annotation that we make. */
export const OWN_NAME_PREFIX = 'pellix-';

export const annotId = (annot: PDFAnnotation) => annot.getObject().asIndirect();
export const hasFlag = (dictionary: PDFObject, flag: number) => (n(get(dictionary, 'F')) & flag) !== 0;
/** The id of the annotation that this one answers or is grouped with; 0 for none. */
export const repliedId = (dictionary: PDFObject) => get(dictionary, 'IRT').asIndirect();

/** The page and the annotations that `work` has asked it for are released afterwards. */
export function withPage<Result>(pdf: PDFDocument, index: number, work: (page: PDFPage) => Result): Result {
  const page = pdf.loadPage(index);
  try {
    page.getAnnotations(); // from here on the page keeps the list, with those that are created
    return work(page);
  } finally {
    for (const annot of page.getAnnotations()) annot.destroy();
    page.destroy();
  }
}

export function findAnnot(page: PDFPage, id: number): PDFAnnotation {
  const found = page.getAnnotations().find(annot => annotId(annot) === id);
  if (!found) throw new Error('This comment is no longer on the page.');
  return found;
}

export function fillSignKind(dictionary: PDFObject): FillSignKind | undefined {
  const name = nameOf(get(dictionary, FILL_SIGN_KEY));
  return FILL_SIGN_KINDS.find(kind => kind === name);
}

export const isFillSign = (dictionary: PDFObject) => fillSignKind(dictionary) !== undefined;

/** Whether annotations of this subtype count as comments and markup. */
export const isComment = (subtype: string) => !NO_COMMENTS.includes(subtype);

/** By its own flags, whatever its layer. */
export const isInvisible = (dictionary: PDFObject) => hasFlag(dictionary, FLAG.hidden | FLAG.noView);

export function isHidden(dictionary: PDFObject, layers: Groups): boolean {
  return isInvisible(dictionary) || (layers.size > 0 && isHiddenOC(get(dictionary, 'OC'), layers));
}

export function isVisibleAnnot(dictionary: PDFObject, layers: Groups): boolean {
  return !isHidden(dictionary, layers) && !repliedId(dictionary);
}

/** MuPDF's own setters would have the annotation drawn anew. */
export function putText(dictionary: PDFObject, key: string, text: string): void {
  dictionary.put(key, dictionary._doc.newString(text));
}

export function markModified(dictionary: PDFObject): void {
  putText(dictionary, 'M', pdfDate(new Date()));
}

export function toRGB(colour: readonly number[] = []): RGB | null {
  const [first = 0, , , black = 0] = colour;
  if (colour.length === 1) return [first, first, first];
  if (colour.length === 3) return [...colour] as RGB;
  return colour.length === 4 ? (colour.slice(0, 3).map(ink => (1 - ink) * (1 - black)) as RGB) : null;
}
