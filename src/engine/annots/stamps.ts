// The appearance of stamps. MuPDF draws them sideways on a turned page, and draws "DRAFT" over a picture that it doesn't know.
import type { PDFAnnotation, PDFDocument, PDFObject, PDFPage } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import type { AnnotationStyle } from '../../shared/operations/annots';
import type { Rect } from '../base/geometry';
import { get, n, nameOf, rectOf, textOf } from '../base/pdfObjects';
import { imageOf } from '../images/openImage';
import { addImageSafe, resourceFingerprint } from '../resources/undoSafe';
import { OWN_NAME_PREFIX } from './annotations';
import { appearanceOf, boxOf, redraw } from './appearance';
import { placeAt, sizeOf, storedRect, uprightTurn } from './placement';

/** The name under which a see-through stamp's appearance holds the opaque one. */
const OPAQUE = 'PellixOpaque';

/** Fills `rect` with the picture, upright on the page as shown. */
export function drawPictureStamp(page: PDFPage, annot: PDFAnnotation, bytes: Uint8Array, rect: Rect): void {
  const pdf = page._doc;
  const Picture = destroyAfter(imageOf(bytes), image => addImageSafe(pdf, image, resourceFingerprint(bytes)));
  const entries = { BBox: [0, 0, 1, 1], Matrix: uprightTurn(page.getTransform()), Resources: { XObject: { Picture } } };
  redraw(page, annot);
  const dictionary = annot.getObject();
  dictionary.delete('Name');
  dictionary.put('IT', 'StampImage');
  showWithOpacity(dictionary, addForm(pdf, '/Picture Do', entries));
  placeAt(dictionary, rect, page.getTransform());
}

/** Fits the named stamp into the middle of `rect`, upright on the page as shown. */
export function drawNamedStamp(page: PDFPage, annot: PDFAnnotation, rect: Rect): void {
  redraw(page, annot);
  const dictionary = annot.getObject();
  const appearance = dictionary.get('AP', 'N');
  placeAt(dictionary, fitted(rectOf(appearance.get('BBox')) ?? rect, rect), page.getTransform());
  appearance.put('Matrix', uprightTurn(page.getTransform()));
}

/** For after `applyStyle`. The stamp keeps its place and its turn; a picture, or another program's drawing, stays. */
export function restyleStamp(page: PDFPage, annot: PDFAnnotation, style: AnnotationStyle): void {
  const dictionary = annot.getObject();
  const before = appearanceOf(dictionary);
  const rect = storedRect(dictionary);
  const isOurs = textOf(get(dictionary, 'NM')).startsWith(OWN_NAME_PREFIX);
  const isPicture = nameOf(get(dictionary, 'IT')) === 'StampImage';
  redraw(page, annot);
  if (!before) return;
  dictionary.put('Rect', rect);
  if (!isPicture && (isOurs || style.icon !== undefined)) {
    if (before.get('Matrix').isArray()) dictionary.get('AP', 'N').put('Matrix', before.get('Matrix').asJS());
  } else if (style.opacity === undefined) {
    dictionary.put('AP', { N: before });
  } else {
    const opaque = before.get('Resources', 'XObject', OPAQUE);
    showWithOpacity(dictionary, opaque.isStream() ? opaque : before);
  }
}

/** Readers take the opacity from the appearance, not from `CA`. */
function showWithOpacity(dictionary: PDFObject, opaque: PDFObject): void {
  const opacity = n(get(dictionary, 'CA'), 1);
  const Resources = { ExtGState: { Opacity: { CA: opacity, ca: opacity } }, XObject: { [OPAQUE]: opaque } };
  const content = `/Opacity gs /${OPAQUE} Do`;
  dictionary.put('AP', { N: opacity < 1 ? addForm(dictionary._doc, content, { BBox: boxOf(opaque), Resources }) : opaque });
}

function addForm(pdf: PDFDocument, content: string, entries: object): PDFObject {
  return pdf.addStream(content, { Type: 'XObject', Subtype: 'Form', ...entries });
}

function fitted(shape: Rect, room: Rect): Rect {
  const [width, height] = sizeOf(shape);
  const [roomWidth, roomHeight] = sizeOf(room);
  const scale = Math.min(roomWidth / width, roomHeight / height);
  const [left, top] = [(roomWidth - width * scale) / 2, (roomHeight - height * scale) / 2];
  return [room[0] + left, room[1] + top, room[2] - left, room[3] - top];
}
