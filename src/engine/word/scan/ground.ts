// Paints what lies behind a page's text: without the text, and without what is written as pictures or tables.
import type { ColorSpace, Device, DisplayList, Path, Pixmap, StrokeState } from 'mupdf';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { lib, mupdf } from '../../../mupdf/library';
import type { DeviceCallbacks } from '../../../mupdf/drawing/listen';
import { NO_STROKE, withListener } from '../../../mupdf/drawing/listen';
import { clamp } from '../../../shared/clamp';
import type { Box, Colour } from '../../../shared/word/pageLayout';
import { expansion, holds, width } from '../../base/boxes';
import { BLACK, isWhite } from '../../base/colours';
import { area, concat, intersect, transformRect, type Matrix } from '../../base/geometry';
import { best } from '../../base/numbers';
import { Clips } from '../../drawn/Clips';
import { ink, toRGB } from '../../drawn/devices';
import { UNIT_SQUARE } from '../../drawn/readDrawing';
import { emptyDrawing, ruleBox, sortPath, walkPath, type Paint } from '../../drawn/sortPath';
import { isSideLine, isStroke } from '../layout/ground';
import { asJpeg, asPng, hasHoles, paint, RENDER_SCALE, type Encoded } from './renders';

type BoxTest = (box: Box) => boolean;

const NOWHERE: Box = [0, 0, 0, 0];
const QUALITY = 85;
/** Pixels for each point, and for a whole page: enough to tell a colour. */
const COARSE = 1;
const MOST_COARSE_PIXELS = 2e6;

/** `written` tells what signs in the text stand for: nothing of it is painted, white ground included. */
export function renderGround(page: DisplayList, pageToLayout: Matrix, box: Box, isGround: BoxTest, written: Box[] = []): Encoded {
  const canvas = { box, scale: RENDER_SCALE };
  const draw = (device: Device, toPixels: Matrix) =>
    runWithoutText(page, device, pageToLayout, toPixels, box, isGround, { written });
  const withHoles = (pixmap: Pixmap) => (hasHoles(pixmap) ? asPng(pixmap) : undefined);
  return (
    paint({ ...canvas, seeThrough: true }, draw, withHoles) ??
    paint({ ...canvas, seeThrough: false }, draw, pixmap => asJpeg(pixmap, QUALITY))
  );
}

/** All that is drawn on the page, with its lines, on white. */
export function renderForm(page: DisplayList, pageToLayout: Matrix, box: Box, isDrawn: BoxTest): Encoded {
  return paint(
    { box, scale: RENDER_SCALE, seeThrough: false },
    (device, toPixels) => runWithoutText(page, device, pageToLayout, toPixels, box, isDrawn, { withRules: true }),
    pixmap => {
      const [sharp, small] = [asPng(pixmap), asJpeg(pixmap, QUALITY)];
      return sharp.data.byteLength < small.data.byteLength ? sharp : small;
    },
  );
}

/** Tells of a place its commonest colour, apart from the text. The page is painted once, since a map takes a second. */
export function coloursBehind(page: DisplayList, pageToLayout: Matrix, visible: Box): (box: Box) => Colour {
  const { pixels, columns, rows, scale } = paint(
    { box: visible, scale: Math.min(COARSE, Math.sqrt(MOST_COARSE_PIXELS / area(visible))), seeThrough: false },
    (device, toPixels) => runWithoutText(page, device, pageToLayout, toPixels, visible, () => true),
    pixmap => {
      const [columns, rows] = [pixmap.getWidth(), pixmap.getHeight()];
      return { pixels: pixmap.getPixels().slice(), columns, rows, scale: columns / width(visible) };
    },
  );
  return box => {
    const [left, top, right, bottom] = box.map(edge => edge * scale) as Box;
    const counts = new Map<number, number>();
    /** The pixels between two edges; at least the one that holds the middle. */
    const between = (from: number, to: number, count: number) => {
      const first = clamp(Math.round(from), 0, count - 1);
      const last = clamp(Math.round(to), 0, count);
      return last > first ? [first, last] : [clamp(Math.floor((from + to) / 2), 0, count - 1)].flatMap(at => [at, at + 1]);
    };
    const [x0, x1] = between(left, right, columns);
    const [y0, y1] = between(top, bottom, rows);
    for (let y = y0!; y < y1!; y++) {
      for (let at = 3 * (y * columns + x0!); at < 3 * (y * columns + x1!); at += 3) {
        const key = (pixels[at]! << 16) | (pixels[at + 1]! << 8) | pixels[at + 2]!;
        counts.set(key, (counts.get(key) ?? 0) + 1);
      }
    }
    const [key = 0] = best(counts, ([, count]) => count) ?? [];
    return [key >> 16, (key >> 8) & 255, key & 255].map(channel => channel / 255) as Colour;
  };
}

/**
 * The library would make a thin line pale, where readers show it as wide as a pixel. A copy of the stroke would lose its dashes.
 * `scale` leads to pixels.
 */
function atLeastPixel(stroke: StrokeState, scale: number, draw: () => void): void {
  const own = stroke.getLineWidth();
  const setWidth = (width: number) => lib._wasm_stroke_state_set_linewidth(stroke.pointer, width);
  setWidth(Math.max(own, 1 / scale));
  try {
    draw();
  } finally {
    setWidth(own);
  }
}

function runWithoutText(
  page: DisplayList,
  device: Device,
  pageToLayout: Matrix,
  toPixels: Matrix,
  visible: Box,
  isGround: BoxTest,
  { withRules = false, written = [] }: { withRules?: boolean; written?: Box[] } = {},
): void {
  const clips = new Clips(visible);
  const onDevice = (matrix: Matrix) => concat(matrix, toPixels);
  /** Of the tiles and masks that are being drawn. They are painted whole, or not at all. */
  const open: boolean[] = [];
  const isPainted = (box: () => Box) => (open.length ? open.at(-1)! : isGround(intersect(box(), clips.box)));

  function paintsGround(path: Path, ctm: Matrix, look: Paint): boolean {
    if (open.length) return open.at(-1)!;
    const isWhiteFill = look.stroke === undefined && isWhite(look.color);
    const shown = () => intersect(path.getBounds(NO_STROKE, ctm), clips.box);
    if (isWhiteFill && withRules) return isGround(shown());
    if (written.length && written.some(sign => holds(sign, shown(), 1))) return false;
    const drawing = emptyDrawing();
    sortPath(clips.seenOf(walkPath(path, ctm), look), look, clips.box, drawing);
    // A white panel makes the text on it readable. A white line may be an underline.
    if (isWhiteFill && (drawing.panels.length || !drawing.rules.length)) return true;
    const lines = drawing.rules.filter(rule => withRules || isSideLine(rule, visible) || isStroke(rule)).map(ruleBox);
    return [...drawing.fills.map(({ rect }) => rect), ...drawing.shapes.map(({ bbox }) => bbox), ...lines].some(isGround);
  }
  /** What shows through letters is text, too. */
  function clipAllAway(): void {
    clips.push(NOWHERE);
    destroyAfter(new mupdf.Path(), nothing => device.clipPath(nothing, false, mupdf.Matrix.identity));
  }
  const callbacks: DeviceCallbacks = {
    fillPath(path, evenOdd, ctm, space, colour, alpha) {
      if (!paintsGround(path, ctm, { color: toRGB(space, colour) })) return;
      const [left, top, right, bottom] = path.getBounds(NO_STROKE, onDevice(ctm));
      if (Math.min(right - left, bottom - top) >= 1) {
        device.fillPath(path, evenOdd, onDevice(ctm), ...ink(space, colour), alpha);
        return;
      }
      destroyAfter(new mupdf.Path(), line => {
        line.rect(left, top, Math.max(right, left + 1), Math.max(bottom, top + 1));
        device.fillPath(line, evenOdd, mupdf.Matrix.identity, ...ink(space, colour), alpha);
      });
    },
    strokePath(path, stroke, ctm, space, colour, alpha) {
      if (!paintsGround(path, ctm, { color: BLACK, stroke: stroke.getLineWidth() * expansion(ctm) })) return;
      const toDevice = onDevice(ctm);
      atLeastPixel(stroke, expansion(toDevice), () => device.strokePath(path, stroke, toDevice, ...ink(space, colour), alpha));
    },
    fillShade: (shade, ctm, alpha) => isPainted(() => clips.box) && device.fillShade(shade, onDevice(ctm), alpha),
    fillImage(image, ctm, alpha) {
      if (isPainted(() => transformRect(UNIT_SQUARE, ctm))) device.fillImage(image, onDevice(ctm), alpha);
    },
    fillImageMask(image, ctm, space, colour, alpha) {
      if (isPainted(() => transformRect(UNIT_SQUARE, ctm)))
        device.fillImageMask(image, onDevice(ctm), ...ink(space, colour), alpha);
    },
    clipPath(path, evenOdd, ctm) {
      clips.pushPath(path, ctm);
      device.clipPath(path, evenOdd, onDevice(ctm));
    },
    clipStrokePath(path, stroke, ctm) {
      clips.push(path.getBounds(stroke, ctm));
      device.clipStrokePath(path, stroke, onDevice(ctm));
    },
    clipText: clipAllAway,
    clipStrokeText: clipAllAway,
    clipImageMask(image, ctm) {
      clips.push(transformRect(UNIT_SQUARE, ctm));
      device.clipImageMask(image, onDevice(ctm));
    },
    popClip() {
      clips.pop();
      device.popClip();
    },
    beginMask(area, luminosity, space, colour) {
      open.push(true);
      device.beginMask(transformRect(area, toPixels), luminosity, ...ink(space, colour));
    },
    endMask() {
      open.pop();
      clips.push(clips.box); // a mask ends with a `popClip` of its own
      device.endMask();
    },
    beginGroup: (area, space: ColorSpace, isolated, knockout, mode, alpha) =>
      device.beginGroup(transformRect(area, toPixels), space, isolated, knockout, mode, alpha),
    endGroup: () => device.endGroup(),
    beginTile(area, view, xStep, yStep, ctm) {
      open.push(isPainted(() => transformRect(area, ctm)));
      // Without an id, no tile is kept: another run may need all of it.
      return device.beginTile(area, view, xStep, yStep, onDevice(ctm), 0, 0);
    },
    endTile() {
      open.pop();
      device.endTile();
    },
  };
  withListener(callbacks, filter => page.run(filter, pageToLayout));
}
