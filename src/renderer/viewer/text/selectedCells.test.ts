import { expect, test } from 'vitest';
import { textLineAt as at } from '../../../../test/support/fixtures/textLineAt';
import type { RuledTable } from '../../../shared/operations/core';
import { rowPlace } from '../../../shared/text/tableCells';
import { copiedText } from './copiedText';
import { ruledTables, tablesToCopy } from './ruledCells';
import { besideRow, cellsBetween, linesBetween, tableAcross, takenBetween } from './selectedCells';
import { hitText, placeLine, type Caret } from './textLines';

const TOPS = [10, 24, 50, 64];
const ruled: RuledTable = {
  cells: TOPS.slice(0, -1).flatMap((top, row) =>
    [0, 1, 2].map((col): RuledTable['cells'][0] => {
      return { row, col, rowSpan: 1, colSpan: 1, bbox: [100 * col - 2, top, 100 * col + 98, TOPS[row + 1]!] };
    }),
  ),
};
// Each column is drawn by itself, the last one first.
const lines = [
  ...[at('Price', 200, 20), at('80', 200, 46), at('9', 200, 60)],
  ...[at('Item', 0, 20), at('Garden', 0, 34), at('bench', 0, 46), at('Lamp', 0, 60)],
  ...[at('Colour', 100, 20), at('green', 100, 40), at('white', 100, 60)],
  at('Thank you.', 0, 90),
];
const rows = lines.map(rowPlace);
const tables = ruledTables(rows, [ruled]).map(({ table }) => table);

type End = [text: string, offset: number];

test.each<{ why: string; ends: [End, End]; text: string | undefined }>([
  {
    why: 'two rows',
    ends: [
      ['Garden', 0],
      ['9', 1],
    ],
    text: 'Garden bench\tgreen\t80\nLamp\twhite\t9',
  },
  {
    why: 'and upwards',
    ends: [
      ['9', 0],
      ['bench', 2],
    ],
    text: 'Garden bench\tgreen\t80\nLamp\twhite',
  },
  {
    why: 'from one cell on, up to another',
    ends: [
      ['green', 3],
      ['Lamp', 4],
    ],
    text: '\tgreen\t80\nLamp',
  },
  {
    why: 'none of which no letter was dragged over',
    ends: [
      ['Item', 4],
      ['green', 0],
    ],
    text: '\tColour\tPrice\nGarden bench',
  },
  {
    why: 'within a cell, the letters',
    ends: [
      ['Garden', 2],
      ['bench', 2],
    ],
    text: undefined,
  },
  {
    why: 'beyond the table, the lines as they are drawn',
    ends: [
      ['Lamp', 0],
      ['Thank you.', 3],
    ],
    text: undefined,
  },
])('a drag over a drawn table takes whole cells: $why', ({ ends, text }) => {
  const [from, to] = ends.map(([word, offset]) => ({ line: lines.findIndex(line => line.text === word), offset }));
  const ranges = cellsBetween(tables, [from!, to!]);
  expect(ranges && copiedText(rows, ranges, [ruled])).toBe(text);
});

// prettier-ignore
test.each([
  { why: 'at the lower right corner',       point: [230, 67], means: ['In all', 6] },
  { why: 'below it',                        point: [230, 80], means: ['In all', 6] },
  { why: 'at the upper left corner',        point: [-3, 12],  means: ['Price', 0] },
  { why: 'beside a row that goes so far',   point: [230, 40], means: undefined },
  { why: 'between two rows',                point: [230, 50], means: undefined },
  { why: 'amid the row, in an empty cell',  point: [105, 30], means: undefined },
])('beside a table, its shorter rows are meant too: $why', ({ point, means }) => {
  const bill = [
    ...[at('Price', 200, 14), at('Bench', 0, 30), at('80.00', 200, 30), at('Lamp', 0, 46), at('9.50', 200, 46), at('In all', 0, 66)],
    at('Thank you.', 0, 300),
  ].map(placeLine);
  const place = point as [number, number];
  const tables = tablesToCopy(bill.map(({ row }) => row), []);
  const caret = besideRow(bill, tables, hitText(bill, place)!.caret.line, place);
  expect(caret && [bill[caret.line]!.text, caret.offset]).toEqual(means);
});

test('a drag from a name to a figure takes the rows between, though no line is drawn around them', () => {
  const bill = [
    ...[at('Bench', 0, 14), at('Lamp', 0, 28), at('Rake', 0, 42)],
    ...[at('80.00', 200, 14), at('9.50', 200, 28), at('7.25', 200, 42)],
  ];
  const addresses = [at('Ann Lee', 0, 0), at('1 Elm Road', 0, 14), at('Bob Ray', 200, 0), at('2 Oak Lane', 200, 14)];
  const taken = (own: typeof bill, from: string, to: string) => {
    const places = own.map(rowPlace);
    const line = (text: string) => own.findIndex(other => other.text === text);
    const ends = [
      { line: line(from), offset: 0 },
      { line: line(to), offset: to.length },
    ] as const;
    const ranges = cellsBetween(tablesToCopy(places, []), ends);
    return ranges && copiedText(places, ranges);
  };
  expect(taken(bill, 'Bench', '9.50')).toBe('Bench\t80.00\nLamp\t9.50');
  expect(taken(addresses, 'Ann Lee', '2 Oak Lane')).toBeUndefined();
});

test('a drag over a statement whose columns are drawn one after the other takes its rows, and no columns of text', () => {
  const columns = (...texts: string[][]) =>
    texts.flatMap((column, x) => column.map((text, y) => at(text, 100 * x, 14 * y + (x % 2) * 3)));
  const taken = (own: ReturnType<typeof at>[], from: string, to: string) => {
    const places = own.map(rowPlace);
    const ends = [from, to].map((text, end) => ({
      line: own.findIndex(other => other.text === text),
      offset: end * text.length,
    })) as [Caret, Caret];
    const tables = tablesToCopy(places, []);
    const table = tableAcross(places, tables, ends);
    const ranges = cellsBetween(tables, ends) ?? (table && cellsBetween([table], ends));
    return ranges && copiedText(places, ranges, [], table && [table]);
  };
  const dates = ['1 May', '2 May', '3 May', '4 May'];
  const statement = columns(dates, ['Lamp', 'Rake', 'Soap', 'Bench'], ['9.50 EUR', '7.25 EUR', '2.10 EUR', '80.00 EUR']);
  expect(taken(statement, '2 May', '2.10 EUR')).toBe('2 May\tRake\t7.25 EUR\n3 May\tSoap\t2.10 EUR');
  // The dates and names are read as rows of their own.
  const inBlocks = [0, 1, 2, 3].flatMap(row => [at(dates[row]!, 0, 14 * row), at(`Shop ${'ABCD'[row]}`, 100, 14 * row)]);
  const amounts = ['9.50', '7.25', '2.10', '80.00'].flatMap((text, row) => [at('SG', 200, 14 * row), at(text, 300, 14 * row)]);
  expect(taken([...inBlocks, ...amounts], '2 May', '2.10')).toBe('2 May\tShop B\tSG\t7.25\n3 May\tShop C\tSG\t2.10');
  // From amid a row, and back to what stands before it.
  const places = ['York', 'Oxford', 'Ely', 'Bath'].map((text, row) => at(text, 250, 14 * row));
  const recognised = [...inBlocks, ...places, ...amounts.filter((_, at) => at % 2)];
  expect(taken(recognised, 'Oxford', 'Shop D')).toBe('\t\tOxford\t7.25\n3 May\tShop C\tEly\t2.10\n4 May\tShop D');
  expect(taken(recognised, 'Oxford', 'Bath')).toBeUndefined();
  const text = columns(['The club met', 'in the hall', 'for tea and'], ['cake. It', 'was decided', 'to go home']);
  expect(taken(text, 'The club met', 'to go home')).toBeUndefined();
  const proof = [
    ...['We now take the sum of all that we', 'have found for each of the roots and', 'then divide it by what is left of it'],
    ...['which gives the result that was to be', 'shown, and this is why it always holds.'],
  ].map((line, row) => at(line, 0, 14 * row, 4));
  const formulas = [0, 1, 2, 3].flatMap(row => [at('a + b', 200, 14 * row), at(`(${row + 1})`, 300, 14 * row)]);
  expect(taken([...proof, ...formulas], proof[1]!.text, '(4)')).toBeUndefined();
});

test('the rows of a list are taken from the upper end to the lower one, though the file draws them upwards', () => {
  const menu = [at('Tea 2', 0, 60), at('Milk 1', 0, 40), at('Cake 4', 200, 40), at('Juice 3', 0, 20), at('Cola 2', 0, 0)].map(
    placeLine,
  );
  const taken = (first: [number, number], last: [number, number]) =>
    linesBetween(menu, [
      { line: first[0], offset: first[1] },
      { line: last[0], offset: last[1] },
    ])?.map(({ line, start, end }) => menu[line]!.text.slice(start, end));
  expect(taken([0, 3], [3, 0])).toEqual(['Juice 3', 'Milk 1', 'Tea']);
  // In another column, or in one line.
  expect(taken([0, 3], [2, 0])).toBeUndefined();
  expect(taken([0, 1], [0, 3])).toBeUndefined();
});

test('a drag from a dish down to a price takes the rows between, though the prices are drawn first', () => {
  const menu = [
    at('$9', 200, 60),
    at('$7', 200, 40),
    at('$5', 200, 21),
    at('Tea', 0, 20),
    at('Milk', 0, 40),
    at('Juice', 0, 60),
  ].map(placeLine);
  const ranges = linesBetween(menu, [
    { line: 0, offset: 2 },
    { line: 3, offset: 0 },
  ]);
  expect(ranges?.map(({ line }) => menu[line]!.text).sort()).toEqual(['$5', '$7', '$9', 'Juice', 'Milk', 'Tea']);
});

test('a drag over rows whose cells the file draws in any order takes all that is seen between its ends, and of a text its column', () => {
  const taken = (own: ReturnType<typeof at>[], from: string, to: string) => {
    const placed = own.map(placeLine);
    const places = own.map(rowPlace);
    const ends = [from, to]
      .map((text, end) => ({ line: own.findIndex(other => other.text === text), offset: end * text.length }))
      .sort((a, b) => a.line - b.line) as [Caret, Caret];
    const { ranges, table } = takenBetween(placed, tablesToCopy(places, []), ends, [...own.keys()]);
    return copiedText(places, ranges, [], table && [table]);
  };
  const form = [
    ...[at('Blood:', 0, 14), at('Heart:', 0, 28), at('Other:', 0, 42), at('New', 100, 0)],
    ...[at('Iron', 100, 14), at('Pulse', 100, 28), at('Sugar', 200, 14), at('Echo', 300, 28), at('Salt', 300, 14)],
    at('Rhythm', 200, 28),
  ];
  expect(taken(form, 'Blood:', 'Echo')).toBe('Blood:\tIron\tSugar\tSalt\nHeart:\tPulse\tRhythm\tEcho');
  const menu = [
    ...[at('$9', 300, 0), at('$7', 300, 28), at('with rice', 0, 42), at('Today', 0, -30), at('Soup', 0, 0)],
    ...[at('of leeks', 0, 14), at('Curry', 0, 28), at('Cake', 0, 56), at('$4', 300, 56)],
  ];
  expect(taken(menu, 'Soup', 'Cake')).toBe('Soup\t$9\nof leeks\nCurry\t$7\nwith rice\nCake');
  const beside = [at('Tea', 400, 0), at('$2', 500, 0), at('Milk', 400, 28), at('$1', 500, 28)];
  expect(taken([...menu, ...beside], 'Soup', 'Cake')).toBe('Soup\t$9\nof leeks\nCurry\t$7\nwith rice\nCake');
  const sums = [
    ...[at('Total', 0, 47), at('Rate', 0, 0), at('Net', 100, 0), at('Gross', 400, 0), at('20%', 0, 19), at('600 EUR', 400, 19)],
    ...[at('100 EUR', 200, 19), at('500 EUR', 100, 19), at('502 EUR', 100, 47), at('102 EUR', 200, 47), at('602 EUR', 400, 47)],
    ...[at('VAT', 200, 0), at('26 Ft', 300, 19), at('27 Ft', 300, 47), at('in Ft', 300, 0)],
  ];
  expect(taken(sums, 'Rate', '602 EUR')).toBe(
    'Rate\tNet\tVAT\tin Ft\tGross\n20%\t500 EUR\t100 EUR\t26 Ft\t600 EUR\nTotal\t502 EUR\t102 EUR\t27 Ft\t602 EUR',
  );
  const text = [
    ...['The club met', 'in the hall', 'for tea and', 'cake. It was'].map((line, row) => at(line, 0, 14 * row)),
    ...['decided that', 'all go home', 'and meet the', 'next evening'].map((line, row) => at(line, 200, 14 * row)),
  ];
  expect(taken(text, 'in the hall', 'cake. It was')).toBe('in the hall\nfor tea and\ncake. It was');
  expect(taken(text, 'cake. It was', 'decided that')).toBe('cake. It was\ndecided that');
});
