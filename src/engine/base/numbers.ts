// Sums and extremes of lists that may be too long to spread into a call.
import { groupBy } from './groups';

export const largest = (values: readonly number[]) => values.reduce((a, b) => Math.max(a, b), -Infinity);
export const smallest = (values: readonly number[]) => values.reduce((a, b) => Math.min(a, b), Infinity);
export const sum = (values: readonly number[]) => values.reduce((a, b) => a + b, 0);
export const mean = (values: readonly number[]) => sum(values) / values.length;
export const spread = (values: readonly number[]) => largest(values) - smallest(values);
export const isNear = (a: number, b: number, tolerance: number) => Math.abs(a - b) <= tolerance;
export const toHalfPoints = (size: number) => Math.round(size * 2) / 2;

/** The upper of two middle values; 0 without any. */
export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
}

/** The first of the items with the highest score. */
export function best<Item>(items: Iterable<Item>, score: (item: Item) => number): Item | undefined {
  let leader: { item: Item; score: number } | undefined;
  for (const item of items) {
    const own = score(item);
    if (!leader || own > leader.score) leader = { item, score: own };
  }
  return leader?.item;
}

/** The first item of the group that weighs most. */
export function commonest<Item>(
  items: readonly Item[],
  keyOf: (item: Item) => unknown,
  weigh: (item: Item) => number,
): Item | undefined {
  return best(groupBy(items, keyOf), group => sum(group.map(weigh)))?.[0];
}
