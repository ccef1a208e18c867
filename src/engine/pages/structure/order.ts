// New orders of a document's pages. An order lists, for each place, the index that its page has now.
import { ascending, indexesBetween } from '../../../shared/pages/pageRange';

/** The `chosen` pages stand together, in the order given, at the gap `before` of the present order. */
export function moved(pageCount: number, chosen: number[], before: number): number[] {
  const moving = new Set(chosen);
  const staying = (start: number, end: number) => indexesBetween(start, end).filter(index => !moving.has(index));
  return [...staying(0, before), ...chosen, ...staying(before, pageCount)];
}

/** The `chosen` pages swap among their own places. */
export function reversed(pageCount: number, chosen: number[]): number[] {
  const order = indexesBetween(0, pageCount);
  const places = ascending(chosen);
  places.forEach((place, position) => (order[place] = places.at(-1 - position)!));
  return order;
}

/** Takes in turn one of the pages before `splitAt`, the fronts, and one of the rest, the backs. */
export function interleaved(pageCount: number, splitAt: number, backReversed: boolean): number[] {
  const fronts = indexesBetween(0, splitAt);
  const backs = indexesBetween(splitAt, pageCount);
  if (backReversed) backs.reverse();
  return indexesBetween(0, pageCount)
    .flatMap(sheet => [fronts[sheet], backs[sheet]])
    .filter(index => index !== undefined);
}
