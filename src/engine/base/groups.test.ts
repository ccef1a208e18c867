import { expect, test } from 'vitest';
import { joinPairs } from './groups';

type Interval = [number, number];
const join = (a: Interval, b: Interval): Interval | undefined =>
  b[0] >= a[0] && b[0] <= a[1] + 2 && b[1] - a[0] < 30 ? [a[0], Math.max(a[1], b[1])] : undefined;

/** Starts again after every join. */
function plainly(list: Interval[], inAnyOrder: boolean): Interval[] {
  for (const [first, a] of list.entries()) {
    const second = list.findIndex((b, index) => (inAnyOrder ? index !== first : index > first) && join(a, b));
    if (second >= 0) return plainly(list.with(first, join(a, list[second]!)!).toSpliced(second, 1), inAnyOrder);
  }
  return list;
}

test.each(['any order', 'list order'] as const)('joins in %s as a search that always starts again would', order => {
  for (let step = 1; step < 101; step++) {
    const list = Array.from({ length: 30 }, (_, index): Interval => [(index * step) % 101, ((index * step) % 101) + (index % 4)]);
    expect(joinPairs(list, join, order)).toEqual(plainly(list, order === 'any order'));
  }
});
