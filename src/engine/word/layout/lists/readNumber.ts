// Reads the number with which a list item begins.
import type { ListMarker } from '../../../../shared/word/pageLayout';
import { DIGIT, toNumber } from '../../measures/texts';

type Count = Required<Pick<ListMarker, 'value' | 'format'>> & Pick<ListMarker, 'alt'>;

export interface NumberReading extends Count {
  pattern: string;
  /** As it is written. */
  text: string;
  /** With the white space behind it. */
  length: number;
}

/** From i to cccxcix. */
const ROMAN = /^(?=.)c{0,3}(xc|xl|l?x{0,3})(ix|iv|v?i{0,3})$/;
const ROMAN_DIGITS: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100 };

/** Google Docs sets an unseen sign there, too. */
const SPACE = '[\\s\\u200b]+';
const THEN_SPACE = `(?:${SPACE}|$)`;
const closed = (number: string, then = THEN_SPACE) => new RegExp(`^(${number})[.)]${then}`, 'u');
/**
 * The capital is looked at but not consumed, so "1.Intro" has length 2 and its text keeps the "I".
 * Without this condition "1.5 metres" would start with a number.
 */
const glued = (number: string) => closed(number, '(?=\\p{Lu})');
const bracketed = (number: string) => new RegExp(`^\\((${number})\\)${THEN_SPACE}`, 'u');

/**
 * Tried from the top; the first form that matches and whose reader gives a count wins. A reader
 * may still refuse what its pattern let through, as roman does with "ic".
 */
const FORMS: [RegExp, (number: string) => Count | undefined][] = [
  [closed(`${DIGIT}{1,3}`), decimal],
  [glued('\\d{1,3}'), decimal],
  [bracketed(`${DIGIT}{1,3}`), decimal],
  [bracketed('[ivxlc]{2,6}|[IVXLC]{2,6}'), roman],
  [closed('[ivxlc]{2,6}|[IVXLC]{2,6}'), roman],
  [glued('[ivxlc]{2,6}'), roman],
  [bracketed('[a-zA-Z]'), letterOrRoman],
  [closed('[a-zA-Z]'), letterOrRoman],
];

export function readNumber(text: string): NumberReading | undefined {
  for (const [form, read] of FORMS) {
    // A form that doesn't match leaves number undefined, and the loop goes on to the next one.
    const [whole = '', number] = form.exec(text) ?? [];
    const count = number && read(number);
    // The sign loses its white space, but length is taken from the whole match: "1. Intro" gives
    // the text "1." and length 3, which is where the item's words begin.
    const sign = whole.replace(new RegExp(SPACE, 'g'), '');
    if (count) return { ...count, pattern: sign.replace(number, '%1'), text: sign, length: whole.length };
  }
}

function decimal(digits: string): Count {
  return { value: toNumber(digits), format: 'decimal' };
}

/**
 * Answers undefined for letters in an order that makes no numeral, such as "iiii". The patterns in
 * FORMS check the letters alone, not their order.
 */
function roman(letters: string): Count | undefined {
  const lower = letters.toLowerCase();
  if (!ROMAN.test(lower)) return undefined;
  const worths = [...lower].map(letter => ROMAN_DIGITS[letter]!);
  // A letter worth less than the next one is subtracted: "xiv" is 10 - 1 + 5 = 14. The last has 0
  // behind it, so it is added.
  const value = worths.reduce((total, worth, index) => total + (worth < (worths[index + 1] ?? 0) ? -worth : worth), 0);
  return { value, format: letters === lower ? 'lowerRoman' : 'upperRoman' };
}

/** Of two readings, the smaller comes first. */
function letterOrRoman(letter: string): Count {
  const lower = letter.toLowerCase();
  const asLetter: Count = { value: lower.charCodeAt(0) - 96, format: letter === lower ? 'lowerLetter' : 'upperLetter' };
  const asRoman = roman(letter);
  if (!asRoman) return asLetter;
  // "i" is 1 as a numeral and 9 as a letter, so the numeral leads and the letter becomes alt; "c"
  // is 3 as a letter and 100 as a numeral, so the letter leads.
  return asRoman.value < asLetter.value ? { ...asRoman, alt: asLetter } : { ...asLetter, alt: asRoman };
}
