// Text that a scan is painted over, as some scanners store what they have recognised: its letters are drawn, and nobody sees them.
import type { PDFDocument } from 'mupdf';
import { area, intersect } from '../base/geometry';
import { flattenObjects, type ContentObject, type PageModel } from '../content/model';
import { getPageDetails, lookUp } from '../content/pageDetails';
import { hasMask } from '../edit/pictures/replaceImage';
import { blends } from '../edit/writing/getTextReflowState';
import { paragraphRuns, type PageParagraph } from '../paragraphs/runs';

/** Of the page, also in strips. What smaller pictures cover is no scan. */
const LEAST_SHARE = 0.6;

export function underScanTest(pdf: PDFDocument, model: PageModel): (paragraph: PageParagraph) => boolean {
  const { objects } = getPageDetails(model);
  function isOpaque({ id, opacity }: ContentObject): boolean {
    const { source, before } = objects.get(id)!;
    return opacity.fill === 1 && !before.maskBBox && !before.extStates.some(name => blends(lookUp(source, 'ExtGState', name)));
  }
  const pictures = flattenObjects(model.objects).filter(
    object => object.kind === 'image' && !object.hasSMask && !object.isMask && !hasMask(pdf, object.objNum) && isOpaque(object),
  );
  const covered = pictures.reduce((sum, { bbox, clipBBox = bbox }) => sum + area(intersect(clipBBox, model.cropBox)), 0);
  if (covered < LEAST_SHARE * area(model.cropBox)) return () => false;
  return paragraph =>
    paragraphRuns(paragraph).every(run =>
      pictures.some(({ z, bbox, clipBBox = bbox }) => z > run.z && area(intersect(clipBBox, run.bbox)) > area(run.bbox) / 2),
    );
}
