// Takes margins off pages: by hiding them behind the crop box, or by removing what lies in them.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { Margins } from '../../../shared/operations/pages';
import { IDENTITY, intersect, transformRect, type Rect } from '../../base/geometry';
import { annotationsOf, subtypeOf } from '../../base/pdfObjects';
import { removeUnseenCopies } from '../../content/changing/oldContent';
import { roundNumber } from '../../content/syntax/numberText';
import { intersects } from '../../redaction/areas';
import { makeWatermarksContent } from '../../redaction/makeWatermarksContent';
import { withLeftovers, type Leftovers } from '../../redaction/page/Leftovers';
import { redactPage, type PageOptions } from '../../redaction/page/redactPage';
import { removeAnnotations } from '../../redaction/removeAnnotations';
import { keepStoredBoxes } from '../../paragraphs/storedBoxes';
import {
  boxOf,
  cropBox,
  mediaBox,
  pageRotation,
  PRINT_BOXES,
  setOnlyBox,
  SHORTEST_SIDE,
  sizeOf,
  userUnit,
  visualSizeInPoints,
  visualToPage,
} from './pageBoxes';

const NOTHING_LEFT = 'The crop leaves nothing of the page.';
/** In points. Content may lie far beyond the media box, where no reader shows it and every search finds it. */
const FAR = 1e7;
const REMOVAL: PageOptions = {
  blackBoxes: false,
  hidesAreas: true,
  images: 'pixels',
  lineArt: 'covered',
  annotations: 'none',
};

export interface Crop {
  index: number;
  /** What is kept, in the page's own space. */
  box: Rect;
}

function validMargins({ left, right, top, bottom }: Margins): void {
  if (![left, right, top, bottom].every(margin => Number.isFinite(margin) && margin >= 0))
    throw new Error('Margins must be zero or more.');
}

export function cropFromMargins(page: PDFObject, margins: Margins): Rect {
  validMargins(margins);
  const [width, height] = visualSizeInPoints(page);
  const kept: Rect = [margins.left, margins.bottom, width - margins.right, height - margins.top];
  if (sizeOf(kept).some(side => side <= SHORTEST_SIDE)) throw new Error(NOTHING_LEFT);
  const inUnits = kept.map(value => value / userUnit(page)) as Rect;
  return transformRect(inUnits, visualToPage(pageRotation(page), cropBox(page)));
}

export function cropPages(pdf: PDFDocument, crops: Crop[], removeContent: boolean): void {
  if (removeContent) removeUnseenCopies(pdf);
  withLeftovers(pdf, leftovers => {
    for (const { index, box } of crops) {
      const page = pdf.findPage(index);
      const kept = intersect(box, mediaBox(page));
      if (sizeOf(kept).some(side => side * userUnit(page) < SHORTEST_SIDE)) throw new Error(NOTHING_LEFT);
      if (removeContent) removeOutside(pdf, index, kept, leftovers);
      keepStoredBoxes(pdf, index, IDENTITY, () => (removeContent ? setOnlyBox(page, kept) : setCropBox(page, kept)));
    }
  });
}

function setCropBox(page: PDFObject, kept: Rect): void {
  page.put('CropBox', kept.map(roundNumber));
  for (const key of PRINT_BOXES) {
    const box = boxOf(page.get(key));
    if (box) page.put(key, intersect(box, kept).map(roundNumber));
  }
}

function removeOutside(pdf: PDFDocument, index: number, kept: Rect, leftovers: Leftovers): void {
  const page = pdf.findPage(index);
  const shown = transformRect(
    kept,
    destroyAfter(pdf.loadPage(index), loaded => loaded.getTransform()),
  );
  makeWatermarksContent(pdf, index, leftovers);
  const areas = bandsAround(shown).map(rect => ({ rect, quads: [] }));
  if (redactPage(pdf, index, areas, { ...REMOVAL, kept: shown }, leftovers).isPartlyUnread)
    throw new Error(
      `Part of page ${index + 1} cannot be read, so its margins cannot be removed for good. They can still be hidden.`,
    );
  const outside = annotationsOf(page).filter(annotation => liesOutside(annotation, kept));
  removeAnnotations(pdf, page, outside, leftovers);
}

/** They overlap at the corners, since line art goes only when one band covers all of it. */
function bandsAround([left, top, right, bottom]: Rect): Rect[] {
  return [
    [-FAR, -FAR, left, FAR],
    [right, -FAR, FAR, FAR],
    [-FAR, -FAR, FAR, top],
    [-FAR, bottom, FAR, FAR],
  ];
}

/** A popup belongs where its note is, and one without area, such as an invisible signature, lies nowhere. */
function liesOutside(annotation: PDFObject, kept: Rect): boolean {
  const rect = boxOf(annotation.get('Rect'));
  if (!rect || subtypeOf(annotation) === 'Popup' || sizeOf(rect).includes(0)) return false;
  return !intersects(rect, kept);
}
