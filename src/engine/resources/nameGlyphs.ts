// Has a font tell the letters of glyphs that it draws only beside others, such as the shapes of a joined Arabic letter.
import type { PDFObject } from 'mupdf';
import { mupdf } from '../../mupdf/library';
import { latin } from '../base/pdfObjects';
import { toUnicodeMap } from '../fonts/cmaps';
import { logicalUnicode } from '../fonts/pdfText';

/** As many as a section may have. */
const ENTRIES_IN_SECTION = 100;

/** Readers take the letters of an Arabic ligature in the wrong order, unless one character stands for them. */
export const LIGATURES = new Map(
  [0xfef5, 0xfef7, 0xfef9, 0xfefb].map(code => [String.fromCharCode(code).normalize('NFKC'), String.fromCharCode(code)]),
);

/** The zero-width space. */
const NOTHING = '\u200b';

/**
 * Names those that have no name yet, or only that of a shape, which letters may share. Answers the others: they read as something
 * else.
 */
export function nameGlyphs(font: PDFObject, letters: ReadonlyMap<number, string>): Set<number> {
  const map = font.get('ToUnicode');
  if (letters.size === 0 || !map.isStream()) return new Set(letters.keys());
  const names = toUnicodeMap(map);
  const others = new Set<number>();
  let hasNew = false;
  for (const [glyph, letter] of letters) {
    const text = LIGATURES.get(letter) ?? letter;
    const name = names.get(glyph);
    if (name === text) continue;
    if (name && name !== NOTHING && logicalUnicode(name) === name) others.add(glyph);
    else {
      names.set(glyph, text);
      hasNew = true;
    }
  }
  if (hasNew) writeNames(map, names);
  return others;
}

/** Puts these texts, by code, in place of all that a ToUnicode map says. */
export function writeNames(map: PDFObject, names: ReadonlyMap<number, string>, bytesPerCode = 2): void {
  const codeOf = (glyph: number) => glyph.toString(16).padStart(2 * bytesPerCode, '0');
  const entries = Array.from(names, ([glyph, text]) => `<${codeOf(glyph)}> <${text.replace(/[^]/g, unitOf)}>`);
  let sections = '';
  for (let at = 0; at < entries.length; at += ENTRIES_IN_SECTION) {
    const section = entries.slice(at, at + ENTRIES_IN_SECTION);
    sections += `${section.length} beginbfchar\n${section.join('\n')}\nendbfchar\n`;
  }
  const said = latin(map);
  const whole = said.includes('endcmap') ? said : `${said}\nendcmap`; // which some files leave out
  map.writeStream(whole.replace(/(\d+\s+beginbf[^]*)?endcmap/, () => `${sections}endcmap`));
  // The library may keep the font as it has read it.
  mupdf.emptyStore();
}

const fourDigits = (value: number) => value.toString(16).padStart(4, '0');
const unitOf = (unit: string) => fourDigits(unit.charCodeAt(0));
