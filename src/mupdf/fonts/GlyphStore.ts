// The outlines, widths and characters of a TrueType program, one by one.
import type { Font } from 'mupdf';
import { viewOf } from '../../shared/text/buildFont';
import { readTables } from '../../shared/text/readFont';
import { mupdf } from '../library';

const OUTLINE_TABLES = ['head', 'hhea', 'hmtx', 'loca', 'glyf'] as const;

export class GlyphStore {
  readonly unitsPerEm: number;
  private readonly tables: Record<(typeof OUTLINE_TABLES)[number], Uint8Array>;
  /** MuPDF reads its character map. */
  private readonly characters: Font;

  /** Nothing for a program without TrueType outlines. */
  static of(program: Uint8Array): GlyphStore | undefined {
    const tables = readTables(program);
    return tables && OUTLINE_TABLES.every(tag => tables.has(tag)) ? new GlyphStore(program, tables) : undefined;
  }

  private constructor(program: Uint8Array, tables: Map<string, Uint8Array>) {
    this.tables = Object.fromEntries(OUTLINE_TABLES.map(tag => [tag, tables.get(tag)!])) as typeof this.tables;
    this.unitsPerEm = viewOf(this.tables.head).getUint16(18);
    this.characters = new mupdf.Font('characters', program);
  }

  /** 0 for a character that it lacks. */
  glyphOf(codePoint: number): number {
    return this.characters.encodeCharacter(codePoint);
  }

  advance(glyph: number): number {
    const { hhea, hmtx } = this.tables;
    const stated = viewOf(hhea).getUint16(34);
    return viewOf(hmtx).getUint16(4 * Math.min(glyph, stated - 1));
  }

  /** Empty for a blank. */
  outline(glyph: number): Uint8Array {
    const { head, loca, glyf } = this.tables;
    const offsets = viewOf(loca);
    const offsetOf = (index: number) =>
      viewOf(head).getInt16(50) ? offsets.getUint32(4 * index) : 2 * offsets.getUint16(2 * index);
    return glyf.subarray(offsetOf(glyph), offsetOf(glyph + 1));
  }

  destroy(): void {
    this.characters.destroy();
  }
}
