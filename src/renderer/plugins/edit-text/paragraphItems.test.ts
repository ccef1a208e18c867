import { expect, test } from 'vitest';
import { hitParagraph, type ParagraphItem } from './paragraphItems';

const item = (id: string, size: number, turned?: true) =>
  ({ id, bounds: [0, 0, 100, 100], data: { dominantStyle: { size }, turned } }) as ParagraphItem;

test.each([
  { why: 'of two alike, the last', items: [item('first', 10), item('last', 12)], hit: 'last' },
  { why: 'not the tilted one over it', items: [item('body', 10), item('tilted', 10, true)], hit: 'body' },
  { why: 'not the huge one over it', items: [item('body', 10), item('huge', 60)], hit: 'body' },
  { why: 'a tilted one alone', items: [item('tilted', 60, true)], hit: 'tilted' },
])('a click on paragraphs that overlap takes: $why', ({ items, hit }) => {
  expect(hitParagraph(items, [50, 50])?.id).toBe(hit);
});
