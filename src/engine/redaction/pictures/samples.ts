// A picture's samples as its stream has them, so that its colour space, its depth and all other pixels can stay as they are.
import type { Image, PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { clamp } from '../../../shared/clamp';
import { elements, get, nameOf, streamBytes } from '../../base/pdfObjects';
import { deflated, packedBitmap, streamLike, type StoredData } from '../streams';

export interface Samples {
  width: number;
  height: number;
  components: number;
  bits: number;
  /** Each row begins with a byte. A broken picture has too few, and stays so: each reader shows the rest its own way. */
  data: Uint8Array;
  /** Set when the stream's own samples can't be had, and these are the picture as the library shows it. */
  shownIn?: 'DeviceGray' | 'DeviceRGB';
}

const JPEG_QUALITY = 85;
/** In pixels. A JPEG 2000 picture of no more is packed without a loss: it may be enlarged, and a JPEG's faults with it. */
const SMALL_PICTURE = 200 * 200;
/** The sum of the luminance table that stands for quality 50. */
const STANDARD_TABLE_SUM = 3688;

export const rowLength = ({ width, components, bits }: Samples) => Math.ceil((width * components * bits) / 8);

export const isWhole = (samples: Samples) => samples.data.length === rowLength(samples) * samples.height;

function lastFilter(picture: PDFObject): string {
  const filter = get(picture, 'Filter');
  return nameOf(elements(filter).at(-1) ?? filter);
}

export function readSamples(pdf: PDFDocument, picture: PDFObject): Samples {
  return destroyAfter(pdf.loadImage(picture), image => {
    const filter = lastFilter(picture);
    if (filter === 'JPXDecode') return shownSamples(image);
    const samples = {
      width: image.getWidth(),
      height: image.getHeight(),
      components: image.getNumberOfComponents(),
      bits: image.getBitsPerComponent(),
      data: streamBytes(picture),
    };
    const length = rowLength(samples) * samples.height;
    // What lies behind the last row could be anything, and is left behind.
    if (samples.data.length > length && filter !== 'DCTDecode') return { ...samples, data: samples.data.subarray(0, length) };
    return samples.data.length === length || filter !== 'DCTDecode' ? samples : shownSamples(image);
  });
}

/** In grey or RGB, on white where the picture itself is transparent. */
export function shownSamples(
  image: Image,
  isGrey = image.getNumberOfComponents() === 1 && !image.getColorSpace()?.isIndexed(),
): Samples {
  const shownIn = isGrey ? 'DeviceGray' : 'DeviceRGB';
  const components = isGrey ? 1 : 3;
  return destroyAfter(image.toPixmap(), decoded =>
    destroyAfter(decoded.convertToColorSpace(mupdf.ColorSpace[shownIn], true), pixmap => {
      const [width, height, pixels] = [pixmap.getWidth(), pixmap.getHeight(), pixmap.getPixels()];
      const data = pixmap.getAlpha() ? onWhite(pixels, components) : new Uint8Array(pixels);
      return { width, height, components, bits: 8, data, shownIn };
    }),
  );
}

/** The colours come multiplied by their alpha. */
function onWhite(pixels: Uint8ClampedArray, components: number): Uint8Array {
  const data = new Uint8Array((pixels.length / (components + 1)) * components);
  for (let from = 0, to = 0; to < data.length; from++) {
    const white = 255 - pixels[from + components]!;
    for (let component = 0; component < components; component++) data[to++] = pixels[from++]! + white;
  }
  return data;
}

/**
 * A picture like `old` with these samples, packed at once. One that was packed with a loss becomes a JPEG: with `keepsQuality`
 * as fine as it was, at which it changes least in look and in size.
 */
export function writeSamples(pdf: PDFDocument, old: PDFObject, samples: Samples, keepsQuality: boolean): PDFObject {
  const { width, height, components, bits, shownIn } = samples;
  const filter = lastFilter(old);
  const wasLossy = filter === 'DCTDecode' || (filter === 'JPXDecode' && width * height > SMALL_PICTURE);
  const isLossy = wasLossy && bits === 8 && [1, 3, 4].includes(components);
  const stored = isLossy ? asJpeg(samples, (keepsQuality && qualityOf(old)) || JPEG_QUALITY) : withoutLoss(samples);
  const picture = streamLike(pdf, old, stored);
  if (!shownIn) return picture;
  for (const key of ['Decode', 'SMaskInData']) picture.delete(key);
  if (get(picture, 'Mask').isArray()) picture.delete('Mask');
  const entries = { Width: width, Height: height, BitsPerComponent: bits, ColorSpace: shownIn };
  for (const [key, value] of Object.entries(entries)) picture.put(key, value);
  return picture;
}

function withoutLoss(samples: Samples): StoredData {
  const { width, height, components, bits, data } = samples;
  return components * bits === 1 && isWhole(samples) ? packedBitmap(data, width, height) : deflated(data);
}

function asJpeg({ width, height, components, data }: Samples, quality: number): StoredData {
  const { DeviceGray, DeviceRGB, DeviceCMYK } = mupdf.ColorSpace;
  const space = components === 1 ? DeviceGray : components === 3 ? DeviceRGB : DeviceCMYK;
  return destroyAfter(new mupdf.Pixmap(space, [0, 0, width, height], false), pixmap => {
    pixmap.getPixels().set(data);
    return { bytes: pixmap.asJPEG(quality, false), filter: 'DCTDecode' };
  });
}

/** The quality that gives a first quantisation table about as coarse as the JPEG's own. */
function qualityOf(picture: PDFObject): number | undefined {
  return destroyAfter(picture.readRawStream(), buffer => {
    const bytes = buffer.asUint8Array();
    let at = 2;
    while (bytes[at] === 0xff && bytes[at + 1] !== 0xdb) at += 2 + bytes[at + 2]! * 256 + bytes[at + 3]!;
    const hasPlainTable = bytes[0] === 0xff && bytes[at] === 0xff && bytes[at + 4] === 0;
    if (!hasPlainTable) return undefined;
    const percent = (100 * bytes.subarray(at + 5, at + 69).reduce((sum, step) => sum + step, 0)) / STANDARD_TABLE_SUM;
    return clamp(Math.round(percent <= 100 ? 100 - percent / 2 : 5000 / percent), 40, 95);
  });
}
