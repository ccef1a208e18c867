// pdfTeX names each glyph of a bitmap font after its code, and MuPDF takes the codes for Latin-1. But they are TeX's own: "Fuÿball" in
// its newer encoding (T1), "5{10" in the older (OT1). Other such fonts tell their letters, by names or a map.
// Its ligatures are read by `texLigatures.ts`.
import type { TextLine } from '../../../shared/operations/core';

/** As such fonts are called, which have no name but that of their resource. */
const NAMELESS = /^[A-Z]\d+$/;
/** Fonts of formulas have other codes, and no words. */
const WORD = /[A-Za-z]{2}/;
/** What no letter that a font tells would be: a control character, "ÿ", or a sign such as "°" within a word. */
const UNTOLD = /[\x10-\x1f\x80-\x9f\xff]|\p{L}[\xa1-\xac\xae-\xb6\xb8-\xbf]\p{L}/u;

/** Ligatures stand there in the older encoding, and hardly ever a letter's neighbour in the newer. */
const OLD_LIGATURE = /\p{Ll}[\x0b-\x0f]|[\x0b-\x0f]\p{Ll}/u;
const NEW_LIGATURE = /\p{Ll}[\x1b-\x1f]|[\x1b-\x1f]\p{Ll}/u;

type Ranges = [from: number, signs: string][];

/** Where OT1 differs from Latin-1: the signs from a code on, without the Greek capitals of formulas. */
export const OLD_TEX_LETTERS: Ranges = [
  [0x19, 'ßæœøÆŒØ'],
  [0x22, '”'],
  [0x27, '’'],
  [0x5c, '“'],
  [0x60, '‘'],
  [0x7b, '–—'],
];
/** The same for T1. */
export const TEX_LETTERS: Ranges = [
  [0x10, '“”„«»–—'],
  [0x80, 'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£'],
  [0xd7, 'Œ'],
  [0xdf, 'ẞ'],
  [0xf7, 'œ'],
  [0xff, 'ß'],
];
const byLetter = (ranges: Ranges) =>
  new Map(ranges.flatMap(([from, signs]) => Array.from(signs, (sign, at) => [String.fromCharCode(from + at), sign] as const)));
const [OLD_SIGNS, SIGNS] = [OLD_TEX_LETTERS, TEX_LETTERS].map(byLetter);

function signsOf(text: string): ReadonlyMap<string, string> | undefined {
  if (!WORD.test(text)) return undefined;
  if (OLD_LIGATURE.test(text) && !NEW_LIGATURE.test(text)) return OLD_SIGNS;
  return UNTOLD.test(text) ? SIGNS : undefined;
}

/** Those of one page. */
export function withTexLetters(blocks: TextLine[][]): TextLine[][] {
  const texts = new Map<string, string>();
  for (const { chars } of blocks.flat())
    for (const { c, font } of chars) if (NAMELESS.test(font)) texts.set(font, (texts.get(font) ?? '') + c);
  const fonts = new Map([...texts].map(([font, text]) => [font, signsOf(text)]));
  if (![...fonts.values()].some(Boolean)) return blocks;
  const read = (line: TextLine): TextLine => {
    if (!line.chars.some(({ font }) => fonts.get(font))) return line;
    const chars = line.chars.map(char => ({ ...char, c: fonts.get(char.font)?.get(char.c) ?? char.c }));
    return { ...line, text: chars.map(({ c }) => c).join(''), chars };
  };
  return blocks.map(lines => lines.map(read));
}
