// Puts the pictures of an image file on the pages of a new PDF document, upright and at their true size.
import type { Image, Matrix, Page, PDFDocument, PDFObject } from 'mupdf';
import { deflate } from 'pako';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { listen } from '../../mupdf/drawing/listen';
import { decodeWebp } from './decodeWebp';
import { imageHeaders, imageKind, readUpToDamage, viewOf, type ImageHeader } from './imageHeader';
import { plainTiff } from './plainTiff';
import { addStoredPng } from './storedPng';
import { TiffFile, type TiffDirectory } from './TiffFile';

const POINTS_PER_INCH = 72;

/** By EXIF orientation: how the stored picture's unit square lies in that of the page. */
const UPRIGHT: Record<number, Matrix> = {
  1: [1, 0, 0, 1, 0, 0],
  2: [-1, 0, 0, 1, 1, 0],
  3: [-1, 0, 0, -1, 1, 1],
  4: [1, 0, 0, -1, 0, 1],
  5: [0, -1, -1, 0, 1, 1],
  6: [0, -1, 1, 0, 0, 1],
  7: [0, 1, 1, 0, 0, 0],
  8: [0, 1, -1, 0, 1, 0],
};

export function uprightMatrix(orientation: number): Matrix {
  return UPRIGHT[orientation] ?? mupdf.Matrix.identity;
}

/** Answers `pdf`, an empty document that it fills; after a failure that is destroyed. */
export async function openImage(bytes: Uint8Array<ArrayBuffer>, pdf = new mupdf.PDFDocument()): Promise<PDFDocument> {
  try {
    const kind = imageKind(bytes);
    const headers = imageHeaders(bytes);
    if (kind === 'tiff') addTiffPages(pdf, bytes, headers);
    else
      destroyAfter(kind === 'webp' ? await decodeWebp(bytes) : imageOf(bytes), image => {
        const object = (kind === 'png' && addStoredPng(pdf, bytes)) || addPacked(pdf, image);
        addImagePage(pdf, image, object, headers[0]);
      });
    return pdf;
  } catch (error) {
    pdf.destroy();
    throw error;
  }
}

export function imageOf(bytes: Uint8Array): Image {
  return destroyAfter(new mupdf.Buffer(bytes), buffer => new mupdf.Image(buffer));
}

function addImagePage(
  pdf: PDFDocument,
  image: Image,
  Image0: PDFObject,
  { resolution, orientation = 1 }: ImageHeader = {},
): void {
  const [xResolution, yResolution] = resolution ?? [POINTS_PER_INCH, POINTS_PER_INCH];
  const across = (image.getWidth() * POINTS_PER_INCH) / xResolution;
  const down = (image.getHeight() * POINTS_PER_INCH) / yResolution;
  const upright = uprightMatrix(orientation);
  const [width, height] = upright[0] === 0 ? [down, across] : [across, down];
  const placement = mupdf.Matrix.concat(upright, mupdf.Matrix.scale(width, height));

  pdf.insertPage(-1, pdf.addPage([0, 0, width, height], 0, { XObject: { Image0 } }, `q ${placement.join(' ')} cm /Image0 Do Q`));
}

/** MuPDF reads the later pages of a TIFF file only as the pages of a document, each of which draws one picture. */
function addTiffPages(pdf: PDFDocument, bytes: Uint8Array, headers: ImageHeader[]): void {
  destroyAfter(mupdf.Document.openDocument(bytes, 'image/tiff'), tiff => {
    const file = new TiffFile(viewOf(bytes));
    const directories = readUpToDamage<TiffDirectory[]>([], found => {
      for (const directory of file.directories()) found.push(directory);
    });
    for (let index = 0, count = tiff.countPages(); index < count; index++) {
      const directory = directories[index];
      const plain = directory && plainTiff(file, directory);
      const picture = plain ? imageOf(plain) : destroyAfter(tiff.loadPage(index), pictureOn);
      destroyAfter(picture, image => addImagePage(pdf, image, addPacked(pdf, image), headers[index]));
    }
  });
}

function pictureOn(page: Page): Image {
  let picture: Image | undefined;
  const listener = listen({ fillImage: image => (picture = image) });
  try {
    page.run(listener.device, mupdf.Matrix.identity);
  } finally {
    listener.finish();
  }
  if (!picture) throw new Error('one of its pages holds no picture');
  return picture;
}

/** MuPDF keeps decoded pictures unpacked until they are saved: a scan of a hundred pages would not fit into its heap. */
export function addPacked(pdf: PDFDocument, image: Image): PDFObject {
  const object = pdf.addImage(image);
  for (const stream of [object, object.get('SMask')]) if (stream.isStream()) compress(stream);
  return object;
}

function compress(image: PDFObject): void {
  if (!image.get('Filter').isNull()) return;
  const packed = destroyAfter(image.readRawStream(), samples => deflate(samples.asUint8Array(), { level: 3 }));
  image.put('Filter', 'FlateDecode');
  destroyAfter(new mupdf.Buffer(packed), buffer => image.writeRawStream(buffer));
}
