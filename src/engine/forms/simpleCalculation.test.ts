/*
 * Checks, one function at a time, the way from a calculation script to a shown result: field names
 * are taken out of the call, typed texts become numbers, and the numbers are combined and written
 * in a field's style. Most cases are tables of an input and what it must give. The format script
 * handed along decides how an ambiguous comma or point is read, so the same text appears with
 * several styles. No case depends on another.
 */
import { expect, test } from 'vitest';
import {
  calculate,
  formatNumber,
  haveDecimalCommas,
  inNumberFormat,
  isShareIn,
  parseCalculation,
  toNumber,
} from './simpleCalculation';

/**
 * Without a style the script is empty, so toNumber falls back on its own reading of commas and
 * points.
 */
const format = (style?: number) => (style === undefined ? '' : `AFNumber_Format(2, ${style}, 0, 0, "", true);`);

// The call pattern runs to the last bracket, so "more(" lands inside the list and is refused
// because more than quotes, commas and spaces stand there.
test.each([
  ['new Array("a", "b")', ['a', 'b']],
  [String.raw`['a\'s', " b "]`, ["a's", 'b']],
  ['"a, b"', ['a', 'b']],
  ['names()', undefined],
  ['["a"]); more(["b"]', undefined],
  ['[]', undefined],
  [`["a", 'b]`, undefined],
])('the list %s', (list, fields) => {
  expect(parseCalculation(` AFSimple_Calculate("SUM", ${list});\n`)?.fields).toEqual(fields);
});

// "1,234" is a thousand and more unless style 3 makes the comma a decimal sign. "1.234" is a
// fraction unless style 2 makes the point a group sign.
test.each<[string, number, number?]>([
  ['1.234,56 €', 1234.56],
  ['1,234.56', 1234.56],
  ['12,5', 12.5],
  ['1,234', 1234],
  ['1,234', 1.234, 3],
  ['1,234', 1234, 1],
  ['0,125', 0.125],
  ['1.234', 1.234],
  ['1.234', 1234, 2],
  ['1234.5', 1234.5, 2],
  ['0.125', 0.125],
  ['1.234.567', 1234567],
  ['EUR 100', 100],
  ['\uff11\uff0c\uff12\uff13\uff14\uff0e\uff15\u5186', 1234.5],
  ['\u0661\u066c\u0662\u0663\u0664\u066b\u0665', 1234.5],
  ['\u06f1\u06f2\u06f9', 129],
  ['\u20b9 \u0967\u0968\u096f', 129],
  ['Fr. 100', 100],
  ['(350)', -350],
  ['$ (1,350.50)', -1350.5],
  ['(a) 350', 350],
  ['350,-', 350],
  ['350.25-', -350.25],
  ['\u2212350', -350],
  ['\u2013 \u20ac 350', -350],
  ['EUR -1.350,50', -1350.5],
  ['', 0],
])('"%s" is %d', (text, value, style) => {
  expect(toNumber(text, format(style))).toBe(value);
});

test('a product takes percents for a share, however they are typed', () => {
  const typed = ['19 %', '%19', '\uff11\uff19\uff05', '\u0661\u0669\u066a', '19', '5 % of 19'];
  expect(typed.map(text => isShareIn('PRD', text))).toEqual([true, true, true, true, false, false]);
});

test('another value shows what a comma before three digits means', () => {
  // One telling value is enough. In the last list "1,200" has three digits behind its comma, and
  // "Apt 3,5" starts with letters.
  expect([['12,50 €'], ['1.200,5'], ['1,200', '12.50', 'May 3, 20', 'Apt 3,5', '']].map(haveDecimalCommas)).toEqual([
    true,
    true,
    false,
  ]);
  expect(['1,200', '1.200'].map(text => toNumber(text, '', true))).toEqual([1.2, 1200]);
});

test('results are written in the style of their field', () => {
  expect([0, 1, 2, 3].map(style => formatNumber(1234.5, format(style)))).toEqual(['1,234.50', '1234.50', '1.234,50', '1234,50']);
  // Taxes of 19 %: as numbers, the first two are a little less than 0.475 and 1.045.
  expect([2.5, 5.5, 2.4].map(amount => formatNumber(0.19 * amount, format(0)))).toEqual(['0.48', '1.05', '0.46']);
  expect([formatNumber(-0.001, format(0)), formatNumber(0.1 + 0.2, ''), formatNumber(7, '')]).toEqual(['-0.00', '0.3', '7']);
});

// Digits are kept by the size of the amounts added, not of the sum: 1000.1 and -1000 count as
// 2000.1, which leaves 11 decimals and cuts the binary rest. For zeros the logarithm is minus
// infinity, and the clamp holds the decimals at 100.
test.each([
  [[1000.1, -1000], '0.1'],
  [[0.3, -0.1, -0.2], '0'],
  [[0.1, 0.2], '0.3'],
  [[0.0000005, 1], '1.0000005'],
  [[0, 0], '0'],
])('the sum of %j is %s', (values, sum) => {
  expect(formatNumber(calculate('SUM', values), '')).toBe(sum);
});

test.each<[string, string, string]>([
  ['120', '2, 1, 0, 0, "", false', '120.00'],
  ['1200.5', '2, 0, 0, 0, "", true', '1,200.50'],
  ['1.234', '2, 2, 0, 0, "", true', '1.234,00'],
  ['1200', '0, 0, 0, 0, "$", true', '$1,200'],
  ['12,5', String.raw`2, 3, 0, 0, ' \u20ac', false`, '12,50 €'],
  ['-1200', '2, 0, 2, 0, "$", true', '($1,200.00)'],
  ['-1200', '0, 0, 1, 0, "", true', '-1,200'],
])('%s is shown in the format %s as %s', (typed, format, shown) => {
  expect(inNumberFormat(typed, `AFNumber_Format(${format});`)).toBe(shown);
});

// With no decimals to show, "120.5" and "1.234" would lose digits, and the last number is longer
// than 15 characters.
test('what is no plain amount, or would be rounded, is shown as it was typed', () => {
  const typed = ['120.5', '1.234', '12.31.2025', '021000021', '123-45-6789', '$120', '1,20,30', 'none', '', '12345678901234567'];
  expect(typed.map(text => inNumberFormat(text, 'AFNumber_Format(0, 0, 0, 0, "", true)'))).toEqual(typed);
  expect(inNumberFormat('120', 'if (event.value) AFNumber_Format(2, 0, 0, 0, "", true)')).toBe('120');
});
