import { expect, test } from 'vitest';
import { parsePdfDate } from './pdfDate';

test.each([
  ["D:20240305141500+01'00'", '2024-03-05T13:15:00.000Z'],
  ["D:20240305141500-03'30", '2024-03-05T17:45:00.000Z'],
  ["D:20240305141500Z00'00' and more", '2024-03-05T14:15:00.000Z'],
  ['20240305141500', '2024-03-05T14:15:00.000Z'],
  ['D:2024', '2024-01-01T00:00:00.000Z'],
  ['D:202413', null],
  ['D:20230229', null],
  ['D:2024030525', null],
  ['yesterday', null],
  ['', null],
])('"%s" is %s', (text, time) => {
  expect(parsePdfDate(text)).toBe(time);
});
