import { expect, test } from 'vitest';
import type { Point } from '../../../shared/pageSpaces';
import type { SelectionItem } from '../../host/types';
import { bounds, pageModel, transformRect } from '../../geometry';
import { alignment, boxInView, draggedCrop, fromView, placement, type AlignMode } from './objectGeometry';

test.each<[number, number, Point<'shown'> | undefined, number[]]>([
  [100, 50, undefined, [256, 371, 356, 421]],
  [2000, 1000, undefined, [61.2, 273.6, 550.8, 518.4]],
  [100, 50, [10, 20], [10, 20, 110, 70]],
])('a picture of %i by %i pixels at %j', (width, height, point, rect) => {
  expect(placement(width, height, [0, 0, 612, 792], point)).toEqual(rect.map(edge => expect.closeTo(edge)));
});

test.each<[AlignMode, number[]]>([
  ['left', [0, 0, 0]],
  ['centre', [45, 40, 45]],
  ['right', [90, 80, 90]],
  ['horizontal', [0, 40, 90]],
  ['top', [0, 15, 90]],
])('aligning %s leaves the left edges at %j', (mode, edges) => {
  const spans = [
    [90, 100],
    [0, 10],
    [15, 35],
  ];
  const items = spans.map(([x0, x1]) => ({ id: String(x0), bounds: [x0, 0, x1, 10] }) as SelectionItem);
  expect(
    alignment(items, mode)
      .map(({ id, matrix }) => Number(id) + matrix[4])
      .sort(),
  ).toEqual(edges.toSorted());
});

test.each([0, 90, 180, 270])('on a page turned by %i, left is what is seen at the left', rotation => {
  const page = pageModel('a', { id: 1, index: 0, width: 600, height: 800, rotation, label: '' });
  const items = [
    [10, 20, 40, 30],
    [100, 200, 130, 250],
  ].map((box, index) => ({ id: String(index), bounds: box }) as SelectionItem);
  const seen = items.map(item => ({ id: item.id, bounds: boxInView(page, [item]) }));
  const aligned = alignment(seen, 'left').map(({ id, matrix }) => {
    const item = items[Number(id)]!;
    return boxInView(page, [{ ...item, bounds: transformRect(fromView(page, matrix), item.bounds) }]);
  });
  const left = bounds(seen.map(item => item.bounds))[0];
  expect(aligned.map(box => box[0])).toEqual([left, left]);
});

test('a crop stays inside the picture and never gets empty', () => {
  expect(draggedCrop([10, 10, 50, 50], 'nw', [-99, 99], [0, 0, 60, 60])).toEqual([0, 49, 50, 50]);
});
