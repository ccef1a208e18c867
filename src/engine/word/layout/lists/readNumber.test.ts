/*
 * Pins down which openings of a text readNumber takes for a list number, with the value and format
 * it gives them, and which it leaves as plain words, amounts or initials.
 */
import { expect, test } from 'vitest';
import { readNumber } from './readNumber';

test.each([
  ['1. Intro', { value: 1, format: 'decimal', pattern: '%1.', text: '1.', length: 3 }],
  ['1.Intro', { value: 1, length: 2 }],
  ['١٢) نص', { value: 12, format: 'decimal', pattern: '%1)' }],
  ['(xiv) Scope', { value: 14, format: 'lowerRoman', pattern: '(%1)' }],
  ['IV. Scope', { value: 4, format: 'upperRoman' }],
  ['i. Scope', { value: 1, format: 'lowerRoman', alt: { value: 9, format: 'lowerLetter' } }],
  ['c) Notes', { value: 3, format: 'lowerLetter', alt: { value: 100, format: 'lowerRoman' } }],
])('%s', (text, reading) => {
  // toMatchObject compares just the fields that a row names, so a row without alt doesn't claim
  // that there is none.
  expect(readNumber(text)).toMatchObject(reading);
});

test.each(['1.intro', '1.5 metres', '1000. Items', '(ic) no', 'iiii. no', 'A.Smith'])('%s holds no number', text => {
  expect(readNumber(text)).toBeUndefined();
});
