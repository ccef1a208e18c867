// Encodes one image anew, where that saves something and spoils nothing.
import type { Image, PDFDocument, PDFObject, Pixmap } from 'mupdf';
import { deflate } from 'pako';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter, destroyOnFailure } from '../../mupdf/destroyAfter';
import { clearDiagnostics, complainsOf } from '../../mupdf/diagnostics';
import { runAndClose } from '../../mupdf/drawing/draw';
import { mupdf } from '../../mupdf/library';
import type { ImageReplacement } from '../../shared/operations/optimize';
import type { ReduceSettings } from '../../shared/reduceSettings';
import { isPresent, n, nameOf } from '../base/pdfObjects';
import { downsampleSize, type ImageUsage, type PixelSize } from './imageUsage';

const MIN_IMAGE_BYTES = 20 * 1024;
const MIN_SAVING = 0.03;
const SKIP_SPACES = ['Indexed', 'Separation', 'DeviceN', 'Lab', 'Pattern'];
const BILEVEL_FILTERS = ['JBIG2Decode', 'CCITTFaxDecode'];

export function reencode(pdf: PDFDocument, usage: ImageUsage, settings: ReduceSettings): ImageReplacement | undefined {
  const stream = pdf.newIndirect(usage.objNum);
  const oldLength = attempt(() => destroyAfter(stream.readRawStream(), data => data.length)) ?? 0;
  if (oldLength < MIN_IMAGE_BYTES || isLeftAlone(stream, usage)) return undefined;

  const smaller = downsampleSize(usage, settings);
  const becomesGrey = settings.grayscale && !spaceOf(stream).includes('Gray');
  const isLossy = !usage.hasSMask && (usage.filter.includes('DCTDecode') || settings.convertLossless);
  if (!isLossy && !smaller && !becomesGrey) return undefined;

  const { width, height } = smaller ?? usage;
  const pixmap = decodedWhole(() =>
    destroyAfter(pdf.loadImage(stream), image => targetPixmap(image, { width, height }, settings.grayscale)),
  );
  if (!pixmap) return undefined;
  return destroyAfter(pixmap, () => {
    const bytes = isLossy ? pixmap.asJPEG(settings.jpegQuality, false) : new Uint8Array(pixmap.getPixels());
    const storedLength = (isLossy ? bytes : deflate(bytes)).length;
    if (storedLength > oldLength * (1 - MIN_SAVING)) return undefined;
    return {
      paths: usage.paths,
      origWidth: usage.width,
      origHeight: usage.height,
      width,
      height,
      encoding: isLossy ? 'jpeg' : 'raw',
      colorSpace: pixmap.getNumberOfComponents() === 1 ? 'DeviceGray' : 'DeviceRGB',
      bytes,
      oldLength,
    };
  });
}

/** Images whose samples mean more than a colour, or that are packed better than we could. */
function isLeftAlone(stream: PDFObject, { isMask, bpc, filter }: ImageUsage): boolean {
  const isBilevel = isMask || bpc === 1 || filter.some(name => BILEVEL_FILTERS.includes(name));
  const holdsTransparency =
    isPresent(stream.get('Mask')) || isPresent(stream.get('SMask', 'Matte')) || n(stream.get('SMaskInData')) > 0;
  return isBilevel || holdsTransparency || SKIP_SPACES.includes(spaceOf(stream));
}

function spaceOf(stream: PDFObject): string {
  const space = stream.get('ColorSpace');
  return nameOf(space.isArray() ? space.get(0) : space);
}

/** Of an image that it can't decode to its end, MuPDF answers what it has, and only its log tells. */
function decodedWhole(decode: () => Pixmap | undefined): Pixmap | undefined {
  mupdf.emptyStore(); // frees the image before, and keeps a damaged one from coming without a word
  clearDiagnostics();
  let pixmap: Pixmap | undefined;
  if (!complainsOf(() => (pixmap = attempt(decode)))) return pixmap;
  pixmap?.destroy();
  return undefined;
}

/** None for inks: they would print otherwise as red, green and blue. */
function targetPixmap(image: Image, { width, height }: PixelSize, grey: boolean): Pixmap | undefined {
  if (image.getNumberOfComponents() > 3) return undefined;
  return destroyAfter(image.toPixmap(), decoded => {
    if (decoded.getNumberOfComponents() > 3) return undefined; // JPEG 2000 tells only now
    const isGrey = grey || decoded.getNumberOfComponents() - decoded.getAlpha() === 1;
    const space = mupdf.ColorSpace[isGrey ? 'DeviceGray' : 'DeviceRGB'];
    return destroyOnFailure(new mupdf.Pixmap(space, [0, 0, width, height], false), target => {
      target.clear(255);
      destroyAfter(new mupdf.Image(decoded), whole =>
        runAndClose(new mupdf.DrawDevice(mupdf.Matrix.identity, target), device =>
          device.fillImage(whole, [width, 0, 0, height, 0, 0], 1),
        ),
      );
    });
  });
}
