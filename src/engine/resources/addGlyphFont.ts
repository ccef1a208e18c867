// Adds a font whose codes are its glyph ids, and which readers can read back as the characters that were typed.
import type { Font, PDFDocument, PDFObject } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';

/**
 * Of the characters that share a glyph, these are the likely ones: the keyboard's, then Greek letters before their symbols, and Chinese
 * ones before the entries that some have once more, such as 金 and 年.
 */
const LIKELY_RANGES = [
  [0x20, 0x7e],
  [0x391, 0x3c9],
  [0x4e00, 0x9fff],
] as const;
const SINGLE_MAPPING = /^<([0-9a-f]{4})> <[0-9a-f]{4,6}>$/gm;

/**
 * MuPDF names a glyph after the last character that it draws: the space becomes a no-break space, the hyphen a soft one.
 * No search would find such text.
 */
export function addGlyphFont(doc: PDFDocument, font: Font): PDFObject {
  const added = doc.addFont(font);
  const toUnicode = added.get('ToUnicode');
  if (!toUnicode.isStream()) return added;
  const characters = likelyCharacters(font);
  const mended = destroyAfter(toUnicode.readStream(), map => map.asString()).replace(SINGLE_MAPPING, (mapping, glyph: string) => {
    const character = characters.get(parseInt(glyph, 16));
    return character ? `<${glyph}> <${character.toString(16).padStart(4, '0')}>` : mapping;
  });
  toUnicode.writeStream(mended);
  return added;
}

/** Code points by glyph id. */
function likelyCharacters(font: Font): Map<number, number> {
  const characters = new Map<number, number>();
  for (const [first, last] of LIKELY_RANGES) {
    for (let character = first; character <= last; character++) {
      const glyph = font.encodeCharacter(character);
      if (glyph && !characters.has(glyph)) characters.set(glyph, character);
    }
  }
  return characters;
}
