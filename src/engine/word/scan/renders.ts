// Turns an area of the page into the bytes of a picture.
import type { ColorSpace, Device, DisplayList, Pixmap, Text } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { withListener } from '../../../mupdf/drawing/listen';
import type { Box, WordPicture } from '../../../shared/word/pageLayout';
import { height, width } from '../../base/boxes';
import { area, concat, intersect, transformRect, translate, type Matrix } from '../../base/geometry';
import { ink } from '../../drawn/devices';
import { LEVEL_SLOPE } from '../../paragraphs/layoutBasis';
import { isWatermark } from './watermarks';

export type Encoded = Pick<WordPicture, 'data' | 'format'>;

/** Pixels for each point: 200 to the inch. */
export const RENDER_SCALE = 200 / 72;
/** Beside real letters, coarser ones look blurred in print. */
export const FORMULA_SCALE = 400 / 72;
const MAX_SIDE = 6000;
const MAX_PIXELS = 16e6;
const PAGE_QUALITY = 85;
/** Of 255. */
const [FAINTEST, WHITEST] = [10, 245];

export interface Canvas {
  box: Box;
  /** Pixels for each point, as far as the limits allow. */
  scale: number;
  seeThrough: boolean;
}

/** `draw` gets the matrix from layout space to pixels. The pixmap lives until `read` returns. */
export function paint<Result>(
  { box, scale, seeThrough }: Canvas,
  draw: (device: Device, toPixels: Matrix) => void,
  read: (pixmap: Pixmap) => Result,
): Result {
  const [across, down] = [Math.max(width(box), 0.01), Math.max(height(box), 0.01)];
  const allowed = Math.min(scale, MAX_SIDE / across, MAX_SIDE / down, Math.sqrt(MAX_PIXELS / area(box)));
  const [columns, rows] = [Math.max(1, Math.round(across * allowed)), Math.max(1, Math.round(down * allowed))];
  const toPixels = concat(translate(-box[0], -box[1]), [columns / across, 0, 0, rows / down, 0, 0]);

  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, columns, rows], seeThrough), pixmap => {
    if (seeThrough) pixmap.clear();
    else pixmap.clear(255);
    destroyAfter(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => {
      draw(device, toPixels);
      device.close();
    });
    return read(pixmap);
  });
}

export const asPng = (pixmap: Pixmap): Encoded => ({ data: pixmap.asPNG().slice().buffer, format: 'png' });
export const asJpeg = (pixmap: Pixmap, quality: number): Encoded => ({
  data: pixmap.asJPEG(quality).slice().buffer,
  format: 'jpg',
});

/** For a pixmap with an alpha channel. */
export function hasHoles(pixmap: Pixmap): boolean {
  const pixels = pixmap.getPixels();
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha] !== 255) return true;
  return false;
}

/** Clear or white all over. */
export function isBlank({ data }: Encoded): boolean {
  return destroyAfter(new mupdf.Image(data), image =>
    destroyAfter(image.toPixmap(), pixmap => {
      const [pixels, depth, hasAlpha] = [pixmap.getPixels(), pixmap.getNumberOfComponents(), pixmap.getAlpha() > 0];
      for (let at = 0; at < pixels.length; at += depth) {
        const isClear = hasAlpha && pixels[at + depth - 1]! < FAINTEST;
        if (!isClear && pixels[at]! + pixels[at + 1]! + pixels[at + 2]! < 3 * WHITEST) return false;
      }
      return true;
    }),
  );
}

export function render(
  page: DisplayList,
  pageToLayout: Matrix,
  box: Box,
  format: Encoded['format'],
  leftOut: Box[] = [],
  scale = RENDER_SCALE,
): Encoded {
  return paint(
    { box, scale, seeThrough: format === 'png' },
    (device, toPixels) => page.run(device, concat(pageToLayout, toPixels)),
    pixmap => {
      for (const part of leftOut) clearPart(pixmap, box, part);
      return format === 'png' ? asPng(pixmap) : asJpeg(pixmap, PAGE_QUALITY);
    },
  );
}

/** The pixmap shows `whole`. */
function clearPart(pixmap: Pixmap, whole: Box, part: Box): void {
  const scale = pixmap.getWidth() / width(whole);
  const shared = transformRect(intersect(part, whole), concat(translate(-whole[0], -whole[1]), [scale, 0, 0, scale, 0, 0]));
  const [left, top, right, bottom] = shared.map(Math.round) as Box;
  const [pixels, stride, depth] = [pixmap.getPixels(), pixmap.getStride(), pixmap.getNumberOfComponents()];
  for (let row = top; row < bottom; row++) pixels.fill(0, row * stride + left * depth, row * stride + right * depth);
}

/** Only the text that does not read level, and watermarks, unclipped. */
export function renderTurned(page: DisplayList, pageToLayout: Matrix, box: Box): Encoded {
  const draw = (device: Device, toPixels: Matrix) =>
    withListener(
      {
        fillText(text, ctm, space, colour, alpha) {
          const draw = (drawn: Text) => device.fillText(drawn, concat(ctm, toPixels), ...ink(space, colour), alpha);
          if (isWatermark(text, ctm, alpha)) draw(text);
          else if (!readsLevel(text, ctm)) destroyAfter(turnedPart(text, ctm), draw);
        },
        strokeText(text, stroke, ctm, space, colour, alpha) {
          if (readsLevel(text, ctm)) return;
          destroyAfter(turnedPart(text, ctm), drawn =>
            device.strokeText(drawn, stroke, concat(ctm, toPixels), ...ink(space, colour), alpha),
          );
        },
        // Of a faint emblem, the words are faint, too.
        beginGroup: (area, space: ColorSpace, isolated, knockout, mode, alpha) =>
          device.beginGroup(transformRect(area, toPixels), space, isolated, knockout, mode, alpha),
        endGroup: () => device.endGroup(),
      },
      filter => page.run(filter, pageToLayout),
    );
  return paint({ box, scale: RENDER_SCALE, seeThrough: true }, draw, asPng);
}

/** The library hands over level and turned spans as one text, so one turned span is enough. */
function readsLevel(text: Text, ctm: Matrix): boolean {
  let isLevel = true;
  text.walk({
    beginSpan(_font, glyphMatrix, writingMode) {
      isLevel &&= isLevelSpan(concat(glyphMatrix, ctm), writingMode);
    },
  });
  return isLevel;
}

/** The rest stands in the page's text already. */
function turnedPart(text: Text, ctm: Matrix): Text {
  const turned = new mupdf.Text();
  text.walk({
    showGlyph(font, glyphMatrix, glyph, unicode, writingMode) {
      if (!isLevelSpan(concat(glyphMatrix, ctm), writingMode)) turned.showGlyph(font, glyphMatrix, glyph, unicode, writingMode);
    },
  });
  return turned;
}

const isLevelSpan = ([a, b]: Matrix, writingMode: number) => writingMode === 0 && a > 0 && Math.abs(b) <= LEVEL_SLOPE * a;
