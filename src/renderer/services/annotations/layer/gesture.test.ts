import { expect, test } from 'vitest';
import { transformRect } from '../../../geometry';
import type { Annotation } from '../store/annotationStore';
import { beginGesture, dragTo } from './gesture';

test("a callout's frame follows its handle from where it stands, wherever the handle was taken", () => {
  const callout = { type: 'FreeText', bounds: [0, 0, 200, 100], rect: [100, 0, 200, 20], callout: [[0, 100]] } as Annotation;
  const { matrix, box } = dragTo(beginGesture(callout, [204, 97], 'se'), [254, 122], false);
  expect(transformRect(matrix, box)).toEqual([0, 0, 250, 125]);
});
