// @vitest-environment happy-dom
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { Point, QuarterTurn, Rect } from '../shared/pageSpaces';
import {
  bounds,
  contains,
  eventToP,
  intersects,
  inverse,
  multiply,
  pageModel,
  pageSize,
  pctRect,
  pRectToU,
  resizeMatrix,
  transformPoint,
  usePageScale,
  uToP,
  viewDeltaToPage,
  viewPointToPage,
  type ResizeHandle,
} from './geometry';

/** A page of 100 × 200 points before any turn. */
function turnedPage(rotation: number, viewRotation: QuarterTurn = 0) {
  const [width, height] = rotation % 180 ? [200, 100] : [100, 200];
  return { ...pageModel('doc', { id: 1, index: 0, width, height, rotation, label: '1' }), viewRotation };
}

function elementOfWidth(offsetWidth: number) {
  const element = Object.defineProperty(document.createElement('div'), 'offsetWidth', { value: offsetWidth });
  return Object.assign(element, { getBoundingClientRect: () => new DOMRect(1000, 500) });
}

test.each<{ rotation: number; turn: number; shown: Point<'shown'>; size: number[] }>([
  { rotation: 0, turn: 0, shown: [10, 30], size: [100, 200] },
  { rotation: 90, turn: 90, shown: [170, 10], size: [200, 100] },
  { rotation: 540, turn: 180, shown: [90, 170], size: [100, 200] },
  { rotation: -90, turn: 270, shown: [30, 90], size: [200, 100] },
  { rotation: 80, turn: 90, shown: [170, 10], size: [200, 100] }, // as MuPDF draws it
])('a page stored with the rotation $rotation', ({ rotation, turn, shown, size }) => {
  const page = turnedPage(rotation);
  expect(page).toMatchObject({ width: 100, height: 200, rotation: turn });
  expect(pageSize(page)).toEqual(size);
  expect(uToP(page, [10, 30])).toEqual(shown);
  expect(pRectToU(page, [0, 0, size[0]!, size[1]!])).toEqual([0, 0, 100, 200]);
});

test("the pointer is traced back through the tab's rotation and the page's own", () => {
  const page = turnedPage(90, 90);
  expect(viewPointToPage(page, [90, 170])).toEqual([10, 30]);
  expect(viewDeltaToPage(page, [5, 1])).toEqual([-5, -1]);
  expect(eventToP(page, { clientX: 1180, clientY: 840 }, elementOfWidth(400))).toEqual([170, 10]);
});

test('matrices compose from right to left, and only a regular one has an inverse', () => {
  const moveThenDouble = multiply([2, 0, 0, 2, 0, 0], [1, 0, 0, 1, 10, 0]);
  expect(transformPoint(moveThenDouble, [1, 1])).toEqual([22, 2]);
  expect(transformPoint(inverse(moveThenDouble), [22, 2])).toEqual([1, 1]);
  expect(() => inverse([1, 2, 2, 4, 0, 0])).toThrow('Singular transform');
});

test('rectangles count their edges', () => {
  const box: Rect<'page'> = [0, 0, 10, 10];
  expect([contains(box, [10, 0]), contains(box, [10.1, 0])]).toEqual([true, false]);
  expect([intersects(box, [10, 10, 20, 20]), intersects(box, [0, 11, 10, 20])]).toEqual([true, false]);
  expect(bounds([box, [-5, 2, 3, 30]])).toEqual([-5, 0, 10, 30]);
  expect(pctRect(turnedPage(90), [150, 50, 50, 25])).toEqual({ left: '25%', top: '25%', width: '50%', height: '25%' });
});

test.each<{ why: string; box?: Rect<'page'>; handle: ResizeHandle; point: Point<'page'>; aspect?: boolean; matrix: number[] }>([
  { why: 'a corner scales both ways', handle: 'se', point: [200, 75], matrix: [2, 0, 0, 1.5, 0, 0] },
  { why: 'proportions follow the larger move', handle: 'se', point: [200, 75], aspect: true, matrix: [2, 0, 0, 2, 0, 0] },
  { why: 'a side scales one way', handle: 'n', point: [7, -50], aspect: true, matrix: [1, 0, 0, 2, 0, -50] },
  { why: 'no mirroring across the anchor', handle: 'w', point: [150, 0], matrix: [0.02, 0, 0, 1, 98, 0] },
  { why: 'a box without width', box: [0, 0, 0, 50], handle: 'e', point: [3, 0], matrix: [3, 0, 0, 1, 0, 0] },
])('resizing: $why', ({ box = [0, 0, 100, 50], handle, point, aspect = false, matrix }) => {
  expect(resizeMatrix<'page'>(box, handle, point, aspect)).toEqual(matrix.map(value => expect.closeTo(value)));
});

test("a page's scale is 1 until its element is there, and follows a turn of the page", () => {
  const ref: { current: HTMLElement | null } = { current: null };
  const { result, rerender } = renderHook(page => usePageScale(ref, page), { initialProps: turnedPage(0) });
  expect(result.current).toBe(1);
  ref.current = elementOfWidth(400);
  rerender(turnedPage(0));
  expect(result.current).toBe(4);
  rerender(turnedPage(90));
  expect(result.current).toBe(2);
});
