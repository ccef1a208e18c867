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
  {
    why: 'empty cells of a table',
    lines: [
      ...[at('May', 100, 20), at('June', 200, 20)],
      ...[at('Rent', 0, 34), at('900', 105, 34), at('910', 205, 34)],
      ...[at('Heating', 0, 48), at('80', 210, 48)],
      at('(oil)', 0, 60),
      ...[at('Total of all that is paid', 0, 74), at('990', 205, 74)],
      ...[at('Water', 0, 88), at('20', 110, 88), at('21', 210, 88)],
      at('Paid to the landlord on the first of each month.', 0, 110),
      ...[at('Name', 0, 130), at('Place', 200, 130)],
    ],
    text: '\tMay\tJune\nRent\t900\t910\nHeating\t\t80\n(oil)\nTotal of all that is paid\t\t990\nWater\t20\t21\nPaid to the landlord on the first of each month.\nName\tPlace',
  },
])('$why', ({ lines, text }) => expect(copiedText(lines)).toBe(text));
