import { expect, test } from 'vitest';
import type { PageLayout, WordBlock, WordCell, WordParagraph } from '../../../shared/word/pageLayout';
import { withMovedLinesTold } from './movedLines';

const text = (words: string, x: number, baseline: number, more: object = {}): WordBlock => {
  const bbox = [x, baseline - 8, x + 5 * words.length, baseline + 2];
  const line = { bbox, baseline, runs: [{ text: words, size: 10, lineHeight: 1.2 }], ...more };
  return { type: 'paragraph', bbox, lines: [line], leading: 12, size: 10, lineHeight: 1.2 } as unknown as WordBlock;
};

/** Of one column, with rows of 20 points. */
function table(x: number, top: number, rows: WordBlock[][]): WordBlock {
  const ys = [...rows, []].map((_, row) => top + 20 * row);
  const cells = rows.map((blocks, row) => {
    const bbox = [x, ys[row], x + 100, ys[row + 1]];
    return { row, col: 0, rowSpan: 1, colSpan: 1, bbox, borders: {}, blocks } as unknown as WordCell;
  });
  const bbox = [x, top, x + 100, ys.at(-1)];
  return { type: 'table', bbox, xs: [x, x + 100], ys, cells, ruled: true } as unknown as WordBlock;
}

test.each<{ why: string; blocks: WordBlock[]; overlays?: { bbox: number[] }[]; moved: number }>([
  { why: 'lines below each other', blocks: [text('Name', 50, 100), text('Amount', 50, 114)], moved: 0 },
  {
    why: 'amounts that come below their names',
    blocks: [
      table(50, 100, [[text('Ann', 52, 112)], [text('Ben', 52, 132)]]),
      table(150, 100, [[text('7.10', 152, 112)], [text('8.20', 152, 132)]]),
    ],
    moved: 2,
  },
  { why: 'a name that comes below its box', blocks: [table(50, 100, [[], []]), text('Ann', 52, 112)], moved: 1 },
  {
    why: 'a heading that comes before the text above it',
    blocks: [text('Part two', 50, 140), text('The end of part one', 50, 110)],
    moved: 1,
  },
  {
    why: 'what stands far from each other',
    blocks: [table(50, 100, [[text('Ann', 52, 112)]]), text('Page 7', 400, 112)],
    moved: 0,
  },
  {
    why: 'an amount that comes to lie on the picture below it',
    blocks: [table(50, 100, [[], []]), text('260 Ft', 300, 112)],
    overlays: [{ bbox: [290, 135, 360, 160] }],
    moved: 1,
  },
  {
    why: 'two dishes in one paragraph, with a price each',
    blocks: [
      {
        ...text('Hash with eggs', 50, 100),
        lines: [text('Hash with eggs', 50, 100), text('Bacon and eggs', 50, 114)].flatMap(one => (one as WordParagraph).lines),
      } as WordBlock,
      text('13.5', 400, 100),
      text('15.8', 400, 114),
    ],
    moved: 2,
  },
  {
    why: 'two dishes in one paragraph, whose first price is a part of its line, and the second below',
    blocks: [
      {
        ...text('Hash with eggs 13.5', 315, 100),
        lines: [text('Hash with eggs 13.5', 325, 100), text('Bacon and eggs', 325, 114)].flatMap(
          one => (one as WordParagraph).lines,
        ),
      } as WordBlock,
      text('15.8', 400, 114),
    ],
    moved: 3,
  },
])('$why', ({ blocks, overlays, moved }) => {
  const band = { columns: [[50, 550]], blocks, column: blocks.map(() => 0) };
  const page = { index: 0, width: 595, height: 842, bands: [band], overlays } as unknown as PageLayout;
  expect(withMovedLinesTold(page).readOtherwise ?? 0).toBe(moved);
});
