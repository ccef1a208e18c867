import { expect, test } from 'vitest';
import type { TextLine } from '../../../../shared/operations/core';
import type { Point } from '../../../../shared/pageSpaces';
import { isForWords, keptApart, selectText } from './selectText';

/** Letters of 10 by 10 points. */
function line(text: string, left: number, top: number, bidi = 0): TextLine {
  const chars = [...text].map((c, index): TextLine['chars'][number] => {
    const x = left + 10 * (bidi ? text.length - 1 - index : index);
    return { c, bidi, font: '', size: 10, origin: [x, top + 8], quad: [x, top, x + 10, top, x, top + 10, x + 10, top + 10] };
  });
  return { text, chars, direction: [1, 0], bbox: [left, top, left + 10 * text.length, top + 10] };
}
const columns = [line('abcd', 0, 0), line('efgh', 0, 20), line('ABCD', 100, 0), line('EFGH', 100, 20)];
const rightToLeft = [line('abcd', 0, 0, 1), line('efgh', 0, 20, 1)];

/** Two letters of 60 by 60 points that climb from the left margin across the first column. */
function watermark(): TextLine {
  const step = 60 * Math.SQRT1_2;
  const chars = ['N', 'o'].map((c, index): TextLine['chars'][number] => {
    const [x, y] = [step * index - 60, 30 - step * index];
    const quad = [x, y, x + step, y - step, x + step, y + step, x + 2 * step, y] as const;
    return { c, bidi: 0, font: '', size: 60, origin: [x + step, y + step], quad: [...quad] };
  });
  return { text: 'No', chars, direction: [Math.SQRT1_2, -Math.SQRT1_2], bbox: [-60, 30 - 2 * step, 3 * step - 60, 30 + step] };
}
const marked = [watermark(), ...columns];

test.each<{ why: string; lines: TextLine[]; from: Point<'shown'>; to: Point<'shown'>; text: string; quads: number }>([
  { why: 'a click chooses nothing', lines: columns, from: [12, 5], to: [12, 5], text: '', quads: 0 },
  { why: 'a page without text', lines: [], from: [0, 0], to: [50, 50], text: '', quads: 0 },
  { why: 'backwards along a line', lines: columns, from: [31, 5], to: [9, 5], text: 'bc', quads: 1 },
  { why: 'down one column leaves the other', lines: columns, from: [20, 5], to: [20, 25], text: 'cd\nef', quads: 2 },
  { why: 'from below the last line upwards', lines: columns, from: [120, 90], to: [120, 5], text: 'CD\nEF', quads: 2 },
  { why: 'across columns, cut at the gap', lines: columns, from: [20, 5], to: [120, 5], text: 'cdAB', quads: 2 },
  { why: 'along a line under a watermark', lines: marked, from: [1, 25], to: [39, 25], text: 'efgh', quads: 1 },
  { why: 'from between two such lines', lines: marked, from: [1, 14], to: [39, 25], text: 'abcd\nefgh', quads: 2 },
  { why: 'along the watermark, from the margin', lines: marked, from: [-32, 44], to: [39, -27], text: 'No', quads: 1 },
  { why: 'right-to-left rows', lines: rightToLeft, from: [10, 5], to: [10, 25], text: 'd\nefg', quads: 2 },
])('$why', ({ lines, from, to, text, quads }) => {
  const selected = selectText(lines, from, to);
  expect({ text: selected.text, quads: selected.quads.length }).toEqual({ text, quads });
});

// A picture stands between the columns, from 50 to 90, and reaches down to 90.
test.each<{ why: string; from: Point<'shown'>; to: Point<'shown'>; words: boolean }>([
  { why: 'over a letter', from: [45, 40], to: [38, 25], words: true },
  { why: 'over the picture, from beside one line to beside another', from: [46, 5], to: [94, 28], words: false },
  { why: 'over the picture, far from every line', from: [52, 50], to: [88, 90], words: false },
  { why: 'close below a line', from: [0, 32], to: [35, 37], words: true },
  { why: 'down the margin', from: [-8, 2], to: [-3, 28], words: true },
  { why: 'flat, far from every line', from: [0, 60], to: [90, 66], words: false },
])('a drag $why: is it for words? $words', ({ from, to, words }) => {
  expect(isForWords(columns, from, to)).toBe(words);
});

test('lines closer than their letters are high are highlighted without marking anything twice', () => {
  const { quads } = selectText([line('abcd', 0, 0), line('efgh', 0, 8), line('ijkl', 0, 20)], [0, 5], [40, 25]);
  const heights = keptApart(quads).map(([, top, , , , bottom]) => [top, bottom]);
  expect(heights).toEqual([
    [0, 9],
    [9, 18],
    [20, 30],
  ]);
});
