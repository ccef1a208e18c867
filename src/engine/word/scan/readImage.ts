// Makes a picture of an image that the page draws: its own JPEG bytes where they look the same, else drawn anew.
import type { Device, Image, PDFDocument, Pixmap } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import type { Box, WordPicture } from '../../../shared/word/pageLayout';
import { height, width } from '../../base/boxes';
import { concat, intersect, transformRect, type Matrix } from '../../base/geometry';
import { isNear } from '../../base/numbers';
import type { ImageObject } from '../../content/model';
import { ink } from '../../drawn/devices';
import { UNIT_SQUARE, type DrawnImage } from '../../drawn/readDrawing';
import { withMask } from '../../drawn/withMask';
import { asJpeg, asPng, hasHoles, paint, RENDER_SCALE, type Encoded } from './renders';

/** An image of the page model, with its box in layout space. */
export interface PlacedImage {
  bbox: Box;
  object: ImageObject;
}

const PHOTO_QUALITY = 92;
const FAINT = 0.15;

export function readImage(
  pdf: PDFDocument,
  drawn: DrawnImage,
  clip: Box,
  images: PlacedImage[],
): Omit<WordPicture, 'type' | 'id'> | undefined {
  const whole = transformRect(UNIT_SQUARE, drawn.ctm);
  const bbox = intersect(whole, clip);
  if (drawn.alpha <= 0 || !(width(bbox) >= 1 && height(bbox) >= 1)) return undefined;

  const object = objectOf(drawn.image, whole, images);
  const isJpeg = object?.filter.join() === 'DCTDecode';
  return withMask(drawn.image, mask => {
    const isOpaque =
      !drawn.stencil && !mask && drawn.alpha >= 0.999 && isUpright(drawn.ctm) && !object?.hasSMask && !object?.isMask;
    const stored = isJpeg && isOpaque ? attempt(() => storedJpeg(pdf, drawn.image, object)) : undefined;
    if (stored) return { bbox, data: stored, format: 'jpg', ...cropOf(whole, bbox) };

    const canvas = { box: bbox, scale: ownScale(drawn, mask) };
    const draw = (device: Device, toPixels: Matrix) => drawImage(device, drawn, mask, concat(drawn.ctm, toPixels));
    const withHoles = (pixmap: Pixmap) =>
      hasHoles(pixmap) ? { ...asPng(pixmap), hasHoles: true, ...(coverOf(pixmap) < FAINT && { faint: true }) } : undefined;
    const opaque = (pixmap: Pixmap): Encoded => (isJpeg ? asJpeg(pixmap, PHOTO_QUALITY) : asPng(pixmap));
    const seeThrough = isOpaque ? undefined : paint({ ...canvas, seeThrough: true }, draw, withHoles);
    return { bbox, ...(seeThrough ?? paint({ ...canvas, seeThrough: false }, draw, opaque)) };
  });
}

/** Nothing when two images could be meant. */
function objectOf(image: Image, box: Box, images: PlacedImage[]): ImageObject | undefined {
  const [columns, rows] = [image.getWidth(), image.getHeight()];
  const [first, ...others] = images
    .filter(({ object }) => object.width === columns && object.height === rows)
    .filter(({ bbox }) => bbox.every((edge, side) => isNear(edge, box[side]!, 0.6)));
  return others.every(({ object }) => object.objNum === first!.object.objNum) ? first?.object : undefined;
}

function isUpright([a, b, c, d]: Matrix): boolean {
  return a > 0 && d > 0 && Math.abs(b) < 0.001 * a && Math.abs(c) < 0.001 * d;
}

/** Only plain grey or RGB reads the same outside the PDF file. */
function storedJpeg(pdf: PDFDocument, image: Image, { objNum, bpc }: ImageObject): ArrayBuffer | undefined {
  const stream = pdf.newIndirect(objNum);
  const space = image.getColorSpace();
  const decode = stream.get('Decode');
  const isDecodedPlainly =
    !decode.isArray() || (decode.resolve().asJS() as unknown[]).every((value, index) => value === index % 2);
  const isPlain = bpc === 8 && isDecodedPlainly && stream.get('DecodeParms', 'ColorTransform').isNull();
  if (!isPlain || !(space?.isGray() || space?.isRGB())) return undefined;
  const bytes = destroyAfter(stream.readRawStream(), buffer => buffer.asUint8Array().slice());
  return bytes[0] === 0xff && bytes[1] === 0xd8 ? bytes.buffer : undefined;
}

function cropOf(whole: Box, shown: Box): Pick<WordPicture, 'crop'> {
  const crop = {
    left: (shown[0] - whole[0]) / width(whole),
    top: (shown[1] - whole[1]) / height(whole),
    right: (whole[2] - shown[2]) / width(whole),
    bottom: (whole[3] - shown[3]) / height(whole),
  };
  return Object.values(crop).some(share => share > 0.002) ? { crop } : {};
}

/** The scale at which the image keeps its resolution, and that of its mask: letters may be one colour seen through theirs. */
function ownScale({ image, ctm: [a, b, c, d], stencil }: DrawnImage, mask: Image | undefined): number {
  const along = Math.max(image.getWidth(), mask?.getWidth() ?? 0) / Math.max(Math.hypot(a, b), 0.01);
  const across = Math.max(image.getHeight(), mask?.getHeight() ?? 0) / Math.max(Math.hypot(c, d), 0.01);
  return Math.max(along, across, stencil ? RENDER_SCALE : 0);
}

function drawImage(device: Device, { image, alpha, stencil }: DrawnImage, mask: Image | undefined, matrix: Matrix): void {
  if (stencil) return device.fillImageMask(image, matrix, ...ink(stencil.space, stencil.colour), alpha);
  if (mask) device.clipImageMask(mask, matrix);
  device.fillImage(image, matrix, alpha);
  if (mask) device.popClip();
}

/** The share of a picture's paint. */
function coverOf(pixmap: Pixmap): number {
  const pixels = pixmap.getPixels();
  let cover = 0;
  for (let alpha = 3; alpha < pixels.length; alpha += 4) cover += pixels[alpha]!;
  return (4 * cover) / (255 * pixels.length);
}
