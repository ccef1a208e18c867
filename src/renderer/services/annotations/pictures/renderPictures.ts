// Makes PNG pictures of drawn strokes, of a typed name, of an imported picture and of text.
import type { RGB } from '../../../../shared/operations/annots';
import { rgbToHex } from '../../../kit/colors';
import { contextOf, trimToPng, whiteToTransparent, type RasterFactory, type RasterImage } from './raster';
import { strokeWidths, type Stroke, type StrokePoint } from './strokes';

const MAX_SIDE = 2400;
export const ARABIC = /[\u0600-\u06ff\u0750-\u077f\u08a0-\u08ff\ufb50-\ufdff\ufe70-\ufeff]/;
const HEBREW = /[\u0590-\u05ff\ufb1d-\ufb4f]/;

const directionOf = (text: string) => (ARABIC.test(text) || HEBREW.test(text) ? 'rtl' : 'ltr');

export async function renderStrokes(
  factory: RasterFactory,
  strokes: Stroke[],
  { width, height, color, penWidth, scale }: { width: number; height: number; color: RGB; penWidth: number; scale: number },
): Promise<RasterImage> {
  const drawn = strokes.filter(stroke => stroke.points.length > 0);
  if (drawn.length === 0) throw new Error('Draw your signature first.');
  const factor = Math.min(scale, MAX_SIDE / Math.max(width, height));
  const surface = factory.create(Math.ceil(width * factor), Math.ceil(height * factor));
  const context = contextOf(surface);
  context.scale(factor, factor);
  context.strokeStyle = context.fillStyle = rgbToHex(color);
  context.lineCap = context.lineJoin = 'round';
  for (const { points } of drawn) drawStroke(context, points, strokeWidths(points, penWidth));
  return trimToPng(factory, surface, Math.ceil(penWidth * factor));
}

function drawStroke(context: OffscreenCanvasRenderingContext2D, points: StrokePoint[], widths: number[]): void {
  let from: { x: number; y: number } = points[0]!;
  if (points.length === 1) {
    context.beginPath();
    context.arc(from.x, from.y, widths[0]! / 2, 0, 2 * Math.PI);
    context.fill();
  }
  for (let index = 1; index < points.length; index++) {
    const [before, point] = [points[index - 1]!, points[index]!];
    const to = index === points.length - 1 ? point : { x: (before.x + point.x) / 2, y: (before.y + point.y) / 2 };
    context.beginPath();
    context.moveTo(from.x, from.y);
    if (index === 1) context.lineTo(to.x, to.y);
    else context.quadraticCurveTo(before.x, before.y, to.x, to.y);
    context.lineWidth = (widths[index - 1]! + widths[index]!) / 2;
    context.stroke();
    from = to;
  }
}

export async function renderTyped(
  factory: RasterFactory,
  typed: string,
  { family, weight = 400, size = 96, color }: { family: string; weight?: number; size?: number; color: RGB },
): Promise<RasterImage> {
  const text = typed.trim();
  if (!text) throw new Error('Type your name first.');
  const penOn = (surface: OffscreenCanvas, pixels: number) =>
    Object.assign(contextOf(surface), {
      font: `${weight} ${pixels}px "${family}"`,
      direction: directionOf(text),
      textAlign: 'left',
      fillStyle: rgbToHex(color),
    });
  const extent = penOn(factory.create(8, 8), size).measureText(text);
  const pad = Math.ceil(0.25 * size);
  const left = pad + Math.ceil(Math.max(0, extent.actualBoundingBoxLeft));
  const ascent = pad + Math.ceil(extent.actualBoundingBoxAscent || size);
  const width = left + Math.ceil(extent.actualBoundingBoxRight || extent.width) + pad;
  const height = ascent + Math.ceil(extent.actualBoundingBoxDescent || 0.3 * size) + pad;
  // A long name is drawn smaller, and not cut off.
  const factor = Math.min(1, MAX_SIDE / Math.max(width, height));
  const surface = factory.create(width * factor, height * factor);
  penOn(surface, size * factor).fillText(text, left * factor, ascent * factor);
  return trimToPng(factory, surface);
}

/** Pictures are only ever made smaller. */
export async function prepareImage(
  factory: RasterFactory,
  bytes: Uint8Array,
  { removeWhite, maxSide = 1600 }: { removeWhite: boolean; maxSide?: number },
): Promise<RasterImage> {
  const { width, height, source } = await factory.decode(bytes).catch(cause => {
    throw new Error('This picture could not be read. Use a PNG or JPEG file.', { cause });
  });
  if (!width || !height) throw new Error('This picture is empty.');
  const ratio = Math.min(1, Math.min(maxSide, MAX_SIDE) / Math.max(width, height));
  const surface = factory.create(width * ratio, height * ratio);
  const context = contextOf(surface);
  context.imageSmoothingQuality = 'high';
  context.drawImage(source, 0, 0, surface.width, surface.height);
  if (removeWhite) {
    const image = context.getImageData(0, 0, surface.width, surface.height);
    whiteToTransparent(image);
    context.putImageData(image, 0, 0);
  }
  return trimToPng(factory, surface, 2);
}

/** What every font lacks, and so is drawn as any letter that none has. */
const NO_CHARACTER = '\u{10ffff}';
const UNSEEN = /[\p{M}\p{Cc}\p{Cf}\p{Z}]/u;

/** The first letter that would be an empty box. */
export function firstUndrawable(factory: RasterFactory, text: string, family: string): string | undefined {
  const context = Object.assign(contextOf(factory.create(32, 32)), { font: `20px ${family}`, textBaseline: 'middle' as const });
  function look(letter: string): string {
    context.clearRect(0, 0, 32, 32);
    context.fillText(letter, 2, 16);
    return context.getImageData(0, 0, 32, 32).data.join();
  }
  const emptyBox = look(NO_CHARACTER);
  return [...new Set(text)].find(letter => !UNSEEN.test(letter) && look(letter) === emptyBox);
}

/** In font sizes. */
export const PICTURE_LINE_HEIGHT = 1.3;
export const PICTURE_PADDING = 0.25;

/** `scale` is pixels a point. */
export async function renderTextBlock(
  factory: RasterFactory,
  text: string,
  { fontSize, color, family, scale }: { fontSize: number; color: RGB; family: string; scale: number },
): Promise<RasterImage & { pointWidth: number; pointHeight: number }> {
  const size = fontSize * scale;
  const [lineHeight, pad] = [Math.ceil(PICTURE_LINE_HEIGHT * size), Math.ceil(PICTURE_PADDING * size)];
  const pen = { font: `${size}px ${family}`, fillStyle: rgbToHex(color), textBaseline: 'middle', textAlign: 'start' };
  const lines = text.split('\n');
  const ruler = Object.assign(contextOf(factory.create(8, 8)), pen);
  const width = Math.max(...lines.map(line => Math.ceil(ruler.measureText(line || ' ').width))) + 2 * pad;
  const height = lines.length * lineHeight + 2 * pad;
  // Much text is drawn with fewer pixels, and not cut off.
  const factor = Math.min(1, (2 * MAX_SIDE) / Math.max(width, height));
  const surface = factory.create(width * factor, height * factor);
  const context = Object.assign(contextOf(surface), pen);
  context.scale(factor, factor);
  for (const [index, line] of lines.entries()) {
    context.direction = directionOf(line);
    context.fillText(line, context.direction === 'rtl' ? width - pad : pad, pad + (index + 0.5) * lineHeight);
  }
  const png = await factory.encodePng(surface);
  return { png, width: surface.width, height: surface.height, pointWidth: width / scale, pointHeight: height / scale };
}
