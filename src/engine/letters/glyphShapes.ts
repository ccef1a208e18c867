// Measures what a glyph looks like, so that glyphs of different fonts can be compared.
import type { Font } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import type { Span } from '../../shared/word/pageLayout';
import { largest } from '../base/numbers';
import { concat, translate, type Matrix } from '../base/geometry';

/** Pixels for a text size, and how many text sizes are looked at around a glyph's origin. */
const SCALE = 40;
const REACH = 2;
/** In each direction. */
export const CELLS = 12;
/** Of 255 levels: less is the edge of a stroke. */
const FAINTEST = 76;

/** Lengths are text sizes; each cell tells how much of it is inked. */
export interface Shape {
  width: number;
  height: number;
  /** Above the baseline. */
  bottom: number;
  cells: number[];
}

export interface KnownShape {
  sign: string;
  shape: Shape;
}

/** For each built-in font, those signs that somebody has asked for. */
const drawnSigns = new Map<string, Map<string, Shape | undefined>>();

/** Of those signs that the built-in font has. */
export function shapesIn(family: string, signs: string): KnownShape[] {
  const shapes = drawnSigns.get(family) ?? new Map<string, Shape | undefined>();
  drawnSigns.set(family, shapes);
  const lacking = [...new Set(signs)].filter(sign => !shapes.has(sign));
  if (lacking.length)
    destroyAfter(new mupdf.Font(family), font => {
      for (const sign of lacking) {
        const gid = font.encodeCharacter(sign.codePointAt(0)!);
        shapes.set(sign, gid > 0 ? shapeOf(font, gid) : undefined);
      }
    });
  return [...signs].flatMap(sign => {
    const shape = shapes.get(sign);
    return shape ? { sign, shape } : [];
  });
}

export function difference(a: Shape, b: Shape): number {
  let ofCells = 0;
  for (let cell = 0; cell < a.cells.length; cell++) ofCells += Math.abs(a.cells[cell]! - b.cells[cell]!);
  // A minus is now half as wide as the text is high, now as wide.
  return (
    ofCells / a.cells.length + Math.abs(a.width - b.width) / 2 + Math.abs(a.height - b.height) + Math.abs(a.bottom - b.bottom)
  );
}

/** Of a glyph, or of several side by side. Nothing for what leaves no ink. */
export function shapeOf(
  font: Font | readonly Font[],
  gids: number | readonly number[],
  [across, up] = [1, 1],
): Shape | undefined {
  const side = 2 * REACH * SCALE;
  const ink = inkOf(font, gids, [SCALE * across, 0, 0, -SCALE * up, side / 2, side / 2], side);
  let [left, top, right, foot] = [side, side, 0, 0];
  for (let pixel = 0; pixel < ink.length; pixel++) {
    if (ink[pixel]! <= FAINTEST) continue;
    const [x, y] = [pixel % side, Math.floor(pixel / side)];
    if (x < left) left = x;
    if (x >= right) right = x + 1;
    if (y < top) top = y;
    foot = y + 1;
  }
  if (!foot) return undefined;

  const between = (from: number, to: number, cell: number): Span => {
    const start = Math.floor(from + ((to - from) * cell) / CELLS);
    return [start, Math.max(start + 1, Math.floor(from + ((to - from) * (cell + 1)) / CELLS))];
  };
  const cells: number[] = [];
  for (let cell = 0; cell < CELLS * CELLS; cell++) {
    const [x0, x1] = between(left, right, cell % CELLS);
    const [y0, y1] = between(top, foot, Math.floor(cell / CELLS));
    let held = 0;
    for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) held += ink[y * side + x]!;
    cells.push(held / ((x1 - x0) * (y1 - y0)));
  }
  // A thin bar may fill no row of pixels.
  const fullest = largest(cells);
  return {
    width: (right - left) / SCALE,
    height: (foot - top) / SCALE,
    bottom: (side / 2 - foot) / SCALE,
    cells: cells.map(cell => cell / fullest),
  };
}

/**
 * How much of each pixel a glyph covers, or several side by side, to 255, in a square that begins at the origin; row by row.
 * Each may have a font of its own.
 */
export function inkOf(
  font: Font | readonly Font[],
  gids: number | readonly number[],
  placed: Matrix,
  side: number,
): Uint8ClampedArray {
  return destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, side, side], false), pixmap => {
    pixmap.clear(255);
    destroyAfter(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => {
      destroyAfter(new mupdf.Text(), text => {
        let x = 0;
        for (const [at, gid] of [gids].flat().entries()) {
          const own = 'length' in font ? font[at]! : font;
          text.showGlyph(own, concat(translate(x, 0), placed), gid, 0);
          x += own.advanceGlyph(gid);
        }
        device.fillText(text, mupdf.Matrix.identity, mupdf.ColorSpace.DeviceGray, [0], 1);
      });
      device.close();
    });
    const ink = pixmap.getPixels().slice();
    // A call for each pixel would take longer than drawing them.
    for (let pixel = 0; pixel < ink.length; pixel++) ink[pixel] = 255 - ink[pixel]!;
    return ink;
  });
}
