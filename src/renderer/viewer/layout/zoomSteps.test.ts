import { expect, test } from 'vitest';
import { stepZoom } from './zoomSteps';

test.each([
  { from: 1, up: 1.1, down: 0.9 },
  { from: 1.0004, up: 1.1, down: 0.9 },
  { from: 0.9996, up: 1.1, down: 0.9 },
  { from: 0.3, up: 0.33, down: 0.25 },
  { from: 0.1, up: 0.25, down: 0.1 },
  { from: 64, up: 64, down: 48 },
  { from: 70, up: 64, down: 64 },
])('from $from the steps lead to $up and $down', ({ from, up, down }) => {
  expect([stepZoom(from, 1), stepZoom(from, -1)]).toEqual([up, down]);
});
