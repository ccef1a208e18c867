import { expect, test } from 'vitest';
import { textLineAt as at } from '../../../../test/support/fixtures/textLineAt';
import type { TextLine } from '../../../shared/operations/core';
import { rowPlace } from '../../../shared/text/tableCells';
import { seenLines } from './seenLines';

/** A row for each table: "Item/Price; Chairs/12". A head is in capitals. */
const heard = (lines: TextLine[]) =>
  seenLines(lines.map(rowPlace)).tables.map(({ rows, hasHead }) =>
    rows
      .map(cells => cells.map(cell => cell.lines.map(line => lines[line]!.text).join(' ')).join('/'))
      .map((row, index) => (hasHead && !index ? row.toUpperCase() : row))
      .join('; '),
  );

test.each([
  {
    why: 'a table between its caption and the text below, with an empty cell and a sum across two columns',
    lines: [
      at('What was ordered for the office:', 0, 20),
      ...[at('Item', 0, 34), at('Colour', 100, 34), at('2026', 212, 34)],
      ...[at('Chairs', 0, 48), at('black', 100, 48), at('215', 212, 48)],
      ...[at('Lamp', 0, 62), at('39', 218, 62)],
      ...[at('Sum without the tax', 0, 76), at('254', 212, 76)],
      at('All of it comes within four weeks, and old furniture is taken away.', 0, 100),
    ],
    tables: ['ITEM/COLOUR/2026; Chairs/black/215; Lamp//39; Sum without the tax/254'],
  },
  {
    why: 'an entry of two lines is one, as it is copied',
    lines: [
      ...[at('Item', 0, 0), at('Colour', 100, 0), at('Price', 200, 0)],
      ...[at('Oak bench', 0, 20), at('for the garden', 0, 32), at('green', 100, 20), at('80', 200, 20)],
      ...[at('Lamp', 0, 52), at('white', 100, 52), at('9', 200, 52)],
    ],
    tables: ['ITEM/COLOUR/PRICE; Oak bench for the garden/green/80; Lamp/white/9'],
  },
  {
    why: 'no head, where the first row may be one like the others',
    lines: ['Name', 'Street', 'Place'].flatMap((text, row) => [
      at(text, 0, 20 + 14 * row),
      at(['Ann Miller', 'Mill Lane', 'York'][row]!, 100, 20 + 14 * row),
    ]),
    tables: ['Name/Ann Miller; Street/Mill Lane; Place/York'],
  },
  {
    why: 'numbered lines are no table',
    lines: ['for each key', 'look it up', 'or add it'].flatMap((text, row) => [
      at(`${row + 1}`, 0, 20 + 14 * row),
      at(text, 40, 20 + 14 * row),
    ]),
    tables: [],
  },
])('$why', ({ lines, tables }) => {
  expect(heard(lines)).toEqual(tables);
});
