// Adds an image file to a document, and tells how to draw it upright.
import type { PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { Matrix } from '../../base/geometry';
import { get, n } from '../../base/pdfObjects';
import { imageHeaders } from '../../images/imageHeader';
import { imageOf, uprightMatrix } from '../../images/openImage';
import { addImageSafe, resourceFingerprint } from '../../resources/undoSafe';

export interface Picture {
  object: PDFObject;
  /** Turns the stored pixels upright within the unit square. */
  upright: Matrix;
  /** Width over height, when upright. */
  aspect: number;
}

/** On an image object: its file's rotation tag, so that a picture which replaces it is not turned along with it. */
const ORIENTATION_KEY = 'PellixOrientation';

export function addPicture(doc: PDFDocument, bytes: Uint8Array): Picture {
  const orientation = imageHeaders(bytes)[0]?.orientation ?? 1;
  const upright = uprightMatrix(orientation);
  return destroyAfter(imageOf(bytes), image => {
    const object = addImageSafe(doc, image, resourceFingerprint(bytes));
    if (orientation !== 1) object.put(ORIENTATION_KEY, orientation);
    const stored = image.getWidth() / image.getHeight();
    return { object, upright, aspect: upright[0] === 0 ? 1 / stored : stored };
  });
}

/** The `upright` with which an image object of the document was placed. */
export function uprightOf(image: PDFObject): Matrix {
  return uprightMatrix(n(get(image, ORIENTATION_KEY), 1));
}
