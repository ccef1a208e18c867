// A picture of a page as an image file: as it is stored where that is one, else as PNG.
import type { PDFDocument, PDFObject, Pixmap } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import type { ExtractedImage } from '../../../shared/operations/objects';
import { get, numbers } from '../../base/pdfObjects';
import type { ImageObject, PageModel } from '../../content/model';
import { getPageDetails } from '../../content/pageDetails';
import { hasMask, STALE_IMAGE } from './replaceImage';

const STORED_FILES = new Map([
  ['DCTDecode', { mime: 'image/jpeg', extension: 'jpg' } as const],
  ['JPXDecode', { mime: 'image/jp2', extension: 'jp2' } as const],
]);
const RGBA = 4;

export function extractImage(doc: PDFDocument, model: PageModel, id: string): ExtractedImage {
  const object = getPageDetails(model).objects.get(id)?.object;
  if (!object) throw new Error(STALE_IMAGE);
  if (object.kind !== 'image') throw new Error('Extract requires an image XObject.');
  const { objNum, filter, hasSMask } = object;
  if (!hasSMask && hasMask(doc, objNum)) throw new Error('Extract with a color-key or image mask is not supported safely.');

  const image = doc.newIndirect(objNum);
  const isAsStored = !hasSMask && filter.length === 1 && looksTheSameElsewhere(doc, image);
  const stored = isAsStored ? STORED_FILES.get(filter[0]!) : undefined;
  if (!stored) return { bytes: asPng(doc, image, object), mime: 'image/png', filename: `image-${objNum}.png` };
  const bytes = destroyAfter(image.readRawStream(), buffer => buffer.asUint8Array().slice());
  return { bytes, mime: stored.mime, filename: `image-${objNum}.${stored.extension}` };
}

/**
 * Whether other programs show the stored file as the page does. Those in printers' colours they turn round, dark for light, which is
 * right only where the page does, too.
 */
function looksTheSameElsewhere(doc: PDFDocument, image: PDFObject): boolean {
  const [first = 0, last = 1] = numbers(get(image, 'Decode'));
  return destroyAfter(doc.loadImage(image), loaded => {
    const space = loaded.getColorSpace();
    return first > last ? Boolean(space?.isCMYK()) : Boolean(space?.isGray() || space?.isRGB());
  });
}

function asPng(doc: PDFDocument, image: PDFObject, { hasSMask, isMask }: ImageObject): Uint8Array<ArrayBuffer> {
  const decode = (object: PDFObject) => destroyAfter(doc.loadImage(object), loaded => loaded.toPixmap());
  const encode = (pixmap: Pixmap) => new Uint8Array(pixmap.asPNG());
  return destroyAfter(decode(image), decoded => {
    if (isMask) return destroyAfter(masked(undefined, decoded), encode);
    return destroyAfter(decoded.convertToColorSpace(mupdf.ColorSpace.DeviceRGB, true), colour => {
      if (!hasSMask) return encode(colour);
      return destroyAfter(decode(get(image, 'SMask')), mask => destroyAfter(masked(colour, mask), encode));
    });
  });
}

/** The colour, or black, with the mask's first channel as alpha. A mask of another size is stretched. */
function masked(colour: Pixmap | undefined, mask: Pixmap): Pixmap {
  const width = (colour ?? mask).getWidth();
  const height = (colour ?? mask).getHeight();
  const result = new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, width, height], true);
  // Only now: making a pixmap may grow the heap, which empties earlier views of it.
  const target = result.getPixels();
  const colours = colour && samplesOf(colour);
  const alphas = samplesOf(mask);
  for (let y = 0; y < height; y++) {
    const maskY = Math.floor((y * alphas.height) / height);
    for (let x = 0; x < width; x++) {
      const alpha = alphas.at(Math.floor((x * alphas.width) / width), maskY, 0);
      const at = (y * width + x) * RGBA;
      // A pixmap holds its colours multiplied by their alpha.
      for (let channel = 0; channel < 3; channel++) target[at + channel] = ((colours?.at(x, y, channel) ?? 0) * alpha) / 255;
      target[at + 3] = alpha;
    }
  }
  return result;
}

function samplesOf(pixmap: Pixmap) {
  const pixels = pixmap.getPixels();
  const stride = pixmap.getStride();
  const width = pixmap.getWidth();
  const channels = stride / width;
  const at = (x: number, y: number, channel: number) => pixels[y * stride + x * channels + channel]!;
  return { width, height: pixmap.getHeight(), at };
}
