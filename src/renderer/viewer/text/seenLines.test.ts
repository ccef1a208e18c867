/*
 * Checks the order in which seenLines puts the lines of a page, against small pages written out by
 * hand. Each case lists lines in the order in which they are drawn, with their places, and the
 * sentence that should come out when they are read as seen. The lines go through rowPlace first,
 * as seenLines works on places with words and not on raw text lines. Only the order is compared;
 * the tables that seenLines also returns are left aside.
 */
import { expect, test } from 'vitest';
import { textLineAt as at } from '../../../../test/support/fixtures/textLineAt';
import { rowPlace } from '../../../shared/text/tableCells';
import { seenLines } from './seenLines';

// The order within each array is the drawing order and so part of the input: moving an entry
// changes the case, while the inner spreads only group lines for the eye. The last number of a
// line grows down the page. In the first case Anna stands at 36, level with the last line of her
// address, which starts at 12, and must still be heard before it. In the last case the column runs
// at 4, 15, 26, 37 and 48 beside rows at 0, 12 and 24, yet follows the whole table.
test.each([
  {
    why: 'entries of several lines, which a spreadsheet draws last, in their rows',
    lines: [
      ...[at('Name', 0, 0), at('Address', 80, 0), at('Task', 200, 0), at('Day', 320, 0)],
      ...[at('Anna', 0, 36), at('Monday', 320, 36)],
      ...[at('Ben', 0, 48), at('York', 80, 48), at('Cook', 200, 48), at('Friday', 320, 48)],
      ...[at('12 Long Lane, ', 80, 12), at('Upper Hamlet, ', 80, 24), at('Oxford', 80, 36)],
      ...[at('Write to ', 200, 24), at('all guests', 200, 36)],
    ],
    seen: 'Name Address Task Day Anna 12 Long Lane, Upper Hamlet, Oxford Write to all guests Monday Ben York Cook Friday',
  },
  {
    why: 'all of a page that is drawn in any order',
    lines: [at('Sum', 0, 96), at('Day', 0, 72), at('Street', 0, 48), at('Town', 80, 48), at('Name', 0, 24), at('Form 8', 0, 0)],
    seen: 'Form 8 Name Street Town Day Sum',
  },
  {
    why: 'a table that is drawn from its foot up, but not the text around it',
    lines: [
      at('for our guests', 0, 0),
      ...[at('9.00', 200, 48), at('Lamp', 0, 48)],
      ...[at('80.00', 200, 34), at('Bench', 0, 34)],
      ...[at('Price', 200, 20), at('Item', 0, 20)],
      at('with thanks', 0, 90),
    ],
    seen: 'for our guests Item Price Bench 80.00 Lamp 9.00 with thanks',
  },
  {
    why: 'entries of several lines as they are drawn, one after the other',
    lines: [
      ...[at('Item', 0, 0), at('Colour', 100, 0), at('Price', 200, 0)],
      ...[at('Oak bench', 0, 20), at('for the garden', 0, 32), at('green', 100, 20), at('80', 200, 20)],
      ...[at('Lamp', 0, 52), at('white', 100, 52), at('9', 200, 52)],
    ],
    seen: 'Item Colour Price Oak bench for the garden green 80 Lamp white 9',
  },
  {
    why: 'entries of several lines beside each other, none of them torn by one that stands level with their middle',
    lines: [
      ...[at('Name', 0, 0), at('Address', 80, 0), at('Task', 200, 0), at('Hours', 320, 0)],
      ...[
        at('Ann', 0, 26),
        at('Long Lane', 80, 20),
        at('in Oxford', 80, 32),
        at('Paint the', 200, 20),
        at('old wall', 200, 32),
        at('7', 320, 20),
      ],
      ...[
        at('Ben', 0, 58),
        at('High Street', 80, 52),
        at('in York', 80, 64),
        at('Repair the', 200, 52),
        at('roof', 200, 64),
        at('9', 320, 52),
      ],
    ],
    seen: 'Name Address Task Hours Ann Long Lane in Oxford Paint the old wall 7 Ben High Street in York Repair the roof 9',
  },
  {
    why: 'the captions of a form, which are drawn last, within its text, and not that behind what follows it',
    lines: [
      ...[
        at('The name of the child will be', 0, 0),
        at('.', 300, 0),
        at('The names of the parents are', 0, 30),
        at('.', 300, 30),
      ],
      ...[at('I request that the court', 0, 90), at('conducts a hearing', 0, 102)],
      ...[at('First', 160, 12), at('Middle', 220, 12), at('Last', 280, 12)],
      ...[at('First', 160, 42), at('Middle', 220, 42), at('Last', 280, 42)],
    ],
    seen: 'The name of the child will be . First Middle Last The names of the parents are . First Middle Last I request that the court conducts a hearing',
  },
  {
    why: 'a column of text that goes on beside and below a table, after it',
    lines: [
      ...[at('Item', 0, 0), at('Price', 60, 0), at('Lamp', 0, 12), at('9.00', 60, 12), at('Bench', 0, 24), at('8.00', 60, 24)],
      ...['We bought', 'all this for', 'the garden', 'and for the', 'house'].map((text, row) => at(text, 120, 4 + 11 * row)),
    ],
    seen: 'Item Price Lamp 9.00 Bench 8.00 We bought all this for the garden and for the house',
  },
])('one sees $why', ({ lines, seen }) => {
  // The order holds indices into the array passed in, and map keeps these the same for lines and
  // their places. For the page drawn in any order it is 5, 4, 2, 3, 1, 0.
  const { order } = seenLines(lines.map(rowPlace));
  // Trimming keeps texts that end in a space, such as those of the long address, from giving two
  // spaces when joined. A line lost or given twice fails here too.
  expect(order.map(line => lines[line]!.text.trim()).join(' ')).toBe(seen);
});
