// Adds a font whose codes are its glyph ids, and which readers can read back as the characters that were typed.
import type { Font, PDFDocument, PDFObject } from 'mupdf';
import { latin } from '../base/pdfObjects';
import { writeNames } from './nameGlyphs';

/**
 * Of the characters that share a glyph, these are the likely ones: the keyboard's, then Greek letters before their symbols, and the
 * common Chinese letters before rare ones that look alike.
 */
const LIKELY_RANGES = [
  [0x20, 0x7e],
  [0x391, 0x3c9],
  [0x4e00, 0x9fff],
] as const;
/** Of MuPDF's map: a glyph, or the first and the last of several, and the first one's character. */
const MAPPING = /^<([0-9a-f]{4})>(?: <([0-9a-f]{4})>)? <([0-9a-f]{4,6})>$/gm;
/** Chinese letters that Unicode has twice, such as 金 and 年, by their second codes. */
const SECOND_CODE = /[\uf900-\ufaff\u{2f800}-\u{2fa1f}]/u;

/**
 * MuPDF names a glyph after the last character that it draws: the space becomes a no-break space, the hyphen a soft one, and 金 what
 * nobody types. Nor can readers make out how it writes characters beyond the first 65,536. No search would find such text.
 */
export function addGlyphFont(doc: PDFDocument, font: Font): PDFObject {
  const added = doc.addFont(font);
  const toUnicode = added.get('ToUnicode');
  if (!toUnicode.isStream()) return added;
  const names = new Map<number, string>();
  for (const [, from, to = from, character] of latin(toUnicode).matchAll(MAPPING)) {
    const [first, last, codePoint] = [from, to, character].map(digits => parseInt(digits!, 16)) as [number, number, number];
    for (let glyph = first; glyph <= last; glyph++) names.set(glyph, typedAs(String.fromCodePoint(codePoint + glyph - first)));
  }
  writeNames(toUnicode, new Map([...names, ...likelyCharacters(font)]));
  return added;
}

const typedAs = (character: string) => (SECOND_CODE.test(character) ? character.normalize('NFC') : character);

/** By glyph id. */
function likelyCharacters(font: Font): Map<number, string> {
  const characters = new Map<number, string>();
  for (const [first, last] of LIKELY_RANGES) {
    for (let character = first; character <= last; character++) {
      const glyph = font.encodeCharacter(character);
      if (glyph && !characters.has(glyph)) characters.set(glyph, String.fromCodePoint(character));
    }
  }
  return characters;
}
