import { expect, test } from 'vitest';
import { copiedText, type CopiedLine } from './copiedText';

const at = (text: string, start: number, baseline: number): CopiedLine => ({
  text,
  place: { direction: [1, 0], baseline, start, end: start + 6 * text.length, size: 10 },
});

test.each([
  {
    why: 'rows of a table',
    lines: [at('Rent', 0, 20), at('900', 100, 20), at('Heating', 0, 34), at('80', 100, 34)],
    text: 'Rent\t900\nHeating\t80',
  },
  { why: 'cells from the right', lines: [at('ab', 100, 20), at('12', 0, 20)], text: 'ab\t12' },
  { why: 'lines of two columns', lines: [at('one', 0, 20), at('two', 0, 34), at('three', 100, 20)], text: 'one\ntwo\nthree' },
  { why: 'letters printed over others', lines: [at('draft', 0, 20), at('copy', 10, 20)], text: 'draft\ncopy' },
])('$why', ({ lines, text }) => expect(copiedText(lines)).toBe(text));
