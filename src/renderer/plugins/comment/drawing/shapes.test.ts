import { expect, test } from 'vitest';
import type { Point } from '../../../../shared/pageSpaces';
import { DEFAULT_STYLES } from '../tools/toolStore';
import { constrain, inkSpec, shapeSpec, snapAngle } from './shapes';

test.each([
  { by: 'a mouse', pressure: 0.5, width: 2 },
  { by: 'a hard pen', pressure: 1, width: 2.8 },
  { by: 'a soft pen', pressure: 0.1, width: 1.36 },
])('a dot drawn by $by is $width wide', ({ pressure, width }) => {
  const { borderWidth, ink } = inkSpec([[{ point: [10, 10], pressure }]], DEFAULT_STYLES.ink);
  expect([borderWidth, ink?.flat(2)]).toEqual([expect.closeTo(width), [10, 10, 10.5, 10.5]]);
});

test('a click makes a shape of the usual size, and Shift a square or an eighth of a turn', () => {
  const from: Point<'shown'> = [100, 100];
  expect(shapeSpec('rect', from, [102, 102], DEFAULT_STYLES.rect).rect).toEqual([60, 75, 140, 125]);
  expect(shapeSpec('rect', from, [103, 101], DEFAULT_STYLES.rect).rect).toEqual([100, 100, 103, 101]);
  expect(shapeSpec('line', from, from, DEFAULT_STYLES.line).line).toEqual([from, [180, 100]]);
  expect(constrain(from, [90, 70])).toEqual([70, 70]);
  expect(snapAngle(from, [124, 107])).toEqual([125, 100]);
});
