// What a line's letters tell of the sentence that it belongs to.
import { WITHOUT_BLANKS } from '../base/scripts';

export const ENDS_SENTENCE = /[\p{Sentence_Terminal}:;\u2026\uff1a][\p{Pf}\p{Pe}"']*\s*$/u;
/** Most writing systems have no capitals: there, any letter may begin one. */
export const BEGINS_SENTENCE = /^\s*["'\u201c\u201e\u00ab\u2018(\u300c\u2014\u2013-]*[\p{Lu}\p{Lt}\p{Lo}\p{N}]/u;
export const BEGINS_SMALL = /^\s*\p{Ll}{2}/u;
export const WORDS_OF_PROSE = 5;
const UNSPACED_LETTERS = new RegExp(WITHOUT_BLANKS, 'gu');

/** With the signs above, below and beside them, which in Indian scripts are nearly as many. */
export const isMostlyLetters = (text: string) =>
  (text.match(/[\p{L}\p{M}]/gu)?.length ?? 0) >= 0.6 * text.replace(/\s/g, '').length;

/** No row of dots, no line of a table of contents, no figures. */
export const isProse = (text: string) => isMostlyLetters(text) && !/(\.\s?){4}|\u2026{2}|\s\d{1,4}\s*$/.test(text);

/** Chinese, Japanese and Thai words have some two letters or more, and no blanks between them. */
const wordsOf = (text: string) => Math.max(text.trim().split(/\s+/).length, (text.match(UNSPACED_LETTERS)?.length ?? 0) / 2);

export const isRunningText = ({ text }: { text: string }) => isProse(text) && wordsOf(text) >= WORDS_OF_PROSE;

/** As in "on 27 / February 2026", and "543 U.S. 220 / (2005)": no page's number, and no new sentence. */
export const isDateDivided = ({ text: above }: { text: string }, { text: below }: { text: string }) =>
  (/\p{L}\s+\d{1,2}\s*$/u.test(above) && /^\s*\p{Lu}\p{L}{2,}\.?,?\s+(19|20)\d\d\b/u.test(below)) ||
  (/\p{L}\.?\s+\d{1,4}\s*$/u.test(above) && /^\s*\((\p{Lu}[\p{L}\p{N}.\s]*)?(1[789]|20)\d\d\)/u.test(below));
