// Which letters can be written how in text boxes and form fields: in a standard font, in one that comes with the app, or not.

/** What the standard fonts write with the codes from 128 to 159. Blanks stand for codes without a letter. */
const BEYOND_LATIN_1 = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ';

/** Finds a letter that the standard fonts lack. Tabs and line ends are no letters. */
export const BEYOND_STANDARD_FONTS = new RegExp(`[^\\t\\n\\r\\x20-\\x7e\\xa0-\\xff${BEYOND_LATIN_1.replaceAll(' ', '')}]`, 'u');

/** The byte that writes the letter in a standard font. */
export function standardCode(codePoint: number): number {
  return codePoint < 256 ? codePoint : 128 + BEYOND_LATIN_1.indexOf(String.fromCodePoint(codePoint));
}

/** Of MuPDF's own Helvetica. Code points in hexadecimal digits, single or from and to; a test compares them with the fonts. */
const HELVETICA_COVERAGE = `
  20-7e a0-17f 192 1fa-1ff 218-21b 2c6-2c7 2c9 2d8-2dd 384-38a 38c 38e-3a1 3a3-3ce 400-45f 490-493 496-49d 4a0-4a3 4aa-4ab
  4ae-4b3 4b6-4bb 4c0 4cb-4cc 4d8-4d9 4e2-4e3 4e8-4e9 4ee-4ef 1e80-1e85 1ef2-1ef3 2013-2015 2017-201e 2020-2022 2026 2030
  2032-2033 2039-203a 203c 203e 2044 207f 20a3-20a4 20a7 20ac 20af 2105 2113 2116 2122 2126 212e 215b-215e 2190-2195 21a8
  2200 2202-2203 2206 2208-2209 220f 2211-2212 2215 2219-221a 221e-221f 2227-222b 2248 2260-2261 2264-2265 2282-2283 2295
  2297 2302 2310 2320-2321 2329-232a 25a1 263a-263c 2640 2642 2660 2663 2665-2666 266a-266b fb00-fb04`;

/** Liberation Sans and Noto Naskh Arabic. */
const BUNDLED_COVERAGE = `
  20-7e a0-36f 374-375 37a-37e 384-38a 38c 38e-3a1 3a3-3ce 3d0-513 51a-51d 591-5c7 5d0-5ea 5f0-5f4 600-604 606-61b 61e-6ff
  750-77f 8a0 8a2-8ac 8e4-8fe 1d00-1dca 1dfe-1e9b 1e9e 1ea0-1ef9 1f00-1f15 1f18-1f1d 1f20-1f45 1f48-1f4d 1f50-1f57 1f59 1f5b
  1f5d 1f5f-1f7d 1f80-1fb4 1fb6-1fc4 1fc6-1fd3 1fd6-1fdb 1fdd-1fef 1ff2-1ff4 1ff6-1ffe 2000-2022 2026 202a-2030 2032-2034
  2039-203a 203c 203e 2044 204f 205e 206a-206f 2074-2079 207f-2089 2090-2094 20a0-20b5 20bf 20f0 2105 2113 2116-2117 2122
  2126 212e 214d-214e 2153-2154 215b-215e 2184 2190-2195 21a8 21d4 2202 2206 220f 2211-2212 2215 2219-221a 221e-221f 2229
  222b 2248 2260-2262 2264-2265 2302 2310 2320-2321 2500 2502 250c 2510 2514 2518 251c 2524 252c 2534 253c 2550-256c 2580
  2584 2588 258c 2590-2593 25a0-25a1 25aa-25ac 25b2 25ba 25bc 25c4 25ca-25cc 25cf-25d9 25e6 263a-263c 263f-2647 2660 2663
  2665-2666 2669-266c 266f 2c60-2c6d 2c71-2c77 2e17 2e41 a717-a721 a788-a78c fb01-fb02 fb1d-fb36 fb38-fb3c fb3e fb40-fb41
  fb43-fb44 fb46-fbc1 fbd3-fd3f fd50-fd8f fd92-fdc7 fdf0-fdfd fe20-fe23 fe70-fe74 fe76-fefc feff fffc`;

/** Noto Sans Devanagari, for fields alone: in a text box, such letters become a picture. */
const DEVANAGARI_COVERAGE = ' 900-97f 1cd0-1cf6 1cf8-1cf9 20b9 a830-a839 a8e0-a8ff';

/** Noto Sans Signs, for fields alone, too. */
const SIGNS_COVERAGE = ' 20b6-20be 2605-2606 260e 2610-2612 2713-2718 2764';

/** Signs, kana, ideographs, Hangul and wide forms, for which readers bring fonts along. */
const EAST_ASIAN_COVERAGE = ' 3000-30ff 3131-318e 3400-9fff ac00-d7a3 f900-faff ff01-ff9f ffe0-ffe6';

/** What a copied telephone number or web page brings along. It guides lines and directions, and is never drawn. */
const UNSEEN_COVERAGE = ' ad 200b 200e-200f 202a-202e 2060-2064 2066-2069 feff';

const rangesOf = (coverage: string) => coverage.replace(/\w+/g, digits => `\\u{${digits}}`).replace(/\s/g, '');

/** Finds a letter that no font of ours has. */
export const OUTSIDE_OUR_FONTS = new RegExp(
  `[^\\t\\n\\r${rangesOf(HELVETICA_COVERAGE + BUNDLED_COVERAGE + UNSEEN_COVERAGE)}]`,
  'u',
);

/** The same for a form field, which may name a font of the reader's. */
export const OUTSIDE_FIELD_FONTS = new RegExp(
  `[^\\t\\n\\r${rangesOf(
    HELVETICA_COVERAGE + BUNDLED_COVERAGE + DEVANAGARI_COVERAGE + SIGNS_COVERAGE + UNSEEN_COVERAGE + EAST_ASIAN_COVERAGE,
  )}]`,
  'u',
);

const EACH_OUTSIDE_FIELD_FONTS = new RegExp(OUTSIDE_FIELD_FONTS, 'gu');

/**
 * As a form field shows the text: "(株)" for "㈱", and "10−³" for "10⁻³", which would be another number without its minus. A Mac
 * writes names in parts, which are joined.
 */
export function inDrawnLetters(text: string): string {
  return text.normalize().replace(EACH_OUTSIDE_FIELD_FONTS, letter => {
    const plain = letter.normalize('NFKC');
    return OUTSIDE_FIELD_FONTS.test(plain) ? letter : plain;
  });
}

/** Those that a form field or redaction box shows only in a font of this computer's. */
export function lettersOutsideFieldFonts(text: string): string {
  if (!OUTSIDE_FIELD_FONTS.test(text)) return ''; // all fields of a form, and their choices, are asked at once
  return (inDrawnLetters(text).match(EACH_OUTSIDE_FIELD_FONTS) ?? []).join('');
}

export const UNSEEN_LETTER = new RegExp(`[${rangesOf(UNSEEN_COVERAGE)}]`, 'u');
export const EAST_ASIAN_LETTER = new RegExp(`[${rangesOf(EAST_ASIAN_COVERAGE)}]`, 'u');
