import { expect, test } from 'vitest';
import type { Rect } from '../../../../shared/pageSpaces';
import { transformRect } from '../../../geometry';
import type { Annotation } from '../store/annotationStore';
import { beginGesture, dragTo } from './gesture';

const PAGE: Rect<'shown'> = [0, 0, 600, 800];

test('a stamp that is dragged to the next page stays in reach', () => {
  const stamp = { type: 'Stamp', bounds: [100, 600, 200, 650], rect: [100, 600, 200, 650] } as Annotation;
  const { matrix } = dragTo(beginGesture(stamp, [150, 620]), [160, 1000], false, PAGE);
  expect(matrix).toEqual([1, 0, 0, 1, 10, 188]);
});

test("a callout's frame follows its handle from where it stands, wherever the handle was taken", () => {
  const callout = { type: 'FreeText', bounds: [0, 0, 200, 100], rect: [100, 0, 200, 20], callout: [[0, 100]] } as Annotation;
  const { matrix, box } = dragTo(beginGesture(callout, [204, 97], 'se'), [254, 122], false, PAGE);
  expect(transformRect(matrix, box)).toEqual([0, 0, 250, 125]);
});
