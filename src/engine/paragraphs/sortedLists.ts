// Searches in lists that are sorted by a number, which keeps detection fast on pages of many thousand runs.

/** The items whose number lies from `low` to `high`, in their order. */
export function* within<Item>(sorted: readonly Item[], numberOf: (item: Item) => number, low: number, high: number) {
  let first = 0;
  for (let last = sorted.length; first < last;) {
    const middle = (first + last) >>> 1;
    if (numberOf(sorted[middle]!) < low) first = middle + 1;
    else last = middle;
  }
  for (let index = first; index < sorted.length && numberOf(sorted[index]!) <= high; index++) yield sorted[index]!;
}

/** Finds the items whose number lies within a distance of a value. Those without a finite number are never found. */
export function indexBy<Item>(items: readonly Item[], numberOf: (item: Item) => number) {
  const sorted = items.filter(item => Number.isFinite(numberOf(item))).sort((a, b) => numberOf(a) - numberOf(b));
  return (value: number, distance: number) => within(sorted, numberOf, value - distance, value + distance);
}

/** The first item that passes; the rest is not looked at. */
export function firstOf<Item>(items: Iterable<Item>, passes: (item: Item) => boolean): Item | undefined {
  for (const item of items) if (passes(item)) return item;
  return undefined;
}
