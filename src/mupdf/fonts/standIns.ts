// Letters of fonts that a file only names. MuPDF has its own for Latin, Greek, Cyrillic, Chinese, Japanese and Korean; in any other script
// the page would stay empty. The font that stands in is made for each font of a file, with one glyph for each of its codes: a word set in
// it needs figures and brackets, too, and no single font has them all.
import type { Page, Text } from 'mupdf';
import { attempt } from '../attempt';
import { destroyAfter } from '../destroyAfter';
import { withListener } from '../drawing/listen';
import { fontWatcher, lib, mupdf, textAt } from '../library';
import { RIGHT_TO_LEFT } from '../text/order/readFromSight';
import { arabicShapes } from './arabicForms';
import { assembleFont, type Piece } from './assembleFont';
import type { GlyphStore } from './GlyphStore';
import { storesWith } from './lettersAtHand';

/** In bytes, in the C structures of mupdf 1.28.1. A test of such a page fails when an update moves them. */
const DESCRIPTION = {
  font: 16,
  toGlyphCharacters: 52,
  glyphCount: 56,
  glyphs: 60,
  toUnicode: 64,
  textCount: 68,
  texts: 72,
  widthCount: 80,
  usualWidth: 92,
  widths: 96,
  isEmbedded: 124,
};
const FONT = { names: 4, flags: 72, heights: 164, end: 176 };
const NAMES_BYTES = 64;
const FLAGS = { isSerif: 2, isBold: 4, isSubstitute: 16, isStretched: 32, isCjk: 1024 };

/** The lists of a character map: short ranges, long ones, and single codes that read as several characters. */
const MAP_LISTS = [
  { at: 568, bytes: 6, isShort: true, isSingle: false },
  { at: 580, bytes: 12, isShort: false, isSingle: false },
  { at: 592, bytes: 8, isShort: false, isSingle: true },
];
const EVERY_CODE = 0x10000;
const MOST_CHARACTERS = 256;
/** A map of more tells no single letters, but that codes are characters. */
const MOST_CODES = 0x1000;

/** What MuPDF draws by itself, whatever the file lacks. */
const OWN_SCRIPTS = [
  'Common',
  'Inherited',
  'Unknown',
  'Latin',
  'Greek',
  'Cyrillic',
  'Han',
  'Hiragana',
  'Katakana',
  'Hangul',
  'Bopomofo',
];
const HAS_OWN = new RegExp(`[${OWN_SCRIPTS.map(script => `\\p{Script_Extensions=${script}}`).join('')}]`, 'u');
/** Told faster than by the scripts: nearly all such fonts are Latin. */
const MAY_LACK = /[^\0-\u052f\u1e00-\u2bff\ufb00-\ufb06\ufffd]/;
const UNTOLD = /^[\0\ufffd]$/;
const UNSEEN = /\p{Cf}/u;
const BLANK = /[\s\p{C}]/u;
/** The glyph of the blank, in nearly all TrueType fonts. */
const BLANK_CODE = 3;

const wordAt = (address: number) => lib.HEAPU32[address >>> 2]!;
const halfWords = () => new Uint16Array(lib.HEAPU8.buffer);
const setWord = (address: number, value: number) => void (lib.HEAPU32[address >>> 2] = value);

/** A file may tell numbers that are no character's. */
const characterOf = (codePoint: number) => (codePoint >= 0 && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : '\ufffd');

/** The addresses of fonts whose glyph 0 may have been drawn in place of letters. */
const mayLack = new Set<number>();

/** False as long as no such font has been loaded. */
export const anyLacksLetters = () => mayLack.size > 0;

/** Whether a page that has been drawn shows a box or nothing where a letter should be. */
export function lacksLetters(page: Page): boolean {
  let isLacking = false;
  const look = (text: Text) =>
    text.walk({
      showGlyph({ pointer }, _, glyph, character) {
        const isGap = glyph === 0 && mayLack.has(pointer) && (wordAt(pointer + FONT.flags) & FLAGS.isSubstitute) > 0;
        isLacking ||= isGap && !BLANK.test(characterOf(character));
      },
    });
  withListener({ fillText: look, strokeText: look }, device => page.run(device, mupdf.Matrix.identity));
  return isLacking;
}

export function watchFonts(): void {
  fontWatcher.see = description => void attempt(() => standIn(description));
}

function standIn(description: number): void {
  const old = wordAt(description + DESCRIPTION.font);
  const flags = wordAt(old + FONT.flags);
  if (wordAt(description + DESCRIPTION.isEmbedded)) return;
  // Its codes are the numbers of letters in the missing font, and mean nothing without a map.
  if (!wordAt(description + DESCRIPTION.textCount)) mayLack.add(old);
  if (flags & FLAGS.isCjk) return;
  const texts = textsOfCodes(description, !(flags & FLAGS.isSubstitute));
  const all = [...texts.values()].join('');
  if (!MAY_LACK.test(all)) return;
  const rare = [...new Set(all)].filter(letter => !HAS_OWN.test(letter));
  if (!rare.length) return;

  const looks = { name: textAt(old + FONT.names), bold: (flags & FLAGS.isBold) > 0, serif: (flags & FLAGS.isSerif) > 0 };
  const stores = storesWith(rare, looks);
  if (!stores.length) return void mayLack.add(old);
  const shapes = arabicShapes(
    [...texts].map(([code, text]) => ({ code, text, width: widthAt(description, code) })),
    shape => {
      const [piece] = piecesOf(shape, stores.slice(0, 1)) ?? [];
      return piece && (1000 * piece.store.advance(piece.glyph)) / piece.store.unitsPerEm;
    },
  );
  const glyphs = [...texts].flatMap(([code, text]) => {
    const pieces = piecesOf(shapes.get(code) ?? text, stores);
    return pieces ? [{ code, pieces }] : [];
  });
  const program = assembleFont(
    glyphs.map(({ pieces }) => pieces),
    stores[0]!,
  );
  for (const store of stores) store.destroy();
  destroyAfter(new mupdf.Font(looks.name, program), ({ pointer }) => {
    const kept = flags & FLAGS.isSubstitute ? flags : flags | FLAGS.isSubstitute | FLAGS.isStretched;
    lib.HEAPU8.copyWithin(pointer + FONT.names, old + FONT.names, old + FONT.names + NAMES_BYTES);
    lib.HEAPU8.copyWithin(pointer + FONT.heights, old + FONT.heights, old + FONT.end);
    setWord(pointer + FONT.flags, kept);
    setWord(description + DESCRIPTION.font, lib._wasm_keep_font(pointer));
    mayLack.delete(old);
    mayLack.add(pointer);
    lib._wasm_drop_font(old);
  });
  drawByNumber(description, new Map(glyphs.map(({ code }, index) => [code, index + 1])));
}

/** As the file states it. */
function widthAt(description: number, code: number): number {
  const [count, widths] = [wordAt(description + DESCRIPTION.widthCount), wordAt(description + DESCRIPTION.widths)];
  for (let entry = widths; entry < widths + 8 * count; entry += 8) {
    const range = wordAt(entry);
    if ((range & 0xffff) <= code && code <= range >>> 16) return wordAt(entry + 4) | 0;
  }
  return wordAt(description + DESCRIPTION.usualWidth) | 0;
}

/** Of those codes that have one. A standard font draws what the names of its glyphs say, whatever else they are told to read as. */
function textsOfCodes(description: number, isStandard: boolean): Map<number, string> {
  const found = new Map<number, string>();
  const named = wordAt(description + DESCRIPTION.texts) >>> 1;
  const names = new Uint16Array(lib.HEAPU8.buffer).slice(named, named + wordAt(description + DESCRIPTION.textCount));
  for (const [code, character] of names.entries()) found.set(code, String.fromCharCode(character));
  const toUnicode = wordAt(description + DESCRIPTION.toUnicode);
  if (toUnicode && !isStandard) readMap(toUnicode, found);
  if (found.size > MOST_CODES) return new Map();
  for (const [code, text] of found) if (UNTOLD.test(text)) found.delete(code);
  if (!names.length && found.size && !found.has(BLANK_CODE)) found.set(BLANK_CODE, ' ');
  return found;
}

function readMap(map: number, found: Map<number, string>): void {
  const characters = lib._wasm_malloc(4 * MOST_CHARACTERS);
  const read = (first: number, last: number) => {
    for (let code = first; code <= Math.min(last, EVERY_CODE - 1) && found.size <= MOST_CODES; code++) {
      const length = lib.pdf_lookup_cmap_full(map, code, characters);
      if (length)
        found.set(code, Array.from(lib.HEAPU32.subarray(characters >>> 2, (characters >>> 2) + length), characterOf).join(''));
    }
  };
  for (const { at, bytes, isShort, isSingle } of MAP_LISTS) {
    const [count, start] = [wordAt(map + at), wordAt(map + at + 8)];
    const view = new DataView(lib.HEAPU8.buffer);
    for (let entry = start; entry < start + bytes * count; entry += bytes) {
      const first = isShort ? view.getUint16(entry, true) : view.getUint32(entry, true);
      read(first, isSingle ? first : isShort ? view.getUint16(entry + 2, true) : view.getUint32(entry + 4, true));
    }
  }
  lib._wasm_free(characters);
}

/** Nothing when a letter is in none of the stores. */
function piecesOf(text: string, stores: readonly GlyphStore[]): Piece[] | undefined {
  const find = (character: string): Piece | undefined => {
    const codePoint = character.codePointAt(0)!;
    const store = stores.find(candidate => candidate.glyphOf(codePoint));
    return store && { store, glyph: store.glyphOf(codePoint) };
  };
  const pieces = [...text]
    .filter(character => !UNSEEN.test(character))
    .flatMap(character => find(character) ?? [...character.normalize('NFKC')].map(find));
  if (!pieces.every(piece => piece !== undefined)) return undefined;
  return RIGHT_TO_LEFT.test(text) ? pieces.reverse() : pieces;
}

/** MuPDF then takes a code's glyph from this table, and no longer looks for the character that the file tells. */
function drawByNumber(description: number, numbers: ReadonlyMap<number, number>): void {
  const characters = wordAt(description + DESCRIPTION.toGlyphCharacters);
  // Its maps begin with the count of those who use them. Those that it brings along have none.
  if (characters && lib.HEAP32[characters >>> 2]! > 1) lib.HEAP32[characters >>> 2]!--;
  setWord(description + DESCRIPTION.toGlyphCharacters, 0);

  // It would take a code beyond the table's end for a glyph's number.
  const count = wordAt(description + DESCRIPTION.textCount) || EVERY_CODE;
  const table = lib._wasm_malloc(2 * count);
  halfWords().fill(0, table >>> 1, (table >>> 1) + count);
  for (const [code, number] of numbers) if (code < count) halfWords()[(table >>> 1) + code] = number;
  lib._wasm_free(wordAt(description + DESCRIPTION.glyphs));
  setWord(description + DESCRIPTION.glyphCount, count);
  setWord(description + DESCRIPTION.glyphs, table);
}
