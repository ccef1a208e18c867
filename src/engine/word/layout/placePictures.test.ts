/*
 * Runs `placePictures` on small hand-made pages and checks which list each picture lands in. The
 * objects carry little more than the fields the placement reads, hence the casts through
 * `unknown`.
 */
import { expect, test } from 'vitest';
import type { Box, WordParagraph, WordPicture, WordTable } from '../../../shared/word/pageLayout';
import type { PageWork } from './pageWork';
import { placePictures } from './placePictures';

const pictureAt = (bbox: Box): WordPicture => ({ type: 'picture', id: 1, bbox, data: new ArrayBuffer(0), format: 'png' });

test('a photo stays beside the shorter lines of the text that goes round it', () => {
  // The short lines end at 180, left of the picture at 200, and the full ones end at 112 or begin
  // at 142, clear of its 113 to 140. An overlap of more than 4 points both ways would pin it
  // instead.
  const lines = [400, 180, 180, 400].map((right, at) => ({ bbox: [100, 100 + 14 * at, right, 112 + 14 * at], runs: [] }));
  const text = { type: 'paragraph', id: 7, bbox: [100, 100, 400, 154], lines, size: 12 } as unknown as WordParagraph;
  const work = { page: [0, 0, 595, 842], body: 12, tables: [], turned: [] } as unknown as PageWork;
  const { floats, inline } = placePictures([pictureAt([200, 113, 400, 140])], [text], work);
  expect([floats.map(({ anchor }) => anchor), inline]).toEqual([[7], []]);
});

test('a drawing across a table lies before its ground, but never before its words', () => {
  const line = { bbox: [110, 110, 200, 122] };
  const cell = { blocks: [{ type: 'paragraph', lines: [line] }] };
  const table = { type: 'table', bbox: [100, 100, 400, 200], cells: [cell] } as unknown as WordTable;
  const work = { page: [0, 0, 595, 842], body: 11, tables: [table], turned: [] } as unknown as PageWork;
  const drawing = (bbox: Box): WordPicture => ({ ...pictureAt(bbox), drawing: true });
  // Both overlap the table, but just the first covers the line that ends at 200.
  const { pinned } = placePictures([drawing([60, 90, 300, 500]), drawing([300, 120, 320, 180])], [], work);
  expect(pinned.map(({ behind }) => behind)).toEqual([true, false]);
});

test('the frame around a photo takes no room of its own', () => {
  const work = { page: [0, 0, 595, 842], body: 11, tables: [], turned: [] } as unknown as PageWork;
  // Areas of 40000 and 43264 give a share of 0.92, above the 0.7 that makes a frame. Both have id
  // 1: the objects themselves tell them apart.
  const [frame, photo] = [pictureAt([96, 96, 304, 304]), pictureAt([100, 100, 300, 300])];
  const { pinned, inline } = placePictures([frame, photo], [], work);
  expect([pinned, inline]).toEqual([[{ ...frame, behind: true }], [photo]]);
});
