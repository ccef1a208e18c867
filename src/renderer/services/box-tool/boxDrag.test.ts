import { expect, test } from 'vitest';
import type { Point } from '../../../shared/pageSpaces';
import { pageModel } from '../../geometry';
import { IDLE, moved, pressed, released, shownRect } from './boxDrag';

const pageOf = (docId: string, id: number) =>
  pageModel(docId, { id, index: 0, label: '', width: 200, height: 100, rotation: 90 });
const page = pageOf('a', 1);

test.each<{ why: string; on?: typeof page; to: Point<'page'>; rect?: number[] }>([
  { why: 'a box dragged backwards on a turned page', to: [10, 20], rect: [150, 10, 180, 40] },
  { why: 'a click', to: [40, 50] },
  { why: 'a line', to: [90, 52] },
  { why: 'a release on another page', on: pageOf('a', 2), to: [10, 20] },
  { why: 'a release in another document', on: pageOf('b', 1), to: [10, 20] },
])('$why', ({ on = page, to, rect }) => {
  const drag = released(pressed(IDLE, page, [40, 50]), on, to);
  expect(drag.kind === 'drawn' ? shownRect(drag) : undefined).toEqual(rect);
});

test('a drawn box stays as it is until it has been used', () => {
  const drawn = released(pressed(IDLE, page, [0, 0]), page, [9, 9]);
  for (const step of [pressed, moved, released]) expect(step(drawn, page, [50, 50])).toBe(drawn);
});
