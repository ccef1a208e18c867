import { expect, test } from 'vitest';
import type { TextLine } from '../../../../shared/operations/core';
import type { Rect } from '../../../../shared/pageSpaces';
import { wordsBeside } from './wordsBeside';

/** Letters 6 wide and 10 high. */
function line(text: string, x: number, y: number): TextLine {
  const chars = [...text].map((c, index) => {
    const [left, right] = [x + 6 * index, x + 6 * index + 6];
    return { c, origin: [left, y + 8], quad: [left, y, right, y, left, y + 10, right, y + 10], font: '', size: 10, bidi: 0 };
  });
  return { text, bbox: [x, y, x + 6 * text.length, y + 10], direction: [1, 0], chars } as TextLine;
}

const FORM = [
  line('Your details', 20, 20),
  line('Name: ........... Born:', 20, 40),
  line('Yes     No', 32, 70),
  line('Remarks', 20, 100),
  line('Divorced', 140, 196),
  line('Address', 200, 200),
  line('Travel:', 20, 400),
  line('train', 80, 400),
  line('plane', 128, 400),
  line('North', 20, 430),
  line('South', 68, 430),
  line('Reason', 20, 540),
  line('Tell us here about all of the fruit that you have sold', 20, 589),
  line('Gross', 110, 600),
  line('weight', 110, 611),
  line('Price', 180, 611),
  line('Apples', 20, 640),
  line('Pears', 20, 680),
  line('If you moved, check here .....................', 20, 720),
  line('Blind', 340, 760),
  line('FOB:', 20, 860),
  line('Pro number:', 110, 860),
  line('☐ Chapter 7 ☐ 50–99', 300, 70),
  line('Deceased MM DD', 300, 100),
];

const FIELDS: Record<string, { rect: Rect<'shown'>; type?: 'checkbox' | 'listbox'; words: string | undefined }> = {
  'the words before it, not the heading above': { rect: [52, 38, 120, 52], words: 'Name' },
  'of two fields in a row, the second has its own': { rect: [162, 38, 220, 52], words: 'Born' },
  'a box has its words behind it': { rect: [20, 70, 30, 80], type: 'checkbox', words: 'Yes' },
  'also the second one': { rect: [68, 70, 78, 80], type: 'checkbox', words: 'No' },
  'the words above': { rect: [20, 113, 220, 160], words: 'Remarks' },
  'the words whose feet reach into it, not those beside them': { rect: [200, 206, 300, 222], words: 'Address' },
  'words at both ends of a row: its boxes have theirs behind them, and the first one also the question': {
    rect: [66, 400, 76, 410],
    type: 'checkbox',
    words: 'Travel: train',
  },
  'the second box behind a question': { rect: [114, 400, 124, 410], type: 'checkbox', words: 'plane' },
  'words before a row of boxes, and none at its end': { rect: [53, 430, 63, 440], type: 'checkbox', words: 'North' },
  'the last one of them': { rect: [101, 430, 111, 440], type: 'checkbox', words: 'South' },
  'words at the foot of a tall field': { rect: [60, 480, 200, 552], type: 'listbox', words: 'Reason' },
  'in a table, the heads of the row and of the column': { rect: [110, 638, 160, 652], words: 'Apples: Gross weight' },
  'the next column': { rect: [180, 638, 230, 652], words: 'Apples: Price' },
  'the next row': { rect: [110, 678, 160, 692], words: 'Pears: Gross weight' },
  'its last cell': { rect: [180, 678, 230, 692], words: 'Pears: Price' },
  'a box that is drawn as a sign of a font': { rect: [299, 69, 308, 81], type: 'checkbox', words: 'Chapter 7' },
  'the next one, in the same line': { rect: [371, 69, 380, 81], type: 'checkbox', words: '50–99' },
  'the words of a box end where the next blank begins': { rect: [288, 100, 298, 110], type: 'checkbox', words: 'Deceased' },
  'what is printed in a blank, behind the words before it': { rect: [353, 99, 367, 111], words: 'Deceased: MM' },
  'the next such blank': { rect: [371, 99, 385, 111], words: 'Deceased: DD' },
  'a row of dots leads to the box': { rect: [300, 720, 310, 730], type: 'checkbox', words: 'If you moved, check here' },
  'its own words': { rect: [326, 760, 336, 770], type: 'checkbox', words: 'Blind' },
  'far behind the words of another box': { rect: [450, 760, 460, 770], type: 'checkbox', words: undefined },
  'words close before a single box, and farther behind it those of a blank': {
    rect: [50, 860, 60, 870],
    type: 'checkbox',
    words: 'FOB',
  },
  'that blank': { rect: [180, 858, 260, 872], words: 'Pro number' },
  'nothing near': { rect: [20, 800, 220, 820], words: undefined },
};

test('what a page calls its fields', () => {
  const fields = Object.values(FIELDS).map(({ rect, type = 'text' as const }, id) => ({ id, type, rect, name: `Text${id}` }));
  const names = wordsBeside(fields, FORM);
  const found = Object.fromEntries(Object.keys(FIELDS).map((why, id) => [why, names.get(id)]));
  expect(found).toEqual(Object.fromEntries(Object.entries(FIELDS).map(([why, { words }]) => [why, words])));
});

test('in a row of boxes, each is called by its own words: those that stand nearer all along the row, or in it', () => {
  // Each time by less than a height, the gap behind a word is narrower than that before it.
  const words = ['Diplomat', 'Official', 'Ordinary', 'Passport no.'].map((text, index) => line(text, 20 + 80 * index, 20));
  const circled = [line('Y', 22, 60), line('N', 52, 60)];
  const box = (x: number, y: number) => ({ rect: [x, y, x + 10, y + 10] as Rect<'shown'>, type: 'radio' as const });
  const fields = [box(72, 20), box(152, 20), box(232, 20), box(20, 60), box(50, 60)].map((field, id) => ({
    id,
    name: 'a',
    ...field,
  }));
  const blank = (x: number, y: number, id: number) => ({
    id,
    name: 'Text',
    type: 'text' as const,
    rect: [x, y, x + 90, y + 12] as Rect<'shown'>,
  });
  const found = wordsBeside([...fields, blank(336, 19, 5), blank(70, 59, 6)], [...words, ...circled, line('Remarks', 70, 45)]);
  expect([...found.values()]).toEqual(['Diplomat', 'Official', 'Ordinary', 'Y', 'N', 'Passport no', 'Remarks']);
});

test('captions below the line belong to the field above them, which its own name tells or its neighbours', () => {
  const lines = [
    line('In the Matter of', 20, 20),
    line('Phone', 20, 60),
    line('Email', 20, 90),
    line('Bar number', 20, 120),
    line('County', 200, 500),
  ];
  const names = ['form.Phone', 'Email_2', 'Text7', 'Text8'];
  const fields = names.map((name, id) => ({
    id,
    name,
    type: 'text' as const,
    rect: (id < 3 ? [20, 44 + 30 * id, 180, 58 + 30 * id] : [250, 498, 400, 512]) as Rect<'shown'>,
  }));
  expect([...wordsBeside(fields, lines).values()]).toEqual(['Phone', 'Email', 'Bar number', 'County']);
});

test.each([
  { why: 'in brackets', captions: ['(City/Town)', '(Zip)'], names: ['Text1', 'Text2'], found: ['(City/Town)', '(Zip)'] },
  { why: 'one in brackets may be a hint', captions: ['(See page 2)', ''], names: ['Text1', 'Text2'], found: ['Above', 'Above'] },
  {
    why: 'part of the name',
    captions: ['Date', 'Name (print)'],
    names: ['sign_date', 'user1_name'],
    found: ['Date', 'Name (print)'],
  },
])('a caption below the line, not the words above: $why', ({ captions, names, found }) => {
  const lines = [0, 1].flatMap(row => [line('Above', 20, 20 + 80 * row), line(captions[row]!, 20, 50 + 80 * row)]);
  const fields = names.map((name, row) => ({
    id: row,
    name,
    type: 'text' as const,
    rect: [20, 34 + 80 * row, 120, 48 + 80 * row] as Rect<'shown'>,
  }));
  expect([...wordsBeside(fields, lines).values()]).toEqual(found);
});

test('on a page that is read from the right, names stand to the right of their fields', () => {
  /** The letters are given in the order in which they are read, which ends at `left`; a number in them still runs to the right. */
  function rightToLeft(text: string, left: number, y: number): TextLine {
    const { chars, ...rest } = line(text, left, y);
    const [number, start] = [/\d+/.exec(text)?.[0] ?? '', text.search(/\d/)];
    const placed = [...text].map((c, index) => {
      const fromRight = /\d/.test(c) ? 2 * start + number.length - 1 - index : index;
      return { ...chars[text.length - 1 - fromRight]!, c, bidi: /\d/.test(c) ? 2 : 1 };
    });
    return { ...rest, chars: placed };
  }
  const lines = [rightToLeft('הכנסה בשנת 2024 נטו:', 200, 20), rightToLeft('כן', 176, 40), rightToLeft('לא', 140, 40)];
  const fields = [
    { id: 0, name: 'Text1', type: 'text' as const, rect: [20, 18, 190, 32] as Rect<'shown'> },
    { id: 1, name: 'Box1', type: 'checkbox' as const, rect: [190, 40, 200, 50] as Rect<'shown'> },
    { id: 2, name: 'Box2', type: 'checkbox' as const, rect: [154, 40, 164, 50] as Rect<'shown'> },
  ];
  expect([...wordsBeside(fields, lines).values()]).toEqual(['הכנסה בשנת 2024 נטו', 'כן', 'לא']);
});
