// Ways to gather things: by a key, as neighbours in a list, as connected sets, and by joining pairs until none is left.

/** The groups come in the order of their first items. */
export function groupBy<Item>(items: Iterable<Item>, keyOf: (item: Item, index: number) => unknown): Item[][] {
  const groups = new Map<unknown, Item[]>();
  let index = 0;
  for (const item of items) {
    const key = keyOf(item, index++);
    if (!groups.has(key)) groups.set(key, []);
    groups.get(key)!.push(item);
  }
  return [...groups.values()];
}

/** Cuts a list before every item that does not belong to the group in front of it. */
export function stretches<Item>(
  items: readonly Item[],
  belongs: (item: Item, group: Item[], index: number) => boolean,
): Item[][] {
  const groups: Item[][] = [];
  items.forEach((item, index) => {
    const group = groups.at(-1);
    if (group && belongs(item, group, index)) group.push(item);
    else groups.push([item]);
  });
  return groups;
}

/** Each item but the first, behind the one before it. */
export function neighbours<Item>(items: readonly Item[]): [Item, Item][] {
  return items.slice(1).map((item, index) => [items[index]!, item]);
}

/** Union-find over the positions of a list. */
export class ConnectedSets<Item> {
  private readonly parents: number[];

  constructor(private readonly items: readonly Item[]) {
    this.parents = items.map((_, index) => index);
  }

  join(a: number, b: number): void {
    this.parents[this.find(a)] = this.find(b);
  }

  groups(): Item[][] {
    return groupBy(this.items, (_, index) => this.find(index));
  }

  private find(index: number): number {
    const { parents } = this;
    while (parents[index] !== index) index = parents[index] = parents[parents[index]!]!;
    return index;
  }
}

/**
 * Joins the first pair that can be joined, in the place of its first item, until there is none. A join changes one item
 * only, so what has found no partner before is compared with that item alone.
 */
export function joinPairs<Item>(
  items: readonly Item[],
  join: (first: Item, second: Item) => Item | undefined,
  order: 'any order' | 'list order',
): Item[] {
  const list: (Item | undefined)[] = [...items];

  function joinAt(first: number, second: number): boolean {
    if (first === second || (order === 'list order' && second < first)) return false;
    const joined = list[first] && list[second] && join(list[first], list[second]);
    if (!joined) return false;
    list[first] = joined;
    list[second] = undefined;
    return true;
  }
  const joinWithAny = (first: number) => list[first] !== undefined && list.some((_, second) => joinAt(first, second));

  /** Answers where the next join took place, among the items up to `reached`. */
  function joinAgain(changed: number, reached: number): number | undefined {
    for (let first = 0; first <= reached; first++) {
      if (first === changed ? joinWithAny(first) : joinAt(first, changed)) return first;
    }
  }

  for (let reached = 0; reached < list.length; reached++) {
    let changed = joinWithAny(reached) ? reached : undefined;
    while (changed !== undefined) changed = joinAgain(changed, reached);
  }
  return list.filter(item => item !== undefined);
}
