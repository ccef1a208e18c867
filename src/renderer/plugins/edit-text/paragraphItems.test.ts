import { expect, test } from 'vitest';
import type { Point } from '../../../shared/pageSpaces';
import type { Paragraph } from '../../../shared/text/paragraphs';
import { pageModel } from '../../geometry';
import { hitParagraph, paragraphItems, type ParagraphItem } from './paragraphItems';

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

test.each<[string, Point<'page'>, boolean]>([
  ['the figure that the text flows around', [250, 100], true],
  ['a word beside the figure', [60, 100], false],
  ['the edge of the figure, close to the line above', [250, 38], false],
  ['the blank behind the short last line', [250, 195], false],
])('%s', (_what, point, isBeside) => {
  const line = (top: number, right: number) => ({ layoutBBox: [0, top, right, top + 12] });
  const lines = [line(0, 300), line(15, 300), ...[30, 45, 60, 75, 90, 105, 120, 135].map(top => line(top, 150)), line(175, 300)];
  const paragraph = { layoutToPage: [1, 0, 0, 1, 0, 0], leading: 15, bbox: [0, 0, 300, 202], lines: [...lines, line(190, 80)] };
  const page = pageModel('a', { id: 1, index: 0, width: 600, height: 800, rotation: 0, label: '' });
  expect(paragraphItems(page, [paragraph as unknown as Paragraph])[0]!.isBeside!(point)).toBe(isBeside);
});
