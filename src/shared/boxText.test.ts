import { expect, test } from 'vitest';
import { countRows, fittingSize, wrapLine } from './boxText';

test.each([
  { line: 'one two three', rows: ['one two', 'three'] },
  { line: 'one  two', rows: ['one  two'] },
  { line: 'well-known facts', rows: ['well-', 'known', 'facts'] },
  { line: 'a incomprehensible b', rows: ['a', 'incompreh', 'ensible b'] },
  { line: '東京都千代田区丸の内一', rows: ['東京都千代田区丸の', '内一'] },
  { line: 'ที่อยู่ปัจจุบัน', rows: ['ที่อยู่', 'ปัจจุบัน'] },
  { line: '', rows: [''] },
])('"$line" is wrapped at nine letters', ({ line, rows }) => {
  expect(wrapLine(line, part => [...part].length <= 9)).toEqual(rows);
});

test.each([
  { why: 'an amount is not cut in two', text: 'of 1,185,000.00', rows: Infinity },
  { why: 'the number of a shipment may be', text: '003404341234567890123456', rows: 3 },
  { why: 'dots behind a digit are no part of it', text: '1...............', rows: 2 },
])('in rows of nine letters, $why', ({ text, rows }) => {
  expect(countRows(text, part => part.length <= 9)).toBe(rows);
});

test('a letter that is wider than the box has a row of its own', () => {
  expect(wrapLine('abc', () => false)).toEqual(['a', 'b', 'c']);
});

test.each([
  { letters: 10, size: 12 },
  { letters: 400, size: 9 },
  { letters: 9000, size: 4 },
])('$letters letters are set in $size points', ({ letters, size }) => {
  // Each as wide as half the size, in a field of 200 by 100 points.
  expect(fittingSize(100, candidate => Math.ceil((letters * candidate) / 2 / 200))).toBe(size);
});
