import { expect, test } from 'vitest';
import { textLineAt as at } from '../../../test/support/fixtures/textLineAt';
import { readingOrder } from './readingOrder';
import { rowPlace } from './tableCells';

const texts = (words: string[], x: number, y: number) => words.map((text, line) => at(text, x, y + 12 * line));

test.each([
  {
    why: 'a menu whose dishes and prices are drawn in any order',
    lines: [
      ...[at('5.00', 200, 70), at('with bread', 0, 82), at('7.00', 200, 20), at('Soup', 0, 70)],
      ...[at('Tuesday', 0, 50), at('Fish', 0, 20), at('with rice', 0, 32), at('Monday', 0, 0)],
    ],
    read: 'Monday Fish 7.00 with rice Tuesday Soup 5.00 with bread',
  },
  {
    why: 'a form whose labels are drawn column by column, and its sentences last',
    lines: [
      ...[at('Arm:', 0, 60), at('Leg:', 0, 40), at('pain', 60, 60), at('pain', 60, 40), at('swelling', 120, 40)],
      ...[at('itching', 120, 60), at('Tick all', 0, 80), at('that applies', 0, 92), at('Name', 0, 20), at('Clinic', 0, 0)],
      at('Visit', 0, -20),
    ],
    read: 'Visit Clinic Name Leg: pain swelling Arm: pain itching Tick all that applies',
  },
  {
    why: 'columns of text stay as they are drawn',
    lines: [
      ...texts(['after the meal she went', 'out to see the long', 'road to the old mill'], 200, 0),
      ...texts(['in the spring he came', 'back to the small house', 'at the end of town'], 0, 0),
      ...[at('4', 0, 120), at('3', 0, 100), at('2', 0, 80), at('1', 0, 60), at('0', 0, 50)],
    ],
  },
  {
    why: 'as do formulas',
    lines: ['d = 4', 'c = 3', 'b = 2', 'a = 1', 'as follows'].map((text, line) => at(text, 0, 100 - 20 * line)),
  },
  {
    why: 'and what is drawn as it is read, but for a few lines',
    lines: [at('page 2', 0, 0), ...texts(['one', 'two', 'three', 'four', 'five'], 0, 40), at('header', 0, -12)],
  },
])('$why', ({ lines, read }) => {
  const order = readingOrder(lines.map(rowPlace));
  expect(order?.map(line => lines[line]!.text).join(' ')).toBe(read);
});
