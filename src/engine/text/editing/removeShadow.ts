// Some programs draw the shadow of their letters as a picture behind them. It goes with the words that threw it.
import type { Image, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { copyStream, ownResourceList } from '../../base/dictionaries';
import { concat, contains, expand, invert, type Matrix, type Point, type Rect } from '../../base/geometry';
import { paragraphRuns, type PageParagraph } from '../../paragraphs/runs';
import { mappedCorners } from '../../redaction/areas';
import { blankPicture, TRANSPARENT } from '../../redaction/pictures/blankPicture';
import type { PageState } from '../pageState';

/** From a picture's unit square to one whose origin is at its first pixel. */
const FLIP: Matrix = [1, 0, 0, -1, 0, 1];
/** Of 255. */
const ALIKE = 12;

export const SHADOW_REMOVED = 'These words had a shadow, which was a picture of the old ones. It has been removed.';

/** Call it inside a change, before the text's. Answers whether there was one. */
export function removeShadow({ pdf, index, model }: PageState, paragraph: PageParagraph | undefined): boolean {
  if (!paragraph || paragraph.invisible) return false;
  let isRemoved = false;
  const page = pdf.findPage(index);
  const firstText = Math.min(...paragraphRuns(paragraph).map(run => run.z));
  for (const object of model.objects) {
    if (object.kind !== 'image' || !object.hasSMask || object.z > firstText) continue;
    if (!contains(expand(object.pageBBox, 1), paragraph.bbox)) continue;
    const picture = page.getInheritable('Resources').get('XObject', object.resName);
    const toPage = concat(concat(FLIP, object.ctm), model.userToPage);
    const shape = mappedCorners(withShadow(paragraph), invert(toPage));
    if (!isOfOneColour(picture) || !endsInNothing(picture.get('SMask'), shape)) continue;
    const size: Point = [Math.hypot(toPage[0], toPage[1]), Math.hypot(toPage[2], toPage[3])];
    const mask = blankPicture(pdf, picture.get('SMask'), { shapes: [shape], size, paper: TRANSPARENT })?.picture;
    if (!mask) continue;
    const copy = copyStream(pdf, picture); // other pages may draw the same one
    copy.put('SMask', mask);
    ownResourceList(pdf, page, 'XObject').put(object.resName, copy);
    isRemoved = true;
  }
  return isRemoved;
}

/** It falls a quarter of a line beside the letters, at most. */
function withShadow({ bbox, lines }: PageParagraph): Rect {
  return expand(bbox, (bbox[3] - bbox[1]) / lines.length / 4);
}

/** Only its mask gives it a shape. */
function isOfOneColour(picture: PDFObject): boolean {
  return readPixels(picture, ({ pixels, parts }) => pixels.every((value, at) => Math.abs(value - pixels[at % parts]!) <= ALIKE));
}

/** Whether nobody will see where it was cut. A panel, or the shadow of a box, goes on there. */
function endsInNothing(mask: PDFObject, shape: Point[]): boolean {
  return readPixels(mask, ({ pixels, parts, width, height, stride }) => {
    const [xs, ys] = [shape.map(([x]) => x * width), shape.map(([, y]) => y * height)];
    const [left, right] = [Math.max(0, Math.floor(Math.min(...xs))), Math.min(width - 1, Math.ceil(Math.max(...xs)))];
    const [top, bottom] = [Math.max(0, Math.floor(Math.min(...ys))), Math.min(height - 1, Math.ceil(Math.max(...ys)))];
    const isClear = (x: number, y: number) => pixels[y * stride + x * parts]! <= ALIKE;
    for (let x = left; x <= right; x++) if (!isClear(x, top) || !isClear(x, bottom)) return false;
    for (let y = top; y <= bottom; y++) if (!isClear(left, y) || !isClear(right, y)) return false;
    return true;
  });
}

interface Pixels {
  pixels: Uint8ClampedArray;
  /** Values for each pixel. */
  parts: number;
  width: number;
  height: number;
  stride: number;
}

function readPixels(picture: PDFObject, read: (pixels: Pixels) => boolean): boolean {
  const decode = (image: Image) =>
    destroyAfter(image.toPixmap(), pixmap =>
      read({
        pixels: pixmap.getPixels(),
        parts: pixmap.getNumberOfComponents(),
        width: pixmap.getWidth(),
        height: pixmap.getHeight(),
        stride: pixmap.getStride(),
      }),
    );
  return destroyAfter(picture._doc.loadImage(picture), decode);
}
