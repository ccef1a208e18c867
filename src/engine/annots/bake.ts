// Draws the appearances of annotations into their page. MuPDF's own bake takes every annotation or none, shifts the notes of
// a turned page, forgets layers, and writes into resources that undo does not restore.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { copyEntries } from '../base/dictionaries';
import { concat, translate, type Matrix } from '../base/geometry';
import { get, isPresent, nameOf } from '../base/pdfObjects';
import { appendContent } from '../content/changing/appendContent';
import { nums } from '../edit/contentText';
import { appearanceOf, boxOf } from './appearance';
import { sizeOf, staysUpright, storedRect, uprightTurn } from './placement';

/** The annotations stay on the page. Those without an appearance draw nothing. */
export function bakeIntoPage(pdf: PDFDocument, index: number, annotations: PDFObject[]): void {
  const page = pdf.findPage(index);
  const turn = uprightTurn(destroyAfter(pdf.loadPage(index), loaded => loaded.getTransform()));
  const resources = copyEntries(pdf, page.getInheritable('Resources'));
  const forms = ownList(pdf, resources, 'XObject');
  let layers: PDFObject | undefined;

  const pieces = annotations.flatMap(annotation => {
    const appearance = appearanceOf(annotation);
    const matrix = appearance && placementOf(annotation, appearance, turn);
    if (!matrix) return [];
    if (nameOf(appearance.get('Subtype')) !== 'Form') appearance.put('Subtype', 'Form');
    const drawing = `q ${nums(matrix)} cm /${enter(forms, appearance)} Do Q\n`;
    const layer = get(annotation, 'OC');
    if (!layer.isIndirect() || !layer.isDictionary()) return drawing;
    layers ??= ownList(pdf, resources, 'Properties');
    return `/OC /${enter(layers, layer)} BDC\n${drawing}EMC\n`;
  });
  if (!pieces.length) return;
  page.put('Resources', resources);
  appendContent(pdf, index, pieces.join(''));
}

/** Where readers show the appearance. Nothing for one without a size. */
export function placementOf(annotation: PDFObject, appearance: PDFObject, turn: Matrix): Matrix | undefined {
  const [box, rect] = [boxOf(appearance), storedRect(annotation)];
  const [width, height] = sizeOf(rect);
  const [boxWidth, boxHeight] = sizeOf(box);
  if (!(width * height > 0 && boxWidth * boxHeight > 0)) return undefined;
  const fromTopLeft = concat(translate(-box[0], -box[3]), [width / boxWidth, 0, 0, height / boxHeight, 0, 0]);
  return concat(staysUpright(annotation) ? concat(fromTopLeft, turn) : fromTopLeft, translate(rect[0], rect[3]));
}

function ownList(pdf: PDFDocument, resources: PDFObject, category: string): PDFObject {
  resources.put(category, copyEntries(pdf, get(resources, category)));
  return resources.get(category);
}

/** Answers the name that the object has in the list. */
function enter(list: PDFObject, object: PDFObject): string {
  let name = `Baked${object.asIndirect()}`;
  while (isPresent(list.get(name)) && list.get(name).asIndirect() !== object.asIndirect()) name += 'x';
  list.put(name, object);
  return name;
}
