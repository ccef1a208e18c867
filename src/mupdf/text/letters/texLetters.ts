// pdfTeX names each glyph of a bitmap font after its code, and MuPDF takes the codes for Latin-1. But they are TeX's own (T1): "Fuÿball".
// Other such fonts tell their letters, by names or a map.
// Its ligatures are read by `texLigatures.ts`.
import type { TextLine } from '../../../shared/operations/core';

/** As such fonts are called, which have no name but that of their resource. */
const NAMELESS = /^F\d+$/;
/** Fonts of formulas have other codes, and no words. */
const WORD = /[A-Za-z]{2}/;
/** What no letter that a font tells would be: a control character, "ÿ", or a sign such as "°" within a word. */
const UNTOLD = /[\x10-\x1f\x80-\x9f\xff]|\p{L}[\xa1-\xac\xae-\xb6\xb8-\xbf]\p{L}/u;

/** Where T1 differs from Latin-1: the signs from a code on. */
export const TEX_LETTERS: [from: number, signs: string][] = [
  [0x10, '“”„«»–—'],
  [0x80, 'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£'],
  [0xd7, 'Œ'],
  [0xdf, 'ẞ'],
  [0xf7, 'œ'],
  [0xff, 'ß'],
];
const SIGNS = new Map(
  TEX_LETTERS.flatMap(([from, signs]) => Array.from(signs, (sign, at) => [String.fromCharCode(from + at), sign] as const)),
);

/** Those of one page. */
export function withTexLetters(blocks: TextLine[][]): TextLine[][] {
  const texts = new Map<string, string>();
  for (const { chars } of blocks.flat())
    for (const { c, font } of chars) if (NAMELESS.test(font)) texts.set(font, (texts.get(font) ?? '') + c);
  const fonts = new Set([...texts].flatMap(([font, text]) => (WORD.test(text) && UNTOLD.test(text) ? [font] : [])));
  if (!fonts.size) return blocks;
  const read = (line: TextLine): TextLine => {
    if (!line.chars.some(({ font }) => fonts.has(font))) return line;
    const chars = line.chars.map(char => (fonts.has(char.font) ? { ...char, c: SIGNS.get(char.c) ?? char.c } : char));
    return { ...line, text: chars.map(({ c }) => c).join(''), chars };
  };
  return blocks.map(lines => lines.map(read));
}
