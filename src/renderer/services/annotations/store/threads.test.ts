import { expect, test } from 'vitest';
import type { Annotation } from './annotationStore';
import { threadsOf } from './threads';

test('a reply lies under the comment that it goes back to, and one whose comment is gone is a comment', () => {
  const items = [
    { id: 1 },
    { id: 2, irt: 1 },
    { id: 3, irt: 2 },
    { id: 4, irt: 99 },
    { id: 5, irt: 4 },
    { id: 6, irt: 7 },
    { id: 7, irt: 6 },
    { id: 8, irt: 1, pageId: 2 },
  ].map(item => ({ docId: 'a', pageId: 1, ...item }) as Annotation);
  const { roots, repliesTo } = threadsOf(items);
  const ids = (list: Annotation[]) => list.map(({ id }) => id);
  expect(roots.map(root => [root.id, ids(repliesTo(root))])).toEqual([
    [1, [2, 3]],
    [4, [5]],
    [6, []],
    [7, []],
    [8, []],
  ]);
});
