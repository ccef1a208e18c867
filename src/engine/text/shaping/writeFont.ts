// Writes a font program anew with another character map.
import { joinBytes } from '../../../shared/joinBytes';
import { buildFont, viewOf } from '../../../shared/text/buildFont';
import { latinBytes } from '../../base/latinText';
import { isTrueType, readTables } from '../../../shared/text/readFont';
import type { ProgramStyle } from './fontTables';

/** `glyphs` maps code points to glyph ids. Nothing for a program that lacks its basic tables. */
export function withCharacterMap(program: Uint8Array, glyphs: Map<number, number>, style: ProgramStyle): Uint8Array | undefined {
  const tables = readTables(program);
  const [head, hhea] = [tables?.get('head'), tables?.get('hhea')];
  if (!tables || !head || !hhea || head.length < 54 || hhea.length < 36) return undefined;
  const codePoints = [...glyphs.keys()].sort((a, b) => a - b);
  const groups = codePoints.flatMap(codePoint => [codePoint, codePoint, glyphs.get(codePoint)!]);
  // One subtable, of format 12, for platform 3 and encoding 10.
  tables.set(
    'cmap',
    joinBytes([shorts(0, 1, 3, 10, 0, 12, 12, 0), longs([16 + 4 * groups.length, 0, codePoints.length, ...groups])]),
  );
  if (!tables.has('OS/2')) tables.set('OS/2', styleTable(head, hhea, codePoints, style));
  // The window refuses a font without these two, which many subsets leave out. Both may be empty.
  if (!tables.has('name')) tables.set('name', shorts(0, 0, 6));
  if (!tables.has('post')) tables.set('post', longs([0x30000, 0, 0, 0, 0, 0, 0, 0]));
  return buildFont(
    isTrueType(program) ? '\0\x01\0\0' : 'OTTO',
    Array.from(tables, ([tag, data]) => ({ tag, data })),
  );
}

function styleTable(head: Uint8Array, hhea: Uint8Array, codePoints: number[], { bold, italic }: ProgramStyle): Uint8Array {
  const ems = (...shares: number[]) => shares.map(share => Math.round(share * viewOf(head).getUint16(18)));
  const [ascender, descender, lineGap] = [4, 6, 8].map(at => viewOf(hhea).getInt16(at)) as [number, number, number];
  const [averageWidth, strikeoutSize, strikeoutPosition] = ems(0.5, 0.05, 0.3) as [number, number, number];
  const subscript = ems(0.65, 0.65, 0, 0.075);
  const superscript = ems(0.65, 0.65, 0, 0.35);
  const selection = (italic ? 1 : 0) | (bold ? 32 : 0) || 64;
  const range = [codePoints[0] ?? 0, codePoints.at(-1) ?? 0].map(codePoint => Math.min(codePoint, 0xffff));
  return joinBytes([
    shorts(0, averageWidth, bold ? 700 : 400, 5, 4, ...subscript, ...superscript, Math.max(1, strikeoutSize), strikeoutPosition),
    new Uint8Array(28), // family class, panose and Unicode ranges
    latinBytes('PLLX'),
    shorts(selection, ...range, ascender, descender, lineGap, Math.max(0, ascender), Math.max(0, -descender)),
  ]);
}

export const shorts = (...values: number[]): Uint8Array => Uint8Array.from(values.flatMap(value => [value >> 8, value]));
export const longs = (values: number[]): Uint8Array =>
  Uint8Array.from(values.flatMap(value => [value >> 24, value >> 16, value >> 8, value]));
