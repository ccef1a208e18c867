import { expect, test } from 'vitest';
import { countRows, fittingSize } from './fieldTextSize';

test.each([
  { why: 'an amount is not cut in two', text: 'of 1,185,000.00', rows: Infinity },
  { why: 'the number of a shipment may be', text: '003404341234567890123456', rows: 3 },
  { why: 'dots behind a digit are no part of it', text: '1...............', rows: 2 },
])('in rows of nine letters, $why', ({ text, rows }) => {
  expect(countRows(text, part => part.length <= 9)).toBe(rows);
});

test.each([
  { words: 2, size: 12 },
  { words: 80, size: 9 },
  { words: 1800, size: 4 },
])('$words words are set in $size points', ({ words, size }) => {
  const field = { fontSize: 0, multiline: true, align: 0, comb: false, maxLen: 0, password: false } as const;
  const room = { width: 200, height: 100, border: 0, edge: 0 };
  expect(fittingSize('word '.repeat(words), field, room, (part, at) => (part.length * at) / 2).size).toBe(size);
});
