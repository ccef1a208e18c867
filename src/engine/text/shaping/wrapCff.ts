// Wraps a bare CFF program, as most printed documents embed them, as an OpenType font that the window can show.
import { joinBytes } from '../../../shared/joinBytes';
import { buildFont, viewOf } from '../../../shared/text/buildFont';
import type { ProgramStyle } from './fontTables';
import { longs, shorts, withCharacterMap } from './writeFont';

/** One of a program's glyphs as the page draws it. */
export interface ShownGlyph {
  /** The PDF library names the glyphs of a CID-keyed font by their CIDs. */
  id: number;
  /** In thousandths of the text size, as the document states it. */
  width: number;
}

interface CffIndex {
  offsets: number[];
  end: number;
}

const CHARSET = 15;
const CHAR_STRINGS = 17;
const FONT_MATRIX = 0x0c07;
const CID_KEYED = 0x0c1e;

export const isBareCff = (program: Uint8Array) => program.length > 4 && program[0] === 1 && program[2]! >= 4 && program[3]! <= 4;

/** `glyphs` by code point. Nothing for a program that can't be read. */
export function wrapCff(program: Uint8Array, glyphs: Map<number, ShownGlyph>, style: ProgramStyle): Uint8Array | undefined {
  const names = readIndex(program, program[2]!);
  const dictionaries = readIndex(program, names.end);
  const top = readDictionary(program.subarray(dictionaries.offsets[0], dictionaries.offsets[1]));
  const glyphCount = readIndex(program, top.get(CHAR_STRINGS)?.[0] ?? program.length).offsets.length - 1;
  if (!(glyphCount > 0 && glyphCount <= 0xffff)) return undefined;
  const unitsPerEm = Math.round(1 / (top.get(FONT_MATRIX)?.[0] || 0.001));
  const cids = top.has(CID_KEYED) ? readCharset(program, top.get(CHARSET)?.[0] ?? 0, glyphCount) : undefined;

  const characters = new Map<number, number>();
  const widths = new Array<number>(glyphCount).fill(0);
  for (const [codePoint, { id, width }] of glyphs) {
    const glyph = cids ? cids.indexOf(id) : id;
    if (!(glyph > 0 && glyph < glyphCount)) continue;
    characters.set(codePoint, glyph);
    widths[glyph] = Math.round((width * unitsPerEm) / 1000);
  }
  const [ascent, descent] = [0.8 * unitsPerEm, -0.2 * unitsPerEm].map(Math.round) as [number, number];
  const tables = {
    'CFF ': withPlainName(program, names),
    head: joinBytes([
      longs([0x10000, 0x10000, 0, 0x5f0f3cf5]),
      shorts(3, unitsPerEm),
      longs([0, 0, 0, 0]),
      shorts(0, descent, unitsPerEm, ascent, 0, 8, 2, 0, 0),
    ]),
    hhea: shorts(1, 0, ascent, descent, 0, Math.max(...widths), 0, 0, unitsPerEm, 1, 0, 0, 0, 0, 0, 0, 0, glyphCount),
    hmtx: shorts(...widths.flatMap(width => [width, 0])),
    maxp: joinBytes([longs([0x5000]), shorts(glyphCount)]),
  };
  const font = buildFont(
    'OTTO',
    Object.entries(tables).map(([tag, data]) => ({ tag, data })),
  );
  return withCharacterMap(font, characters, style);
}

/** The window refuses a font whose name has blanks or brackets. */
function withPlainName(program: Uint8Array, names: CffIndex): Uint8Array {
  const plain = program.slice();
  for (let at = names.offsets[0]!; at < names.end; at++)
    if (!/[A-Za-z0-9+-]/.test(String.fromCharCode(plain[at]!))) plain[at] = '-'.charCodeAt(0);
  return plain;
}

/** The offsets are those of its objects in the program, and the end of the last. */
function readIndex(program: Uint8Array, start: number): CffIndex {
  const numberAt = (at: number, size: number) => program.subarray(at, at + size).reduce((sum, byte) => sum * 256 + byte, 0);
  const count = numberAt(start, 2);
  if (!count) return { offsets: [], end: start + 2 };
  const size = program[start + 2]!;
  const data = start + 2 + (count + 1) * size;
  const offsets = Array.from({ length: count + 1 }, (_, index) => data + numberAt(start + 3 + index * size, size));
  return { offsets, end: offsets.at(-1)! };
}

/** The operands by operator; one of two bytes as 0x0c00 and its second. */
function readDictionary(bytes: Uint8Array): Map<number, number[]> {
  const entries = new Map<number, number[]>();
  const view = viewOf(bytes);
  let operands: number[] = [];
  for (let at = 0; at < bytes.length;) {
    const byte = bytes[at++]!;
    if (byte <= 21) {
      entries.set(byte === 12 ? 0x0c00 + (bytes[at++] ?? 0) : byte, operands);
      operands = [];
    } else if (byte === 28) {
      operands.push(view.getInt16(at));
      at += 2;
    } else if (byte === 29) {
      operands.push(view.getInt32(at));
      at += 4;
    } else if (byte === 30) {
      let digits = '';
      for (let isOpen = true; isOpen && at < bytes.length;) {
        const pair = bytes[at++]!;
        for (const nibble of [pair >> 4, pair & 15]) {
          if (nibble === 15) isOpen = false;
          else if (isOpen) digits += ['0', '1', '2', '3', '4', '5', '6', '7', '8', '9', '.', 'e', 'e-', '', '-'][nibble]!;
        }
      }
      operands.push(Number(digits));
    } else if (byte <= 246) operands.push(byte - 139);
    else if (byte <= 250) operands.push((byte - 247) * 256 + bytes[at++]! + 108);
    else operands.push(-(byte - 251) * 256 - bytes[at++]! - 108);
  }
  return entries;
}

/** The CID of each glyph. */
function readCharset(program: Uint8Array, start: number, glyphCount: number): number[] {
  if (start <= 2) return Array.from({ length: glyphCount }, (_, glyph) => glyph);
  const view = viewOf(program);
  const format = program[start]!;
  const cids = [0];
  for (let at = start + 1; cids.length < glyphCount;) {
    const first = view.getUint16(at);
    const others = format === 0 ? 0 : format === 1 ? program[at + 2]! : view.getUint16(at + 2);
    at += 2 + format;
    for (let step = 0; step <= others && cids.length < glyphCount; step++) cids.push(first + step);
  }
  return cids;
}
