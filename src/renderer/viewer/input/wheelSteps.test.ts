/*
 * Runs rows of made-up wheel events through `wheelSteps` and compares the answer to each one.
 */
import { expect, test } from 'vitest';
import { wheelSteps } from './wheelSteps';

// Deltas under 30 pixels wait for a sum of 60: -20 four times sums to 20, 40, 60 and a step, then
// 20 again.
test.each([
  { why: 'a notch acts at once', deltas: [-100, 100], steps: [1, -1] },
  { why: 'small deltas add up', deltas: [-20, -20, -20, -20], steps: [0, 0, 1, 0] },
  { why: 'turning round starts the sum again', deltas: [25, 25, -25, 25, 25], steps: [0, 0, 0, 0, 0] },
  { why: 'so does a pause', deltas: [25, 25, 25], apart: 301, steps: [0, 0, 0] },
  { why: 'a line is a notch', deltas: [1, 0], deltaMode: 1, steps: [-1, 0] },
])('$why', ({ deltas, apart = 10, deltaMode = 0, steps }) => {
  const stepOf = wheelSteps();
  expect(deltas.map((deltaY, index) => stepOf({ deltaY, deltaMode, timeStamp: index * apart }))).toEqual(steps);
});
