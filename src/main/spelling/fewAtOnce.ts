// Works through a list a few items at a time.

const AT_ONCE = 3;

/** The results are in the order of the items. */
export async function fewAtOnce<Item, Result>(items: readonly Item[], run: (item: Item) => Promise<Result>): Promise<Result[]> {
  const results: Result[] = [];
  const untaken = items.entries();
  async function work(): Promise<void> {
    for (const [index, item] of untaken) results[index] = await run(item);
  }
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return results;
}
