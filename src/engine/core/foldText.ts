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
 * Hebrew and Arabic letters by their shape in a word, the wide and narrow ones of Chinese, Japanese and Korean, and the raised and lowered
 * digits of m² and CO₂.
 */
const SHAPED =
  /[\ufb1d-\ufdff\ufe70-\ufefc\uff01-\uffe6²³¹\u2070-\u2089µ…¼-¾\u2100-\u214f\u2150-\u217f\u3300-\u33ff\u{1d400}-\u{1d7ff}]/u;
/** Persian, Arabic and Indian figures, which a keyboard may not have. */
const FOREIGN_DIGIT = /[\u0660-\u0669\u06f0-\u06f9\u0966-\u096f\u09e6-\u09ef\u0e50-\u0e59]/g;
const zeroOf = (digit: string) => [0x660, 0x6f0, 0x966, 0x9e6, 0xe50].findLast(zero => zero <= digit.codePointAt(0)!)!;
/** An ordinal sign, a ring and an operator that are set for the sign of degrees. */
const DEGREE = /[º˚∘]/;
/** With the half rings of transliterated Arabic, Hebrew and Ethiopic. */
const SINGLE_QUOTE = /[‘’‚‛ʼʾʿʻ]/;
const DOUBLE_QUOTE = /[“”„‟]/;
/** Those that keep a word together, and the dashes that some set between two names or years. */
const HYPHEN = /[\u2010-\u2015\u2212]/;
/** TeX draws those of addresses and of code as an accent or a sign of mathematics. */
const TILDE = /[\u02dc\u223c]/;
const CARET = /\u02c6/;
/** The same letter as it is written in China and in Japan. Some files don't tell them apart. */
const DOOR = /[户戸]/;
/** Arabic and Persian keyboards write the same two letters by other codes, and old files mix them. */
const YEH = /[\u0649\u06cc]/;
const KEHEH = /\u06a9/;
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

/** A keyboard has one hyphen, only the straight quotation marks, and letters that have no shape yet. */
function exact(letter: string): string {
  const decomposed = withoutRadicals(letter).normalize(SHAPED.test(letter) ? 'NFKD' : 'NFD');
  return decomposed
    .replace(FOREIGN_DIGIT, digit => String((digit.codePointAt(0)! - zeroOf(digit)) % 10))
    .replace(DEGREE, '°')
    .replace('\u2044', '/')
    .replace('≥', '>=')
    .replace('≤', '<=')
    .replace(DOOR, '戶')
    .replace(UNSEEN, '')
    .replace(SINGLE_QUOTE, "'")
    .replace(DOUBLE_QUOTE, '"')
    .replace(HYPHEN, '-')
    .replace(TILDE, '~')
    .replace(CARET, '^')
    .replace(YEH, '\u064a')
    .replace(KEHEH, '\u0643');
}

/** The way over upper case dissolves ligatures and evens out the final sigma. */
function foldLetter(letter: string): string {
  const cached = foldedLetters.get(letter);
  if (cached !== undefined) return cached;
  const decomposed = exact(letter.toUpperCase().toLowerCase().replaceAll('ß', 'ss')).toLowerCase(); // ℃ has a capital within
  const folded = decomposed.startsWith('i') ? decomposed.replace(DOT_ABOVE, '') : decomposed;
  if (foldedLetters.size < LETTERS_CACHED) foldedLetters.set(letter, folded);
  return folded;
}
