import { expect, test } from 'vitest';
import { fitLetters } from './fitLetters';

/** The caret stands at "|", or at the end. */
test.each([
  ['123-45-6789', 9, '123456789|', false],
  ['123 45 6|789', 9, '123456|789', false],
  ['(555) 123\u20134567', 10, '5551234567|', false],
  ['12/31/2024', 8, '12312024|', false],
  ['123-45-6789', 11, '123-45-6789|', false],
  ['123-45-67890', 9, '123-45-67|', true],
  ['1/12/2024', 8, '1/12/202|', true],
  ['4 5th Ave', 8, '4 5th Av|', true],
  ['(1 350)', 6, '(1 350|', true],
  ['12-34', 4, '12-3|', true],
  ['Lonx|don', 6, 'Lon|don', true],
  ['Łódź😀😀', 5, 'Łódź😀|', true],
  ['Jo\u0308rg', 4, 'Jörg|', false],
  ['\u202a(555) 123-4567\u202c', 10, '5551234567|', false],
  ['12 500-', 6, '12 500|', true],
  ['any length', 0, 'any length|', false],
])('%s in %d places', (typed, most, shown, isCut) => {
  const caret = typed.includes('|') ? typed.indexOf('|') : typed.length;
  const fitted = fitLetters({ text: typed.replace('|', ''), caret }, most);
  const marked = `${fitted.text.slice(0, fitted.caret)}|${fitted.text.slice(fitted.caret)}`;
  expect([marked, fitted.isCut]).toEqual([shown, isCut]);
});
