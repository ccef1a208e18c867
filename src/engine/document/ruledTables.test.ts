import { expect, test } from 'vitest';
import { pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';

test('the cells that a page draws are told as they are seen, without the comments on it', async () => {
  const engine = await startTestEngine();
  // Two rows of 20 points below a head across both columns. An underline and a comment are no table.
  const rules = '40 700 200 60 re 40 720 m 240 720 l 40 740 m 240 740 l 140 700 m 140 740 l S 40 600 m 90 600 l S';
  const comment = '/Annots[<</Type/Annot/Subtype/Square/Rect[40 400 240 500]/C[0 0 0]/F 4>>]';
  const { docId } = await engine.open(pdfOfPages([{ content: rules, entries: comment }, { text: 'No table' }]));
  const cell = (row: number, col: number, colSpan: number, bbox: number[]) => ({ row, col, rowSpan: 1, colSpan, bbox });
  expect(await engine.call('core.ruledTables', { docId, pageId: 1 })).toEqual([
    {
      cells: [
        cell(0, 0, 2, [40, 82, 240, 102]),
        cell(1, 0, 1, [40, 102, 140, 122]),
        cell(1, 1, 1, [140, 102, 240, 122]),
        cell(2, 0, 1, [40, 122, 140, 142]),
        cell(2, 1, 1, [140, 122, 240, 142]),
      ],
    },
  ]);
  expect(await engine.call('core.ruledTables', { docId, pageId: 2 })).toEqual([]);
});

test('rows that only level lines part are told too', async () => {
  const engine = await startTestEngine();
  const rows = '40 600 m 240 600 l 40 580 m 240 580 l 40 550 m 240 550 l 40 530 m 240 530 l S';
  const { docId } = await engine.open(pdfOfPages([{ content: rows }]));
  const tables = await engine.call('core.ruledTables', { docId, pageId: 1 });
  expect(tables.map(({ cells }) => cells.map(({ bbox }) => bbox))).toEqual([
    [
      [40, 242, 240, 262],
      [40, 262, 240, 292],
      [40, 292, 240, 312],
    ],
  ]);
});
