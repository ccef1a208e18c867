// Where the glyphs of a page leave ink. Whatever asks which letters lie under a mark goes by this: the heights that fonts state
// about themselves may be those of a whole line, or of nothing at all.
import type { Font, Matrix, Page, StrokeState, Text } from 'mupdf';
import type { Point, Rect } from '../../shared/pageSpaces';
import { destroyAfter } from '../destroyAfter';
import { lib, mupdf } from '../library';
import { NO_STROKE, withListener } from './listen';

/** A glyph of which the library draws ink, hidden by a clip or not. */
export interface DrawnGlyph {
  /** Invisible text; and letters that their font paints in its own colours, which the library doesn't tell from it. */
  isIgnored: boolean;
  origin: Point<'shown'>;
  /** What the library takes it for; signs over a letter may begin where it does. */
  codePoint: number;
  /** The corners around its ink, in their order; none where nobody asked for them. */
  ink: Point<'shown'>[];
  /** A bracket, root or integral of a formula, which hangs from its line over others, as no letter does. */
  hangsOver: boolean;
}

/** In units of the glyph's size. */
export type GlyphBox = [x0: number, y0: number, x1: number, y1: number];

/** In units of the size, below the line. */
const LOWEST_LETTER = -1;
/** Large, since the library takes whole pixels, and one more on all sides. */
const TRIAL_SIZE = 1000;
/** Into so many pixels across and down a glyph is drawn to see what it leaves of its box. */
const SIDE = 32;
/** A glyph that fills less of its box is looked at again from closer by. */
const WELL_FILLED = 0.6;
const MOST_LOOKS = 4;
const ELSEWHERE: Point<'shown'>[] = [];
/** So far from its origin a font may claim that a glyph lies: in the glyph's size, and in what the library knows of its box. */
const CLAIMS = { ofSize: 2, ofBox: 3 };

interface WalkedGlyph {
  font: FontAddress;
  glyph: number;
  codePoint: number;
  origin: Point<'shown'>;
  /** From its own space onto the page, without its origin. */
  placed: Matrix;
  /** In points: how far the line around its outline reaches. */
  reach: number;
  isIgnored: boolean;
  /** Only cuts what is drawn next. Text that is seen as well comes a second time. */
  isClip: boolean;
}

/** The further characters of a ligature come without a glyph, and are passed over. */
export function walkGlyphs(page: Page, visit: (glyph: WalkedGlyph) => void): void {
  type Way = { stroke?: StrokeState; isIgnored?: boolean; isClip?: boolean };
  function walk(text: Text, toPage: Matrix, { stroke, isIgnored = false, isClip = false }: Way = {}) {
    // The line lies half on each side of the outline.
    const reach = stroke ? (stroke.getLineWidth() * expansion(toPage)) / 2 : 0;
    for (const { font, matrix, first, end } of spansOf(text)) {
      const placed = mupdf.Matrix.concat(matrix, toPage);
      for (let at = first; at < end; at += ITEM.words) {
        const glyph = lib.HEAP32[at + ITEM.glyph]!;
        if (glyph < 0) continue;
        const [left, up, codePoint] = [lib.HEAPF32[at]!, lib.HEAPF32[at + 1]!, lib.HEAP32[at + ITEM.codePoint]!];
        const x = toPage[0] * left + toPage[2] * up + toPage[4];
        const y = toPage[1] * left + toPage[3] * up + toPage[5];
        visit({ font, glyph, codePoint, origin: [x, y], placed, reach, isIgnored, isClip });
      }
    }
  }
  withListener(
    {
      fillText: (text, toPage) => walk(text, toPage),
      clipText: (text, toPage) => walk(text, toPage, { isClip: true }),
      strokeText: (text, stroke, toPage) => walk(text, toPage, { stroke }),
      clipStrokeText: (text, stroke, toPage) => walk(text, toPage, { stroke, isClip: true }),
      ignoreText: (text, toPage) => walk(text, toPage, { isIgnored: true }),
    },
    device => page.runPageContents(device, mupdf.Matrix.identity),
  );
}

/** The glyphs of the page's content around which `isNear` says so of a box. A page has thousands of others. */
export function drawnGlyphs(page: Page, isNear: (box: Rect<'shown'>) => boolean): DrawnGlyph[] {
  const found: DrawnGlyph[] = [];
  const ruler = new GlyphRuler();

  function note({ font, glyph, codePoint, origin, placed, reach, isIgnored }: WalkedGlyph): void {
    const box = ruler.statedBox(font, glyph);
    if (!box) return;
    const [x, y] = origin;
    const size = Math.abs(placed[0]) + Math.abs(placed[1]) + Math.abs(placed[2]) + Math.abs(placed[3]);
    const claimed = size * (CLAIMS.ofSize + CLAIMS.ofBox * Math.max(-box[0], -box[1], box[2], box[3])) + reach;
    if (!isNear([x - claimed, y - claimed, x + claimed, y + claimed])) return;
    const here: Matrix = [placed[0], placed[1], placed[2], placed[3], x, y];
    const isInkNear = isNear(boundsOf(corners(box, here, reach)));
    const inked = isInkNear ? ruler.inkedBox(font, glyph) : undefined;
    if (isInkNear && !inked) return;
    // The size of a font that draws its glyphs itself says nothing.
    const hangsOver = inked !== undefined && inked[1] < LOWEST_LETTER && lib.HEAPU32[(font.pointer >>> 2) + FONT.face] !== 0;
    found.push({ origin, codePoint, ink: inked ? corners(inked, here, reach) : ELSEWHERE, isIgnored, hangsOver });
  }

  try {
    walkGlyphs(page, note);
  } finally {
    ruler.destroy();
  }
  return found;
}

/** Tells of each glyph whether it leaves ink in a part of its own space, in units of its size, and how large that is on the page. */
export function visitInk(
  page: Page,
  visit: (origin: Point<'shown'>, size: number, holdsInk: (part: GlyphBox) => boolean) => void,
): void {
  walkGlyphs(page, ({ font, glyph, origin, placed: [a, b] }) =>
    visit(origin, Math.hypot(a, b), part =>
      destroyAfter(new mupdf.Font(font.pointer), face => inkedPart(face, glyph, part) !== undefined),
    ),
  );
}

/** Tells of each glyph how its font's program moves on, whatever width the file states. */
export function drawnAdvances(page: Page, note: (origin: Point<'shown'>, advance: Point<'shown'>) => void): void {
  walkGlyphs(page, ({ font, glyph, origin, placed: [a, b] }) => {
    const width = lib._wasm_advance_glyph(font.pointer, glyph, 0);
    note(origin, [a * width, b * width]);
  });
}

/**
 * Where the library keeps the pieces of a text, each in one font and size, and their glyphs, in words of its memory. Those of this
 * build, which `repair.ts` makes sure of. Its own walk makes several objects for each glyph of a page.
 */
const TEXT = { firstSpan: 1 };
const SPAN = { matrix: 1, count: 8, items: 10, next: 11 };
const ITEM = { glyph: 3, codePoint: 4, words: 6 };
/** 0 for a font that draws its glyphs itself. */
const FONT = { face: 19 };

type FontAddress = Pick<Font, 'pointer'>;

/** `first` and `end` are places of the items, which begin with their x and y. */
function* spansOf(text: Text): Generator<{ font: FontAddress; matrix: Matrix; first: number; end: number }> {
  let span = lib.HEAPU32[(text.pointer >>> 2) + TEXT.firstSpan]! >>> 2;
  while (span) {
    const [a, b, c, d] = lib.HEAPF32.subarray(span + SPAN.matrix, span + SPAN.matrix + 4) as unknown as Matrix;
    const first = lib.HEAPU32[span + SPAN.items]! >>> 2;
    const end = first + ITEM.words * lib.HEAPU32[span + SPAN.count]!;
    yield { font: { pointer: lib.HEAPU32[span]! as Font['pointer'] }, matrix: [a, b, c, d, 0, 0], first, end };
    span = lib.HEAPU32[span + SPAN.next]! >>> 2;
  }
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
  statedBox(of: FontAddress, glyph: number): GlyphBox | undefined {
    const { font, stated } = this.measured(of);
    if (!stated.has(glyph)) stated.set(glyph, statedBox(font, glyph));
    return stated.get(glyph);
  }

  /** What the glyph's ink really takes of that. */
  inkedBox(of: FontAddress, glyph: number): GlyphBox | undefined {
    const { font, inked } = this.measured(of);
    if (!inked.has(glyph)) inked.set(glyph, inkedBox(font, glyph, this.statedBox(of, glyph)));
    return inked.get(glyph);
  }

  destroy(): void {
    for (const { font } of this.fonts.values()) font.destroy();
  }

  private measured({ pointer }: FontAddress): MeasuredFont {
    let measured = this.fonts.get(pointer);
    if (!measured) {
      measured = { font: new mupdf.Font(pointer), stated: new Map(), inked: new Map() };
      this.fonts.set(pointer, measured);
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
function corners(box: GlyphBox, placed: Matrix, reach: number): Point<'shown'>[] {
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

function boundsOf([a, b, c, d]: Point<'shown'>[]): Rect<'shown'> {
  return [
    Math.min(a![0], b![0], c![0], d![0]),
    Math.min(a![1], b![1], c![1], d![1]),
    Math.max(a![0], b![0], c![0], d![0]),
    Math.max(a![1], b![1], c![1], d![1]),
  ];
}
