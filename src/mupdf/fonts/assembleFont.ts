// Writes a TrueType program from glyphs of other ones.
import { buildFont, viewOf } from '../../shared/text/buildFont';
import { joinBytes } from '../../shared/joinBytes';
import type { GlyphStore } from './GlyphStore';

export interface Piece {
  store: GlyphStore;
  glyph: number;
}

const UNITS_PER_EM = 1000;
const HEAD_BYTES = 54;
/** In a glyph made of others. */
const PART = { wordArgs: 1, argsArePlaces: 2, hasScale: 8, more: 32, hasTwoScales: 64, hasMatrix: 128, hasHints: 256 };
const UNSCALED_PLACE = 0x1000;
const OUTLINES_FROM = 10;
/** Where every glyph's box is told to begin, since its outline is moved by the difference between its box and its bearing. */
const LEFT = -UNITS_PER_EM;

const words = (values: number[]) => {
  const bytes = new Uint8Array(2 * values.length);
  for (const [index, value] of values.entries()) viewOf(bytes).setUint16(2 * index, value & 0xffff);
  return bytes;
};

/** Its glyph 0 is that of the first piece's font for unknown letters; glyph `index + 1` draws the pieces of `glyphs[index]` in a row. */
export function assembleFont(glyphs: readonly Piece[][], unknown: GlyphStore): Uint8Array<ArrayBuffer> {
  const outlines: Uint8Array[] = [];
  const advances: number[] = [];
  const copied = new Map<GlyphStore, Map<number, number>>();
  const copies: Uint8Array[] = [];
  const firstCopy = glyphs.length + 1;

  /** Answers the new number of a glyph's outline, which it brings along with those that it is made of. */
  const copy = ({ store, glyph }: Piece): number => {
    const known = copied.get(store) ?? new Map<number, number>();
    copied.set(store, known);
    const there = known.get(glyph);
    if (there !== undefined) return there;
    const number = firstCopy + copies.length;
    known.set(glyph, number);
    copies.push(new Uint8Array());
    copies[number - firstCopy] = withoutHints(store.outline(glyph), part => copy({ store, glyph: part }));
    return number;
  };

  for (const pieces of [[{ store: unknown, glyph: 0 }], ...glyphs]) {
    let at = 0;
    const parts = pieces.flatMap(piece => {
      const scale = UNITS_PER_EM / piece.store.unitsPerEm;
      const place = Math.round(at);
      at += piece.store.advance(piece.glyph) * scale;
      return piece.store.outline(piece.glyph).length ? [{ number: copy(piece), place, scale }] : [];
    });
    advances.push(Math.round(at));
    outlines.push(parts.length ? madeOf(parts) : new Uint8Array());
  }
  return fontOf([...outlines, ...copies], advances);
}

function madeOf(parts: { number: number; place: number; scale: number }[]): Uint8Array {
  const { wordArgs, argsArePlaces, hasScale, more } = PART;
  const records = parts.flatMap(({ number, place, scale }, index) => [
    wordArgs | argsArePlaces | hasScale | UNSCALED_PLACE | (index < parts.length - 1 ? more : 0),
    number,
    place,
    0,
    Math.round(scale * 0x4000),
  ]);
  // Its box is told larger than any letter's.
  return words([-1, LEFT, -UNITS_PER_EM, 3 * UNITS_PER_EM, 2 * UNITS_PER_EM, ...records]);
}

/** Hints need the program that they were written for. `renumber` answers the new number of a glyph that this one is made of. */
function withoutHints(outline: Uint8Array, renumber: (glyph: number) => number): Uint8Array {
  if (outline.length < OUTLINES_FROM) return new Uint8Array();
  const own = new Uint8Array(outline); // a copy, also of Node's buffers, whose own slices aren't
  const view = viewOf(own);
  const contours = view.getInt16(0);
  if (contours >= 0) {
    const hints = OUTLINES_FROM + 2 * contours;
    const points = hints + 2 + view.getUint16(hints);
    view.setUint16(hints, 0);
    return joinBytes([own.subarray(0, hints + 2), own.subarray(points)]);
  }
  for (let at = OUTLINES_FROM, flags = PART.more; flags & PART.more;) {
    flags = view.getUint16(at);
    view.setUint16(at, flags & ~PART.hasHints);
    view.setUint16(at + 2, renumber(view.getUint16(at + 2)));
    at += flags & PART.wordArgs ? 8 : 6;
    at += flags & PART.hasScale ? 2 : flags & PART.hasTwoScales ? 4 : flags & PART.hasMatrix ? 8 : 0;
  }
  return own;
}

function fontOf(outlines: Uint8Array[], advances: number[]): Uint8Array<ArrayBuffer> {
  const padded = outlines.map(outline =>
    outline.length % 4 ? joinBytes([outline, new Uint8Array(4 - (outline.length % 4))]) : outline,
  );
  const loca = new Uint8Array(4 * (padded.length + 1));
  let offset = 0;
  for (const [index, { length }] of padded.entries()) viewOf(loca).setUint32(4 * (index + 1), (offset += length));

  const head = new Uint8Array(HEAD_BYTES);
  head.set(words([1, 0, 1, 0, 0, 0, 0x5f0f, 0x3cf5, 0, UNITS_PER_EM]));
  head.set(words([LEFT, -UNITS_PER_EM, 3 * UNITS_PER_EM, 2 * UNITS_PER_EM, 0, 8, 2, 1, 0]), 36);
  const hhea = words([1, 0, 800, -200, 0, 3 * UNITS_PER_EM, ...Array<number>(11).fill(0), advances.length]);
  const hmtx = joinBytes([
    words(advances.flatMap(advance => [advance, LEFT])),
    new Uint8Array(2 * (outlines.length - advances.length)),
  ]);
  const maxp = words([1, 0, outlines.length, 0x3fff, 0xfff, 0x3fff, 0xfff, 2, 0, 0, 0, 0, 0, 0, 0xff, 8]);
  return buildFont('\0\x01\0\0', [
    { tag: 'head', data: head },
    { tag: 'hhea', data: hhea },
    { tag: 'hmtx', data: hmtx },
    { tag: 'maxp', data: maxp },
    { tag: 'loca', data: loca },
    { tag: 'glyf', data: joinBytes(padded) },
  ]);
}
