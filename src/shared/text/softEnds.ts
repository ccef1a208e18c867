// How the text editor and the engine speak of the ends of a paragraph's old lines.

import { UNSPACED } from './unspacedWords';

/**
 * Stands in the editor's text where an old line ended only because it was full: words may flow on over it, while "\n" stays.
 * It is one unit long, so that carets keep their place. It never goes further than the editor and its calls to the engine:
 * in stored and copied text it is a blank, or nothing where no blank belongs.
 */
export const SOFT_END = '\u2028';

/** Chinese and Japanese letters and signs, between which no blank stands. Korean has blanks between its words. */
export const IDEOGRAPH = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u30ff\uff00-\uffef]/u;
/** Right behind a word, it joins that to the next: as in "1914–18", "and/or", "Smith-Jones" and an address. */
export const JOINS_WORDS = /[-\u00ad\u2010\u2013\u2014/]$/;

/** Ends in a hyphen of a web or mail address, which is its own also where a line ends. */
export const HYPHEN_OF_ADDRESS = /(?:\/\/|www\.|@)(?:\S|(?<=[-/])\u2028)*[-\u2010]$/i;

/** What follows a hyphen that leaves its word open, as in "Vor- und Nachteile". None of it ends words, as in "debt-or" and "there-of". */
export const SECOND_PARTS = 'and|und|oder|bis|sowie|ou|og|och|[yoei]';
export const OPENS_SECOND = new RegExp(`^(?:${SECOND_PARTS})\\s`);
const LEAVES_WORD_OPEN = new RegExp(`(?<=[\\p{L}\\p{N}][-\\u2010])\\u2028(?=(?:${SECOND_PARTS})\\s)`, 'gu');

/** The ends of old lines between two letters of one such kind are no blanks. */
const between = ({ source }: RegExp) => `(?<=${source})\\u2028(?=${source})`;
const DIVIDES_WORD = /(?<=\p{L})[-\u00ad\u2010]\u2028(?=\p{Ll})/gu;
const IS_NOTHING = new RegExp(
  `(?<=[ \\u200b]|\\u2028|\\S[-\\u00ad\\u2010\\u2013\\u2014/])\\u2028|\\u2028(?= )|${between(IDEOGRAPH)}|${between(UNSPACED)}`,
  'gu',
);

const joinedBy = (inWord: string, between: string) => (text: string) =>
  text
    .replace(LEAVES_WORD_OPEN, ' ')
    .replace(DIVIDES_WORD, (end, at: number, whole: string) => {
      // No address holds a blank, and a long text has many ends.
      const word = whole.slice(whole.lastIndexOf(' ', at) + 1, at + 1);
      return HYPHEN_OF_ADDRESS.test(word) ? end : inWord;
    })
    .replace(IS_NOTHING, between)
    .replaceAll(SOFT_END, ' ');

/** As it reads when its lines have become one. */
export const withoutSoftEnds = joinedBy('', '');
/** The same, but unit for unit: what isn't seen has no width. */
export const asOneLine = joinedBy('\u2060\u2060', '\u200b');
