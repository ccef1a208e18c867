// Where label ranges begin after pages have come or gone. A range keeps its first number.
import { normaliseRanges, type LabelRange } from '../../../shared/pages/labels';

/** New pages continue the range of the page before them; at the front they join the first range. */
export function afterInsert(ranges: LabelRange[], at: number, count: number): LabelRange[] {
  return ranges.map(range => (range.start >= Math.max(at, 1) ? { ...range, start: range.start + count } : range));
}

export function afterDelete(ranges: LabelRange[], deleted: ReadonlySet<number>, oldCount: number): LabelRange[] {
  const survivorsBefore = [0];
  for (let index = 0; index < oldCount; index++) survivorsBefore.push(survivorsBefore[index]! + (deleted.has(index) ? 0 : 1));
  const moved = ranges.map(range => ({ ...range, start: survivorsBefore[Math.min(range.start, oldCount)]! }));
  return normaliseRanges(moved, oldCount - deleted.size);
}

/** After `removed` pages from the index `start` have been replaced by `added` others. */
export function relabelReplace(ranges: LabelRange[], start: number, removed: number, added: number): LabelRange[] {
  if (removed === added) return ranges;
  return ranges
    .filter(range => range.start <= start || range.start >= start + removed)
    .map(range => (range.start > start ? { ...range, start: range.start + added - removed } : range));
}
