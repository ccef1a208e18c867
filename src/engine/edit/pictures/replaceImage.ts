// Draws a new picture in the frame of an old one, at one place or wherever the document draws the old one.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { ImageFit } from '../../../shared/operations/objects';
import { area, bounds, concat, intersect, invert, point, transformRect, type Matrix, type Rect } from '../../base/geometry';
import { entries, firstVisits, get, isPresent } from '../../base/pdfObjects';
import { clipPoints } from '../../content/clips';
import { interpretPage } from '../../content/interpretPage';
import { flattenObjects, type ContentObject, type PageModel } from '../../content/model';
import { getPageDetails, type ObjectDetail } from '../../content/pageDetails';
import { serializeName } from '../../content/syntax/operands';
import { imageOf } from '../../images/openImage';
import { nums } from '../contentText';
import { ContentEditError } from '../errors';
import { retireUndrawn } from '../retireUndrawn';
import { detailOf, EditSession, type ContentEditOptions, type ContentEditResult } from '../session/EditSession';
import { startingModel } from '../session/startingModel';
import { addPicture, uprightOf, type Picture } from './addPicture';
import { textThrough } from './textThrough';

export interface Replacement {
  bytes: Uint8Array;
  fit: ImageFit;
  allUses?: boolean;
}

export const STALE_IMAGE = 'Image selection is stale. Select it again.';
export const STENCIL_REFUSAL = 'Stencil image replacement cannot preserve its painted colour safely.';
const UNIT_SQUARE: Rect = [0, 0, 1, 1];
/** Of the unit square. */
const LEAST_SHOWN = 1e-4;
const FITS: ImageFit[] = ['stretch', 'contain', 'cover'];

/** Refuses a replacement that would lose the old picture's colour, or hide text that shows through it. */
export function guardReplacement(doc: PDFDocument, model: PageModel, id: string, { bytes, allUses }: Replacement): void {
  const object = getPageDetails(model).objects.get(id)?.object;
  if (!object) throw new Error(STALE_IMAGE);
  if (object.kind === 'inline-image') return;
  if (object.kind !== 'image') throw new Error('Replace requires an image.');
  if (object.isMask) throw new Error(STENCIL_REFUSAL);
  if (hasAlpha(bytes) || !(object.hasSMask || hasMask(doc, object.objNum))) return;
  const models = allUses ? pagesDrawing(doc, object.objNum, model) : [model];
  const isMeant = (use: ContentObject) => allUses || use.id === id;
  if ([...models].some(page => usesOf(page, object.objNum).filter(isMeant).some(textThrough(page))))
    throw new Error('This image uses transparency. Choose a replacement with an alpha channel to preserve it.');
}

/** A colour key or a stencil, as opposed to a soft mask. */
export function hasMask(doc: PDFDocument, objNum: number): boolean {
  return isPresent(get(doc.newIndirect(objNum), 'Mask'));
}

/** MuPDF gives the transparency of an image file as alpha, never as a mask. */
function hasAlpha(bytes: Uint8Array): boolean {
  return destroyAfter(imageOf(bytes), image => destroyAfter(image.toPixmap(), pixmap => Boolean(pixmap.getAlpha())));
}

/** Answers the model and the ids of the given page. */
export function replaceImage(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  { bytes, fit, allUses }: Replacement,
  options: ContentEditOptions = {},
): ContentEditResult {
  if (!FITS.includes(fit)) throw new Error('Unknown image fit');
  const model = startingModel(doc, pageIndex, options.model, true);
  const { object } = detailOf(model, id);
  if (object.kind !== 'image') throw new ContentEditError('Expected an image XObject');
  const { objNum } = object;
  const picture = addPicture(doc, bytes);
  const replaceOn = (page: PageModel, ids: string[]) =>
    replaceTargets(new EditSession(doc, page.pageIndex, ids, 'replace', page), doc.newIndirect(objNum), picture, fit);

  const idsOn = (page: PageModel) => usesOf(page, objNum).map(use => use.id);
  for (const page of allUses ? pagesDrawing(doc, objNum, model) : []) if (page !== model) replaceOn(page, idsOn(page));
  const result = replaceOn(model, allUses ? idsOn(model) : [id]);
  retireUndrawn(doc, new Map([[objNum, picture.object]]));
  return result;
}

/** Those of the document that show the image. `known` is read already. */
function* pagesDrawing(doc: PDFDocument, objNum: number, known: PageModel): Generator<PageModel> {
  for (let index = 0, count = doc.countPages(); index < count; index++) {
    if (index !== known.pageIndex && !mayDraw(doc.findPage(index), objNum)) continue;
    const page = index === known.pageIndex ? known : interpretPage(doc, index);
    if (usesOf(page, objNum).length > 0) yield page;
  }
}

/** Whether the page's resources lead to the image: reading every page of a long document would take minutes. */
function mayDraw(page: PDFObject, objNum: number): boolean {
  const isNew = firstVisits();
  const waiting = [page.getInheritable('Resources')];
  for (const resources of waiting) {
    for (const [, xobject] of entries(get(resources, 'XObject'))) {
      if (xobject.asIndirect() === objNum) return true;
      if (isNew(xobject)) waiting.push(get(xobject, 'Resources'));
    }
  }
  return false;
}

function usesOf(model: PageModel, objNum: number): ContentObject[] {
  return flattenObjects(model.objects).filter(object => object.kind === 'image' && object.objNum === objNum);
}

function replaceTargets(session: EditSession, old: PDFObject, picture: Picture, fit: ImageFit): ContentEditResult {
  const upright = uprightOf(old);
  const toOldSquare = invert(upright);
  const layer = get(old, 'OC');
  for (const target of session.targets) {
    const [a, b, c, d] = target.object.ctm;
    if (Math.abs(a * d - b * c) < 1e-12) throw new ContentEditError('Cannot fit a degenerate image');
    const resources = session.resource(target.source);
    const name = serializeName(resources.add('PellixImage', picture.object));
    const frame = transformRect(shownSquare(target), upright);
    const inFrame = fitted(picture.aspect, frame, concat(toOldSquare, target.object.ctm), fit);
    const placement = concat(concat(picture.upright, inFrame), toOldSquare);
    const [x0, y0, x1, y1] = transformRect(frame, toOldSquare);
    const clip = fit === 'cover' ? `${nums([x0, y0, x1 - x0, y1 - y0])} re W n\n` : '';
    const content = `\nq\n${clip}${nums(placement)} cm\n${name} Do\nQ\n`;
    session.replace(target, isPresent(layer) ? resources.inLayer(layer, content) : content);
  }
  session.dropUndrawn();
  return session.finish();
}

/** The part of the picture's unit square that its clips leave to be seen. All of it, when that is nothing. */
function shownSquare({ object, before }: ObjectDetail): Rect {
  const toSquare = invert(object.ctm);
  const clips = before.clips.map(clip => bounds(clipPoints(clip).map(corner => point(corner, toSquare))));
  const shown = clips.reduce(intersect, UNIT_SQUARE);
  return area(shown) > LEAST_SHOWN ? shown : UNIT_SQUARE;
}

/** Where a picture of this aspect lies in the `frame`, which is a part of the unit square that `toPage` puts on the page. */
function fitted(aspect: number, [x0, y0, x1, y1]: Rect, [a, b, c, d]: Matrix, fit: ImageFit): Matrix {
  const width = Math.hypot(a, b) * (x1 - x0);
  const height = Math.hypot(c, d) * (y1 - y0);
  const ratio = fit === 'stretch' ? 1 : aspect / (width / height);
  const fillsWidth = fit === 'contain' ? ratio > 1 : ratio <= 1;
  const [shareX, shareY] = fillsWidth ? [1, 1 / ratio] : [ratio, 1];
  const [scaleX, scaleY] = [shareX * (x1 - x0), shareY * (y1 - y0)];
  return [scaleX, 0, 0, scaleY, (x0 + x1 - scaleX) / 2, (y0 + y1 - scaleY) / 2];
}
