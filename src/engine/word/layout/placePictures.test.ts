import { expect, test } from 'vitest';
import type { Box, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import type { PageWork } from './pageWork';
import { placePictures } from './placePictures';

test('a drawing across a table lies before its ground, but never before its words', () => {
  const line = { bbox: [110, 110, 200, 122] };
  const cell = { blocks: [{ type: 'paragraph', lines: [line] }] };
  const table = { type: 'table', bbox: [100, 100, 400, 200], cells: [cell] } as unknown as WordTable;
  const work = { page: [0, 0, 595, 842], body: 11, tables: [table], turned: [] } as unknown as PageWork;
  const drawing = (bbox: Box): WordPicture => ({
    type: 'picture',
    id: 1,
    bbox,
    data: new ArrayBuffer(0),
    format: 'png',
    drawing: true,
  });
  const { pinned } = placePictures([drawing([60, 90, 300, 500]), drawing([300, 120, 320, 180])], [], work);
  expect(pinned.map(({ behind }) => behind)).toEqual([true, false]);
});
