// What goes into a field that takes only so many letters. Left to the browser, the last ones would vanish without a word.
import { UNSEEN_LETTER } from '../../../../shared/standardLetters';

const EACH_UNSEEN_LETTER = new RegExp(UNSEEN_LETTER, 'gu');
/** Many forms give a social security number nine places, and people write it in eleven. */
const FEWEST_JOINED = 6;
/** Nothing but groups of digits, the first of them perhaps in brackets, as in a telephone number. An amount keeps its points. */
const GROUPS = /^(?:\(\d+\)|\d+)(?:[\s/\p{Pd}]+\d+)+[\s/\p{Pd}]*$/u;
/** Without what stands between, 1/12/2024 would be another day. */
const DATE_WITHOUT_ZEROS = /^(?:\d\D\d\d?|\d\d\D\d)\D/;
/** Without its minus, 12 500- would be a gain. */
const LOSS = /^\d+(?:\s\d+)+\s*\p{Pd}$/u;

/** Without the marks that a copied telephone number brings along, and with one letter for a Mac's "o" and its accent. */
const inFewestLetters = (text: string) => text.normalize().replace(EACH_UNSEEN_LETTER, '');

export interface Typed {
  text: string;
  /** Where the last letter was entered. */
  caret: number;
}

/** Joins a number's digits where only so it fits. Else the letters that were entered last are refused. */
export function fitLetters(typed: Typed, most: number): Typed & { isCut: boolean } {
  if (!most || [...typed.text].length <= most) return { ...typed, isCut: false };
  const [text, caret] = [inFewestLetters(typed.text), inFewestLetters(typed.text.slice(0, typed.caret)).length];
  const excess = [...text].length - most;
  if (excess <= 0) return { text, caret, isCut: false };
  const digitsOf = (part: string) => part.replace(/\D+/g, '');
  const isNumber = most >= FEWEST_JOINED && GROUPS.test(text) && ![DATE_WITHOUT_ZEROS, LOSS].some(other => other.test(text));
  if (isNumber && digitsOf(text).length <= most)
    return { text: digitsOf(text), caret: digitsOf(text.slice(0, caret)).length, isCut: false };
  const before = [...text.slice(0, caret)].slice(0, -excess).join('');
  return { text: [...before, ...text.slice(caret)].slice(0, most).join(''), caret: before.length, isCut: true };
}
