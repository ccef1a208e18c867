// Removes what lies inside a box, and gives the pictures under it the colour around it.
import type { PDFDocument, PDFPage } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { area, IDENTITY, intersect, type Rect } from '../../base/geometry';
import { annotationsOf, get, subtypeOf } from '../../base/pdfObjects';
import { insideRect } from '../../base/quads';
import { isHiddenOC, type Groups } from '../../content/hiddenGroups';
import { mappedCorners } from '../areas';
import { makeWatermarksContent } from '../makeWatermarksContent';
import type { Leftovers } from '../page/Leftovers';
import { redactPage, type PageOptions } from '../page/redactPage';
import { paintOver } from '../paintOver';
import { annotationRect, removeAnnotations } from '../removeAnnotations';
import { sameRect } from './logosIn';
import { imagePlacements, lookOf, type ErasePlan } from './planPage';

const ERASING: PageOptions = { blackBoxes: false, images: 'pixels', lineArt: 'covered', annotations: 'none' };
const NEVER_ERASED = ['Widget', 'Popup', 'Redact'];

/** `changed` tells whether the box looks different afterwards. What the `hidden` layers hold stays: nobody sees it go. */
export function erasePage(
  pdf: PDFDocument,
  plan: ErasePlan,
  leftovers: Leftovers,
  hidden: Groups,
): { changed: boolean; removedAnnotations: number } {
  const { pageIndex, box, pictures, logos, before } = plan;
  const read = <Result>(work: (page: PDFPage) => Result) => destroyAfter(pdf.loadPage(pageIndex), work);
  const paper = (bounds: Rect) =>
    logos.some(logo => sameRect(logo, bounds)) ? 'none' : pictures.find(picture => sameRect(picture.bounds, bounds))?.colour;
  makeWatermarksContent(pdf, pageIndex, leftovers);
  const { repainted } = redactPage(
    pdf,
    pageIndex,
    [{ rect: box, quads: [] }],
    { ...ERASING, paper, sparedLayers: hidden },
    leftovers,
  );

  const page = pdf.findPage(pageIndex);
  const userToPage = read(loaded => loaded.getTransform());
  const inside = annotationsOf(page).filter(annotation => {
    const isErasable = !NEVER_ERASED.includes(subtypeOf(annotation)) && !isHiddenOC(get(annotation, 'OC'), hidden);
    const rect = isErasable && annotationRect(annotation, userToPage);
    return rect && liesInside(rect, box);
  });
  removeAnnotations(pdf, page, inside, leftovers);

  // A picture with a mask, or without the colour among its own, can't show the paper by itself.
  const placements = pictures.length ? read(imagePlacements) : [];
  const count = (list: Rect[], bounds: Rect) => list.filter(other => sameRect(other, bounds)).length;
  const unpainted = pictures.filter(({ bounds }) => count(placements, bounds) > count(repainted, bounds));
  const fills = unpainted.map(({ bounds, colour }) => ({ corners: mappedCorners(intersect(box, bounds), IDENTITY), colour }));
  paintOver(pdf, pageIndex, fills);

  return { changed: read(loaded => lookOf(loaded, box)) !== before, removedAnnotations: inside.length };
}

/** With at least half of its area. */
function liesInside(rect: Rect, box: Rect): boolean {
  if (area(rect) > 0) return area(intersect(rect, box)) >= area(rect) / 2;
  return mappedCorners(rect, IDENTITY).every(corner => insideRect(corner, box));
}
