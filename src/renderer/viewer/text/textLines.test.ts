import { expect, test } from 'vitest';
import type { TextChar } from '../../../shared/operations/core';
import { boxesOver, commonFontSize, hitText, isHeading, placeLine, textLineStyle, type PlacedLine } from './textLines';

/** Glyphs 10 high, each given as [character, left, right, bidi level]. */
function lineOf(glyphs: [string, number, number, number?][], top = 0) {
  const chars = glyphs.map(([c, left, right, bidi = 0]): TextChar => {
    return {
      c,
      origin: [left, top + 8],
      quad: [left, top, right, top, left, top + 10, right, top + 10],
      font: '',
      size: 9,
      bidi,
    };
  });
  const [left, right] = [Math.min(...glyphs.map(glyph => glyph[1])), Math.max(...glyphs.map(glyph => glyph[2]))];
  return placeLine({ text: chars.map(char => char.c).join(''), bbox: [left, top, right, top + 10], direction: [1, 0], chars });
}
const even = (text: string, left: number, top: number) =>
  lineOf(
    [...text].map((c, index) => [c, left + 10 * index, left + 10 * index + 10]),
    top,
  );

test('a line that runs downwards is turned about the corner at its first letter’s top', () => {
  const char: TextChar = { c: 'A', origin: [102, 50], quad: [110, 50, 110, 80, 100, 50, 100, 80], font: '', size: 9, bidi: 0 };
  const line = placeLine({ text: 'A', bbox: [100, 50, 110, 80], direction: [0, 1], chars: [char] });
  expect(textLineStyle(line, 2)).toEqual({
    left: 220,
    top: 100,
    width: 60,
    height: 20,
    lineHeight: '20px',
    fontSize: 18,
    rotate: `${Math.PI / 2}rad`,
  });
  expect(boxesOver(line, 0, 1)).toEqual([
    [
      [110, 50],
      [110, 80],
      [100, 80],
      [100, 50],
    ],
  ]);
  expect([55, 75].map(y => hitText([line], [105, y])!.caret.offset)).toEqual([0, 1]);
});

const mixed = lineOf([
  ['a', 0, 10],
  ['א', 40, 50, 1],
  ['ב', 30, 40, 1],
  ['ג', 10, 30, 1],
]);

test.each([
  {
    why: 'glyphs of any width',
    line: lineOf([
      ['i', 0, 2],
      ['W', 2, 22],
      ['l', 22, 24],
    ]),
    xs: [-9, 11, 13, 99],
    offsets: [0, 1, 2, 3],
  },
  { why: 'right-to-left text', line: mixed, xs: [2, 49, 42, 32, 12], offsets: [0, 1, 2, 3, 4] },
  {
    why: 'an emoji and an accent stay whole',
    line: lineOf([
      ['😀', 0, 10],
      ['e', 10, 20],
      ['\u0301', 20, 20],
    ]),
    xs: [2, 8, 18],
    offsets: [0, 2, 4],
  },
])('the caret lies at the nearest edge: $why', ({ line, xs, offsets }) => {
  expect(xs.map(x => hitText([line], [x, 5])!.caret.offset)).toEqual(offsets);
});

const columns = [even('first line', 0, 0), even('end', 0, 12), even('next part', 0, 36), even('other column', 130, 24)];

test.each([
  { why: 'beside a short line', x: 90, y: 17, caret: { line: 1, offset: 3 } },
  { why: 'between paragraphs, level with the other column', x: 20, y: 27, caret: { line: 1, offset: 2 } },
  { why: 'far below the text', x: 10, y: 500, caret: { line: 2, offset: 9 } },
  { why: 'far above it', x: 50, y: -90, caret: { line: 0, offset: 0 } },
])('a point $why', ({ x, y, caret }) => {
  expect(hitText(columns, [x, y])!.caret).toEqual(caret);
});

test.each([
  { why: 'between two lines: the nearer of them', point: [20, 11.2], line: 2 },
  { why: 'beside the text: the watermark', point: [5, 75], line: 0 },
  { why: 'beside the text, dragged there from a line: the text', point: [5, 75], inText: true, line: 3 },
] as const)('a point on a watermark $why', ({ point, inText, line }) => {
  const size = { width: 100, height: 60, fontSize: 60 };
  const watermark: PlacedLine = { ...even('N', 0, 0), ...size, corner: [-20, 60], direction: [0.6, -0.8] };
  expect(hitText([watermark, ...columns], [...point], inText)!.caret.line).toBe(line);
});

test('a selection over a change of direction is marked in pieces', () => {
  const edges = (end: number) => boxesOver(mixed, 0, end).map(([from, to]) => [from![0], to![0]]);
  expect([edges(2), edges(4)]).toEqual([
    [
      [0, 10],
      [40, 50],
    ],
    [
      [0, 10],
      [10, 50],
    ],
  ]);
});

test('lines in larger letters than most are headings, but for bare numbers', () => {
  const sized = (text: string, fontSize: number) => ({ ...even(text, 0, 0), fontSize });
  const lines = [sized('Supply agreement', 22), sized('12', 22), sized('The goods are delivered within thirty days.', 11.5)];
  expect(lines.map(line => isHeading(line, commonFontSize(lines)))).toEqual([true, false, false]);
});
