// A link is no part of what it lies on. Left behind, it would open a website from a place where nothing is to be seen.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { ObjectTransform } from '../../shared/operations/objects';
import { deleteFromArray, emptyDictionary } from '../base/dictionaries';
import { area, IDENTITY, intersect, point, transformRect, type Matrix, type Rect } from '../base/geometry';
import { annotationsOf, get, identityOf, numbers, rectOf, subtypeOf } from '../base/pdfObjects';
import { flattenObjects, type ContentObject, type PageModel } from '../content/model';
import { detailOf } from './session/EditSession';
import { drawsNothing } from './session/mapIds';

/** What a link is for, where it lies on several things: the picture of its size, else words, else pictures, else shapes. */
const BY_MEANING: ((object: ContentObject, box: Rect) => boolean)[] = [
  (object, box) => isPicture(object) && 2 * sharedArea(box, object) >= Math.max(area(box), area(seen(object))),
  ({ kind }) => kind === 'text',
  isPicture,
  ({ kind }) => kind === 'path' || kind === 'shading',
];

/** `model` is the page as it was read before these objects move. */
export function moveLinks(doc: PDFDocument, model: PageModel, transforms: readonly ObjectTransform[]): void {
  const matrices = new Map(transforms.map(({ id, matrix }) => [id, matrix]));
  for (const [link, id] of linksOn(doc, model, [...matrices.keys()])) moveLink(link, matrices.get(id)!);
}

/** `model` is the page as it was read before these objects are deleted. */
export function removeLinks(doc: PDFDocument, model: PageModel, ids: readonly string[]): void {
  for (const [link] of linksOn(doc, model, ids)) removeLink(doc.findPage(model.pageIndex), link);
}

export function removeLink(page: PDFObject, link: PDFObject): void {
  deleteFromArray(get(page, 'Annots'), entry => identityOf(entry) === identityOf(link));
  emptyDictionary(link);
}

function moveLink(link: PDFObject, matrix: Matrix): void {
  link.put('Rect', transformRect(rectOf(get(link, 'Rect'))!, matrix));
  const corners = numbers(get(link, 'QuadPoints'));
  if (corners.length === 0) return;
  const moved = corners.flatMap((x, index) => (index % 2 === 0 ? point([x, corners[index + 1] ?? 0], matrix) : []));
  link.put('QuadPoints', moved);
}

/** The links that belong to these objects and to no other, each with the id of one of them. */
function linksOn(doc: PDFDocument, model: PageModel, ids: readonly string[]): Map<PDFObject, string> {
  const found = new Map<PDFObject, string>();
  const links = annotationsOf(doc.findPage(model.pageIndex)).filter(annotation => subtypeOf(annotation) === 'Link');
  if (links.length === 0) return found;
  const chosen = new Map(ids.flatMap(id => flattenObjects([detailOf(model, id).object]).map(object => [object, id] as const)));
  const drawn = flattenObjects(model.objects).filter(object => !drawsNothing(object));
  for (const link of links) {
    const box = transformRect(rectOf(get(link, 'Rect')) ?? [0, 0, 0, 0], IDENTITY);
    const under = drawn.filter(object => liesOn(box, object));
    const owners = BY_MEANING.map(isMeant => under.filter(object => isMeant(object, box))).find(({ length }) => length > 0);
    const id = owners?.every(owner => chosen.has(owner)) && chosen.get(owners[0]!);
    if (id) found.set(link, id);
  }
  return found;
}

/** With half of what could lie on it. */
function liesOn(box: Rect, object: ContentObject): boolean {
  const shared = sharedArea(box, object);
  return shared > 0 && 2 * shared >= Math.min(area(box), area(seen(object)));
}

function isPicture({ kind }: ContentObject): boolean {
  return kind === 'image' || kind === 'inline-image';
}

const seen = ({ bbox, clipBBox }: ContentObject) => clipBBox ?? bbox;
const sharedArea = (box: Rect, object: ContentObject) => area(intersect(box, seen(object)));
