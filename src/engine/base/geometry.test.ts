import { expect, test } from 'vitest';
import { concat, expand, intersect, invert, point, transformRect, translate, union, type Matrix } from './geometry';

test('matrices apply from left to right', () => {
  const double: Matrix = [2, 0, 0, 2, 0, 0];
  expect(point([0, 0], concat(translate(10, 0), double))).toEqual([20, 0]);
  expect(point([0, 0], concat(double, translate(10, 0)))).toEqual([10, 0]);
});

test('a matrix and its inverse undo each other', () => {
  const skewed: Matrix = [1, 2, 3, 4, 5, 6];
  expect(invert([2, 0, 0, 2, 10, 20])).toEqual([0.5, 0, 0, 0.5, -5, -10]);
  expect(point(point([7, 9], skewed), invert(skewed))).toEqual([7, 9]);
});

test.each<[Matrix]>([[[1, 2, 2, 4, 0, 0]], [[1e-13, 0, 0, 1, 0, 0]], [[NaN, 0, 0, 1, 0, 0]]])('%j is singular', matrix => {
  expect(() => invert(matrix)).toThrow('Singular matrix');
});

test('rectangles', () => {
  expect(transformRect([0, 0, 10, 10], [0, 1, -1, 0, 0, 0])).toEqual([-10, 0, 0, 10]);
  expect(expand([0, 0, 10, 10], 2)).toEqual([-2, -2, 12, 12]);
  expect(union([0, 5, 1, 6], [3, 0, 4, 1])).toEqual([0, 0, 4, 6]);
  expect(intersect([0, 0, 10, 10], [5, -5, 20, 5])).toEqual([5, 0, 10, 5]);
  expect(intersect([0, 0, 1, 1], [5, 5, 6, 6])).toEqual([5, 5, 5, 5]);
});
