// Older Cyrillic fonts tell the Western letters that have the codes of theirs: "Àïðåëü" for "Апрель".
import type { TextLine } from '../../../shared/operations/core';

const WESTERN_WORD = /[À-ÿ]{3}/;
const CYRILLIC_WORD = /\p{Script=Cyrillic}{3}/u;
const PLAIN_LETTER = /[A-Za-z]/;
const FIRST = { western: 0xc0, cyrillic: 0x410 };
const OTHERS: Record<string, string> = { '¨': 'Ё', '¸': 'ё' };

export const asCyrillic = (letter: string) =>
  OTHERS[letter] ?? letter.replace(/[À-ÿ]/g, one => String.fromCharCode(one.charCodeAt(0) - FIRST.western + FIRST.cyrillic));

/** Of a page's fonts, by pieces of its text. Others must show that it is in Cyrillic. */
export function cyrillicFonts(pieces: [font: string, text: string][]): Set<string> {
  const texts = new Map<string, string>();
  for (const [font, text] of pieces) texts.set(font, (texts.get(font) ?? '') + text);
  if (![...texts.values()].some(text => CYRILLIC_WORD.test(text))) return new Set();
  return new Set([...texts].flatMap(([font, text]) => (WESTERN_WORD.test(text) && !PLAIN_LETTER.test(text) ? font : [])));
}

/** Those of one page. */
export function withCyrillicLetters(blocks: TextLine[][]): TextLine[][] {
  const lines = blocks.flat();
  if (![WESTERN_WORD, CYRILLIC_WORD].every(word => lines.some(({ text }) => word.test(text)))) return blocks;
  const fonts = cyrillicFonts(lines.flatMap(({ chars }) => chars.map(({ font, c }): [string, string] => [font, c])));
  const read = (line: TextLine): TextLine => {
    if (!line.chars.some(({ font }) => fonts.has(font))) return line;
    const chars = line.chars.map(char => (fonts.has(char.font) ? { ...char, c: asCyrillic(char.c) } : char));
    return { ...line, text: chars.map(({ c }) => c).join(''), chars };
  };
  return fonts.size ? blocks.map(block => block.map(read)) : blocks;
}
