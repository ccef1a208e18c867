import { expect, test } from 'vitest';
import { SOFT_END } from '../../../../shared/text/softEnds';
import type { Paragraph } from '../../../../shared/text/paragraphs';
import { linesOnPage, placedLines, retypedLines, rowsOf, type ShownLine } from './shownLines';

/** In the text, "|" is a soft end. A line starts behind each "^", which is taken out. */
function read(sketch: string): { text: string; lines: ShownLine[] } {
  const parts = sketch.split('^');
  const starts = parts.slice(1).map((_, index) => parts.slice(0, index + 1).join('').length);
  return {
    text: parts.join('').replaceAll('|', SOFT_END),
    lines: starts.map(start => ({ start, shift: 0, drop: 0, width: 9 })),
  };
}

test.each([
  { why: 'an old line end', sketch: '^one|^two', rows: ['one', 'two'] },
  { why: 'words that flowed on over it', sketch: '^one two|^three', rows: ['one two', 'three'] },
  { why: 'a line that takes up the next one', sketch: '^one|two ^three', rows: ['one|two', 'three'] },
  { why: 'between ideographs stands nothing', sketch: '^本^文', rows: ['本', '文'] },
  { why: 'empty lines, and a break that was just typed', sketch: '\n^one\n\n^two\n', rows: ['', 'one', '', 'two', ''] },
  { why: 'without any lines, only breaks part rows', sketch: 'one|two\nthree', rows: ['one|two', 'three'] },
])('$why', ({ sketch, rows }) => {
  const { text, lines } = read(sketch);
  const found = rowsOf(text, lines);
  expect(found.map(({ from, to }) => text.slice(from, to).replaceAll(SOFT_END, '|'))).toEqual(rows);
  expect(found.map(({ from, to, seam }) => text.slice(from, to) + seam).join('')).toBe(text);
});

test.each([
  { why: 'a letter moves the lines behind it', sketch: '^one|^two|^six', at: 5, end: 5, typed: 1, starts: [0, 4, 9], loose: [1] },
  {
    why: 'at a seam, what is typed belongs to the line above',
    sketch: '^one|^two',
    at: 3,
    end: 3,
    typed: 1,
    starts: [0, 5],
    loose: [0],
  },
  { why: 'without their seam two lines are one', sketch: '^one|^two|^six', at: 3, end: 4, typed: 0, starts: [0, 7], loose: [0] },
  { why: 'a stretch over three lines', sketch: '^one|^two|^six', at: 1, end: 9, typed: 2, starts: [0], loose: [0] },
])('$why', ({ sketch, at, end, typed, starts, loose }) => {
  const lines = retypedLines(read(sketch).lines, { from: at, to: end, length: typed });
  expect(lines.map(line => line.start)).toEqual(starts);
  expect(lines.flatMap(({ width }, index) => (width === undefined ? index : []))).toEqual(loose);
});

test('a line keeps its distance from the one before it, also over an empty one', () => {
  const planned = [100, 112, 137].map((baseline, index) => ({ start: [0, 4, 9][index]!, end: 0, x: 50, width: 20, baseline }));
  const lines = placedLines(planned, `one${SOFT_END}two\n\nsix`, 12, x => x - 40);
  expect(lines.map(({ shift, drop }) => [shift, drop])).toEqual([
    [10, 0],
    [10, 0],
    [10, 1],
  ]);
});

test('a line that begins with a drawn tab stands where its first letter does', () => {
  const text = ' Respondent. ) Filed';
  const line = { text, layoutBBox: [72, 0, 352, 12], layoutBaseline: 10, stops: { 0: 36, 12: 216 } };
  const [shown] = linesOnPage({ lines: [line] } as unknown as Paragraph, text);
  expect(shown).toMatchObject({ start: 1, x: 108, width: 244 });
});
