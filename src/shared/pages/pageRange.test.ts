/*
 * Parses each typed range against five pages, first sorted and then in the order typed. A row with
 * `error` must fail the first time; `inOrder` falls back to `pages`, so a row with neither skips
 * the second.
 */
import { expect, test } from 'vitest';
import { PageRangeError, parsePageRange } from './pageRange';

const ALL = [0, 1, 2, 3, 4];

// prettier-ignore
test.each([
  { text: '',            pages: ALL },
  { text: ' ALL ',       pages: ALL },
  { text: '-',           pages: ALL },
  { text: '1-End',       pages: ALL },
  { text: '3,1,2,3',     pages: [0, 1, 2], inOrder: [2, 0, 1, 2] },
  { text: '1 -\u00a02; 004', pages: [0, 1, 3] },
  { text: 'last- -2',    error: '"last--2" is not a valid range.' },
  { text: '4-,-1',       pages: [0, 3, 4], inOrder: [3, 4, 0] },
  { text: 'even odd',    pages: ALL, inOrder: [1, 3, 0, 2, 4] },
  { text: '5-3',         error: '"5-3" runs backwards. Write the lower page first.', inOrder: [4, 3, 2] },
  { text: '1, X',        error: '"x" is not a page number.' },
  { text: '1.5',         error: '"1.5" is not a page number.' },
  { text: '2-007',       error: 'Page 7 is outside this document (1-5).' },
  { text: '0',           error: 'Page 0 is outside this document (1-5).' },
])('"$text" of five pages', ({ text, pages, inOrder = pages, error }) => {
  if (error) expect(() => parsePageRange(text, 5)).toThrow(new PageRangeError(error));
  else expect(parsePageRange(text, 5)).toEqual(pages);
  // Only "5-3" has both an error and an order: it is refused when sorting, but gives [4, 3, 2]
  // when the order is kept.
  if (inOrder) expect(parsePageRange(text, 5, { keepOrder: true })).toEqual(inOrder);
});

// The page count is looked at before the text, so even "x" raises no error.
test('a document without pages has none to refuse', () => {
  expect(parsePageRange('x', 0)).toEqual([]);
});
