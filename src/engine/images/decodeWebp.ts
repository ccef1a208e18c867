// Decodes WebP, which MuPDF cannot read, with the browser's own decoder.
import type { ColorSpace, Image, Pixmap } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { UNSUPPORTED_FILE } from '../../shared/errorCodes';

/**
 * Place of the alpha byte among the four of a pixel: red, green, blue, alpha.
 */
const ALPHA = 3;

/** The caller destroys the image. */
export async function decodeWebp(bytes: Uint8Array<ArrayBuffer>): Promise<Image> {
  const rgba = await decodeInBrowser(bytes);
  return destroyAfter(channelsOf(rgba, mupdf.ColorSpace.DeviceRGB, 0), colours => {
    // Without transparency the colours are enough, and no mask is built.
    if (isOpaque(rgba)) return new mupdf.Image(colours);
    // The mask is an image of its own, with the alpha values as its single grey channel: 0 hides a
    // pixel, 255 shows it in full.
    const mask = destroyAfter(channelsOf(rgba, mupdf.ColorSpace.DeviceGray, ALPHA), alpha => new mupdf.Image(alpha));
    return destroyAfter(mask, () => new mupdf.Image(colours, mask));
  });
}

async function decodeInBrowser(bytes: Uint8Array<ArrayBuffer>): Promise<ImageData> {
  if (typeof createImageBitmap !== 'function') throw new Error(`${UNSUPPORTED_FILE}: there is no decoder for WebP here`);
  const bitmap = await createImageBitmap(new Blob([bytes], { type: 'image/webp' }));
  try {
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d', { willReadFrequently: true })!;
    canvas.drawImage(bitmap, 0, 0);
    // The canvas hands back four bytes a pixel, row by row, with colours not multiplied by alpha.
    return canvas.getImageData(0, 0, bitmap.width, bitmap.height);
  } finally {
    // Frees the decoded picture even when drawing or reading fails.
    bitmap.close();
  }
}

/** A pixmap of as many channels as the colour space has, beginning with `firstChannel`. */
function channelsOf({ data, width, height }: ImageData, space: ColorSpace, firstChannel: number): Pixmap {
  const channels = space.getNumberOfComponents();
  const pixmap = new mupdf.Pixmap(space, [0, 0, width, height], false);
  const samples = pixmap.getPixels();
  // `from` moves by whole pixels while `to` fills the samples without gaps. For RGB, bytes 0, 1, 2
  // and then 4, 5, 6 are copied; for alpha, which starts at 3, it is bytes 3, 7, 11.
  for (let from = firstChannel, to = 0; from < data.length; from += 4) {
    for (let channel = 0; channel < channels; channel++) samples[to++] = data[from + channel]!;
  }
  return pixmap;
}

function isOpaque({ data }: ImageData): boolean {
  // Ends at the first pixel that is not fully opaque, so only opaque pictures are read to the end.
  for (let at = ALPHA; at < data.length; at += 4) if (data[at] !== 255) return false;
  return true;
}
