import { expect, test } from 'vitest';
import type { Box, WordBlock, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { BLACK } from '../../base/colours';
import { paragraphText } from '../measures/texts';
import { wordFont } from '../scan/wordFonts';
import { arrange } from './arrange';
import { bandsOf } from './bands';
import { shortColumn } from './shortColumn';
import { rowTable, written } from './sideBySide';

const SIZE = 10;
const look = { ...wordFont(), size: SIZE, bold: false, rtl: false };

/** Each line is as wide as the paragraph. */
function text(x0: number, x1: number, top: number, lines = 1, words = 'eight words that fill a line of text'): WordParagraph {
  const made = Array.from({ length: lines }, (_, index) => {
    const y = top + 12 * index;
    const run = { ...look, text: words, italic: false, color: BLACK, x0, x1 };
    return { bbox: [x0, y, x1, y + SIZE] as Box, baseline: y + 8, rtl: false, runs: [run] };
  });
  const bbox: Box = [x0, top, x1, top + 12 * (lines - 1) + SIZE];
  return { type: 'paragraph', id: 0, bbox, lines: made, align: 'left', leading: 12, ...look };
}

const picture = (bbox: Box): WordPicture => ({ type: 'picture', id: 1, bbox, data: new ArrayBuffer(0), format: 'png' });

const down = <Block>(count: number, paragraph: (top: number) => Block) =>
  Array.from({ length: count }, (_, index) => paragraph(100 + 50 * index));

test.each<{ why: string; blocks: WordBlock[]; ways: string[] }>([
  { why: 'what stands below each other', blocks: [text(50, 500, 100, 2), text(50, 500, 150)], ways: ['flow', 'flow'] },
  { why: 'a name and a date on one line', blocks: [text(50, 150, 100), text(400, 500, 101)], ways: ['line'] },
  {
    why: 'rows of pieces, one line for each',
    blocks: [0, 20, 40].flatMap(drop => [text(50, 150, 100 + drop), text(300, 500, 100 + drop)]),
    ways: ['line', 'line', 'line'],
  },
  {
    why: 'running text in two equal columns, below a title',
    blocks: [text(50, 500, 50), ...down(3, top => text(50, 260, top, 4)), ...down(3, top => text(290, 500, top, 4))],
    ways: ['flow', 'columns'],
  },
  {
    why: "two columns with the page's number below their gutter",
    blocks: [...down(3, top => text(50, 260, top, 4)), ...down(3, top => text(290, 500, top, 4)), text(272, 278, 260, 1, '7')],
    ways: ['columns', 'flow'],
  },
  {
    why: 'two columns that begin with a short last line and an item',
    blocks: [
      text(50, 260, 70, 1),
      text(310, 480, 70, 3),
      ...down(3, top => text(50, 260, top + 20, 4)),
      ...down(3, top => text(290, 500, top + 20, 4)),
    ],
    ways: ['columns'],
  },
  {
    why: 'a list in two columns, and below it a heading that stands further out',
    blocks: [
      ...[100, 120, 140].map(top => text(70, 200, top)),
      ...[106, 126].map(top => text(300, 450, top)),
      text(50, 110, 170),
    ],
    ways: ['row', 'flow'],
  },
  {
    why: 'a margin column beside running text, which would run on into it',
    blocks: [...down(3, top => text(50, 110, top, 3)), ...down(3, top => text(150, 500, top, 4))],
    ways: ['row'],
  },
  {
    why: 'two paragraphs close beside a tall box',
    blocks: [text(50, 390, 100, 4), text(50, 390, 155, 2), text(395, 500, 98, 6, 'Stamp')],
    ways: ['row'],
  },
  {
    why: 'dates, each beside what happened then',
    blocks: down(3, top => top).flatMap(top => [text(50, 100, top, 1, 'May 2020'), text(150, 500, top, 3)]),
    ways: ['row', 'row', 'row'],
  },
  {
    why: 'a side column whose titles have rules as wide as itself',
    blocks: [
      ...down(4, top => text(50, 110, top, 2, 'Skill')),
      { ...text(50, 170, 135), lines: [], rule: { width: 1, color: BLACK }, bbox: [50, 135, 170, 136] },
      ...[100, 160].map(top => text(190, 500, top, top === 100 ? 2 : 10)),
    ],
    ways: ['row'],
  },
  {
    why: 'two columns of entries',
    blocks: [...down(6, top => text(50, 260, top, 1, 'Rent')), ...down(6, top => text(290, 500, top + 5, 1, 'Deposit'))],
    ways: ['row'],
  },
  {
    why: "a week's menu, whose dishes stand higher in one column than in the next",
    blocks: [0, 1, 2, 3, 4].flatMap(day =>
      [0, 1, 2].map(dish => text(50 + 90 * day, 120 + 90 * day, 100 + 28 * dish + 14 * (day % 2), 2)),
    ),
    ways: ['row'],
  },
  {
    why: 'a heading of labels beside a table that begins above its first entries',
    blocks: [
      ...[102, 116, 130].map(top => text(50, 150, top)),
      { ...rowTable([[300, 500]], [[text(300, 500, 116, 2)]], () => 0), bbox: [300, 100, 500, 142] },
    ],
    ways: ['row'],
  },
  {
    why: 'two columns above a formula with its number, which reaches up between their last lines',
    blocks: [
      ...[50, 290].flatMap(x => [100, 150].map(top => text(x, x + 210, top, 4))),
      rowTable([[60, 500]], [[{ ...picture([60, 190, 250, 215]), formula: { numbers: [] } }, text(290, 500, 198)]], () => 0),
    ],
    ways: ['columns', 'flow'],
  },
  {
    why: 'labels between each other, without a way between them',
    blocks: [text(50, 200, 100), text(150, 400, 105), text(350, 500, 100)],
    ways: ['grid'],
  },
  {
    why: 'rules beside labels, which make no column',
    blocks: down(3, top => text(50, 150, top)).flatMap((label): WordBlock[] => [
      label,
      { ...label, lines: [], rule: { width: 1, color: BLACK }, bbox: [200, label.bbox[3] - 2, 500, label.bbox[3] - 1] },
    ]),
    ways: Array(6).fill('flow'),
  },
])('$why', ({ blocks, ways }) => {
  expect(arrange(blocks, SIZE).map(({ way }) => way)).toEqual(ways);
});

test('what stands below a panel is in the same column as what is on it', () => {
  const left = [text(50, 260, 100, 4), text(50, 260, 300, 4)];
  const right = [text(290, 400, 100, 4), text(290, 500, 300, 4)];
  const edges: Box[] = [
    [275, 50, 275, 400],
    [410, 50, 410, 200],
  ];
  const [first, ...others] = arrange([...left, ...right], SIZE, edges);
  expect(first).toMatchObject({
    columns: [
      [50, 260],
      [290, 500],
    ],
    lists: [left, right],
  });
  expect(others).toEqual([]);
});

test('what stands below the end of a panel, beside the next column, stays beside that', () => {
  const [onPanel, below, beside] = [text(50, 260, 100, 20), text(70, 240, 360), text(290, 500, 100, 24)];
  const [first, ...others] = arrange([onPanel, below, beside], SIZE, [[275, 90, 275, 345]]);
  expect([first, others]).toMatchObject([{ lists: [[onPanel, below], [beside]] }, []]);
});

test('the edge of a picture beside which nothing stands parts no labels from their values', () => {
  const blocks = [100, 120, 140].flatMap(top => [text(50, 100, top), text(120, 250, top)]);
  expect(arrange(blocks, SIZE, [[300, 115, 300, 400]]).map(({ way }) => way)).toEqual(['line', 'line', 'line']);
});

test('a title that reaches down into the text below it leaves that no short column', () => {
  const title = { ...text(50, 500, 80), bbox: [50, 80, 500, 115] as Box };
  expect(shortColumn([title, text(50, 260, 100, 12), text(290, 500, 120)], SIZE, 550)).toBeUndefined();
});

test('a line with a formula, whose font reaches far above it, stays below the line before it', () => {
  const [before, after] = [text(70, 400, 100), { ...text(50, 500, 130), bbox: [50, 99, 500, 180] as Box }];
  const bands = bandsOf([before, after], [], { body: SIZE, pageWidth: 550, panels: [], nextId: () => 1 });
  expect(bands.flatMap(({ blocks }) => blocks)).toEqual([before, after]);
});

test('a rule stays above its text, and what precedes text above that and the tall picture beside it', () => {
  const [before, after] = [text(50, 300, 100), { ...text(50, 300, 126, 2), id: 1 }];
  const rule: WordParagraph = { ...text(50, 300, 125), lines: [], rule: { width: 1, color: BLACK }, bbox: [50, 125, 300, 126] };
  const float = { ...picture([350, 90, 500, 200]), float: true };
  const setting = { body: SIZE, pageWidth: 550, panels: [], nextId: () => 1 };
  const bands = bandsOf([before, rule, after], [{ block: float, anchor: 1 }], setting);
  expect(bands.flatMap(({ blocks }) => blocks)).toEqual([before, rule, { ...float, behind: false }, after]);
});

test('what stands beside the short line of another entry stays beside it, line by line', () => {
  const whole = text(50, 300, 100, 2, 'Flour');
  const [first, second] = whole.lines;
  const short = { ...second!, bbox: [50, 112, 120, 122] as Box };
  const blocks = [{ ...whole, lines: [first!, short] }, text(180, 260, 112, 1, 'Sugar')];
  const arranged = arrange(blocks, SIZE);
  expect(arranged.map(({ way }) => way)).toEqual(['lines']);
  const rows = arranged.flatMap(one => written(one, [50, 500], () => 1)).map(row => paragraphText(row as WordParagraph));
  expect(rows).toEqual(['Flour', 'Flour\tSugar']);
});
