// Where the glyphs of a page leave ink. Whatever asks which letters lie under a mark goes by this: the heights that fonts state
// about themselves may be those of a whole line, or of nothing at all.
import type { Font, Matrix, Page, StrokeState, Text } from 'mupdf';
import type { Point, Rect } from '../shared/pageSpaces';
import { destroyAfter } from './destroyAfter';
import { mupdf } from './library';
import { NO_STROKE, withListener } from './listen';

/** A glyph that the library draws, hidden by a clip or not. */
export interface DrawnGlyph {
  /** Invisible text; and letters that their font paints in its own colours, which the library doesn't tell from it. */
  isIgnored: boolean;
  origin: Point<'shown'>;
  /** What the library takes it for; signs over a letter may begin where it does. */
  codePoint: number;
  /** The corners around its ink, in their order; none where nobody asked for them. Missing for blanks. */
  ink?: Point<'shown'>[];
}

/** In units of the glyph's size. */
type GlyphBox = [x0: number, y0: number, x1: number, y1: number];

/** Large, since the library takes whole pixels, and one more on all sides. */
const TRIAL_SIZE = 1000;
/** Into so many pixels across and down a glyph is drawn to see what it leaves of its box. */
const SIDE = 32;
/** A glyph that fills less of its box is looked at again from closer by. */
const WELL_FILLED = 0.6;
const MOST_LOOKS = 4;
/** One for all: a page has thousands of glyphs. */
const ELSEWHERE: Point<'shown'>[] = [];

/** All glyphs of the page's content. Where their ink lies is told only if `isNear` says so of a box around it. */
export function drawnGlyphs(page: Page, isNear: (box: Rect<'shown'>) => boolean): DrawnGlyph[] {
  const found: DrawnGlyph[] = [];
  const ruler = new GlyphRuler();

  function note(text: Text, toPage: Matrix, { stroke, isIgnored = false }: { stroke?: StrokeState; isIgnored?: boolean } = {}) {
    // The line lies half on each side of the outline.
    const reach = stroke ? (stroke.getLineWidth() * expansion(toPage)) / 2 : 0;
    text.walk({
      showGlyph(font, matrix, glyph, codePoint) {
        // The further characters of a ligature come without a glyph.
        if (glyph < 0) return;
        const placed = mupdf.Matrix.concat(matrix, toPage);
        const stated = corners(ruler.statedBox(font, glyph), placed, reach);
        const ink = stated && (isNear(boundsOf(stated)) ? corners(ruler.inkedBox(font, glyph), placed, reach) : ELSEWHERE);
        found.push({ origin: [placed[4], placed[5]], codePoint, ink, isIgnored });
      },
    });
  }

  try {
    withListener(
      {
        fillText: (text, toPage) => note(text, toPage),
        clipText: (text, toPage) => note(text, toPage),
        strokeText: (text, stroke, toPage) => note(text, toPage, { stroke }),
        clipStrokeText: (text, stroke, toPage) => note(text, toPage, { stroke }),
        ignoreText: (text, toPage) => note(text, toPage, { isIgnored: true }),
      },
      device => page.runPageContents(device, mupdf.Matrix.identity),
    );
  } finally {
    ruler.destroy();
  }
  return found;
}

interface MeasuredFont {
  /** Holding it keeps its address from being given to another. */
  font: Font;
  stated: Map<number, GlyphBox | undefined>;
  inked: Map<number, GlyphBox | undefined>;
}

/** Measures each glyph of a font once. */
export class GlyphRuler {
  private readonly fonts = new Map<number, MeasuredFont>();

  /** What the library knows without drawing: for some fonts, one large box for all their glyphs. Missing for most blanks. */
  statedBox(font: Font, glyph: number): GlyphBox | undefined {
    const { stated } = this.measured(font);
    if (!stated.has(glyph)) stated.set(glyph, statedBox(font, glyph));
    return stated.get(glyph);
  }

  /** What the glyph's ink really takes of that. */
  inkedBox(font: Font, glyph: number): GlyphBox | undefined {
    const { inked } = this.measured(font);
    if (!inked.has(glyph)) inked.set(glyph, inkedBox(font, glyph, this.statedBox(font, glyph)));
    return inked.get(glyph);
  }

  destroy(): void {
    for (const { font } of this.fonts.values()) font.destroy();
  }

  private measured(font: Font): MeasuredFont {
    let measured = this.fonts.get(font.pointer);
    if (!measured) {
      measured = { font: new mupdf.Font(font.pointer), stated: new Map(), inked: new Map() };
      this.fonts.set(font.pointer, measured);
    }
    return measured;
  }
}

function statedBox(font: Font, glyph: number): GlyphBox | undefined {
  const [x0, y0, x1, y1] = destroyAfter(new mupdf.Text(), text => {
    text.showGlyph(font, mupdf.Matrix.scale(TRIAL_SIZE, TRIAL_SIZE), glyph, 0);
    return text.getBounds(NO_STROKE, mupdf.Matrix.identity);
  });
  const box: GlyphBox = [(x0 + 1) / TRIAL_SIZE, (y0 + 1) / TRIAL_SIZE, (x1 - 1) / TRIAL_SIZE, (y1 - 1) / TRIAL_SIZE];
  return box[2] > box[0] && box[3] > box[1] ? box : undefined;
}

function inkedBox(font: Font, glyph: number, stated: GlyphBox | undefined): GlyphBox | undefined {
  let box = stated;
  for (let look = 0; box && look < MOST_LOOKS; look++) {
    const closer = inkedPart(font, glyph, box);
    if (closer && areaOf(closer) >= WELL_FILLED * areaOf(box)) return closer;
    box = closer;
  }
  return box;
}

/** With a pixel to spare. */
function inkedPart(font: Font, glyph: number, box: GlyphBox): GlyphBox | undefined {
  const [unitX, unitY] = [(box[2] - box[0]) / SIDE, (box[3] - box[1]) / SIDE];
  const placed: Matrix = [1 / unitX, 0, 0, 1 / unitY, -box[0] / unitX, -box[1] / unitY];
  let [left, top, right, bottom] = [SIDE, SIDE, 0, 0];
  destroyAfter(new mupdf.Pixmap(mupdf.ColorSpace.DeviceGray, [0, 0, SIDE, SIDE], true), pixmap => {
    pixmap.clear();
    destroyAfter(new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap), device => {
      destroyAfter(new mupdf.Text(), text => {
        text.showGlyph(font, placed, glyph, 0);
        device.fillText(text, mupdf.Matrix.identity, mupdf.ColorSpace.DeviceGray, [0], 1);
      });
      device.close();
    });
    const [pixels, stride] = [pixmap.getPixels(), pixmap.getStride()];
    for (let y = 0; y < SIDE; y++) {
      for (let x = 0; x < SIDE; x++) {
        // By its opacity: a glyph that draws itself may be white.
        if (!pixels[y * stride + 2 * x + 1]) continue;
        [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x + 1), Math.max(bottom, y + 1)];
      }
    }
  });
  if (left >= right) return undefined;
  return [
    box[0] + Math.max(0, left - 1) * unitX,
    box[1] + Math.max(0, top - 1) * unitY,
    box[0] + Math.min(SIDE, right + 1) * unitX,
    box[1] + Math.min(SIDE, bottom + 1) * unitY,
  ];
}

const areaOf = ([x0, y0, x1, y1]: GlyphBox) => (x1 - x0) * (y1 - y0);
const expansion = ([a, b, c, d]: Matrix) => Math.sqrt(Math.abs(a * d - b * c));

/** With the `reach` of a line around the glyph, in points. */
function corners(box: GlyphBox | undefined, placed: Matrix, reach: number): Point<'shown'>[] | undefined {
  if (!box) return undefined;
  const [a, b, c, d, e, f] = placed;
  const across = reach && (reach / Math.hypot(a, b) || 0);
  const up = reach && (reach / Math.hypot(c, d) || 0);
  const [x0, y0, x1, y1] = [box[0] - across, box[1] - up, box[2] + across, box[3] + up];
  return [
    [a * x0 + c * y0 + e, b * x0 + d * y0 + f],
    [a * x1 + c * y0 + e, b * x1 + d * y0 + f],
    [a * x1 + c * y1 + e, b * x1 + d * y1 + f],
    [a * x0 + c * y1 + e, b * x0 + d * y1 + f],
  ];
}

/** Without lists of their own, since every glyph of a page comes through here. */
function boundsOf([a, b, c, d]: Point<'shown'>[]): Rect<'shown'> {
  return [
    Math.min(a![0], b![0], c![0], d![0]),
    Math.min(a![1], b![1], c![1], d![1]),
    Math.max(a![0], b![0], c![0], d![0]),
    Math.max(a![1], b![1], c![1], d![1]),
  ];
}
