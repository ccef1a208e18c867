// Folds text for searching, so that what a reader takes for the same letters compares equal.
import { withoutRadicals } from '../../shared/text/radicals';

export interface FoldedText {
  text: string;
  /** For each code unit of `text`, the position of the letter that it came from. */
  from: number[];
}

const DOT_ABOVE = '\u0307';
const SPACE = /^\p{White_Space}$/u;
/**
 * Nobody sees them: soft hyphens, joiners and marks of direction. Nor does the stretch of an Arabic word change it, and the vowel
 * signs of Arabic and Hebrew are mostly left out, as are the dots of the Russian ё.
 */
const UNSEEN =
  /[\p{Default_Ignorable_Code_Point}\u0640\u064b-\u0652\u0670\u0591-\u05bd\u05bf\u05c1\u05c2\u05c7]|(?<=[\u0415\u0435])\u0308/gu;
/**
 * One sign for several letters, or a letter in another shape: Hebrew and Arabic by their place in a word, wide and narrow ones of
 * Chinese, Japanese and Korean, the raised and lowered digits of m² and CO₂, fractions, units such as ℃ and ㎏, and the slanted and
 * bold letters of formulas.
 */
const SHAPED =
  /[\ufb1d-\ufdff\ufe70-\ufefc\uff01-\uffe6²³¹\u2070-\u2089µ…¼-¾\u2100-\u214f\u2150-\u217f\u3300-\u33ff\u{1d400}-\u{1d7ff}]/u;
/** By the one that a keyboard has, signs that look or mean the same. */
const SAME_SIGNS: Record<string, string> = {
  // Also the half rings of transliterated Arabic and Hebrew, and the signs in Hebrew abbreviations.
  "'": '‘’‚‛ʼʾʿʻ\u05f3',
  '"': '“”„‟\u05f4',
  // Those that keep a word together, the dashes that some set between two names or years, and the minus.
  '-': '\u2010\u2011\u2012\u2013\u2014\u2015\u2212',
  // As TeX draws those of addresses and of code.
  '~': '\u02dc\u223c',
  '^': '\u02c6',
  '/': '\u2044\u2215',
  // The last two as TeX draws it.
  '°': 'º˚∘◦',
  // Of formulas.
  Δ: '∆',
  Σ: '∑',
  Π: '∏',
  // Of old British prices, and of Arabic numbers.
  '.': '·⋅∙\u066b',
  // On Arabic and Persian keyboards, where they also part a number's groups.
  ',': '\u060c\u066c',
  ';': '\u061b',
  '?': '\u061f',
  '%': '\u066a',
  '>=': '≥≧⩾',
  '<=': '≤≦⩽',
  x: '×',
  // The same letter as it is written in China and in Japan. Some files don't tell them apart.
  戶: '户戸',
  // Arabic and Persian keyboards write the same two letters by other codes, and old files mix them.
  '\u064a': '\u0649\u06cc',
  '\u0643': '\u06a9',
  // Google's papers tell the one as the other.
  '\u0647': '\u06be',
  // Romanian keyboards write ș and ț with a comma, and most older files with a cedilla.
  '\u0326': '\u0327',
};
const plainSigns = new Map(
  Object.entries(SAME_SIGNS).flatMap(([plain, signs]) => [...signs].map(sign => [sign, plain] as const)),
);
/** Such as Persian and Indian ones, which a keyboard may not have. */
const FOREIGN_FIGURE = /(?![0-9\u{10000}-\u{10ffff}])\p{Nd}/gu;
const LETTERS_CACHED = 20_000;
const foldedLetters = new Map<string, string>();

/** Each run of white space becomes one blank, and one at the start disappears. */
export function fold(letters: string[], caseSensitive: boolean): FoldedText {
  let text = '';
  const from: number[] = [];
  let followsSpace = true;
  letters.forEach((letter, position) => {
    const isSpace = SPACE.test(letter);
    if (isSpace && followsSpace) return;
    const folded = isSpace ? ' ' : caseSensitive ? exact(letter) : foldLetter(letter);
    if (!folded) return;
    text += folded;
    while (from.length < text.length) from.push(position);
    followsSpace = isSpace;
  });
  return { text, from };
}

export function foldQuery(query: string, caseSensitive: boolean): string {
  return fold([...query], caseSensitive).text.replace(/ $/, '');
}

function exact(letter: string): string {
  if (isAscii(letter)) return letter;
  const decomposed = withoutRadicals(letter).normalize(SHAPED.test(letter) ? 'NFKD' : 'NFD');
  return Array.from(decomposed.replace(UNSEEN, ''), plainSign).join('');
}

const isAscii = (sign: string) => sign.length === 1 && sign < '\x80';

/** What a keyboard has for it. */
export function plainSign(sign: string): string {
  if (isAscii(sign)) return sign;
  let plain = plainSigns.get(sign);
  if (plain === undefined) plainSigns.set(sign, (plain = withPlainFigures(sign)));
  return plain;
}

/** Every unit keeps its place. */
export const withPlainFigures = (text: string) => text.replace(FOREIGN_FIGURE, valueOf);

/** Each script has its ten side by side, from the zero on. */
function valueOf(figure: string): string {
  const code = figure.charCodeAt(0);
  let zero = code;
  while (/\p{Nd}/u.test(String.fromCharCode(zero - 1))) zero--;
  return String((code - zero) % 10);
}

/** The way over upper case dissolves ligatures and evens out the final sigma. */
function foldLetter(letter: string): string {
  const cached = foldedLetters.get(letter);
  if (cached !== undefined) return cached;
  // Some signs have a capital within, such as ℃.
  const decomposed = exact(letter.toUpperCase().toLowerCase().replaceAll('ß', 'ss')).toLowerCase();
  const folded = decomposed.startsWith('i') ? decomposed.replace(DOT_ABOVE, '') : decomposed;
  if (foldedLetters.size < LETTERS_CACHED) foldedLetters.set(letter, folded);
  return folded;
}
