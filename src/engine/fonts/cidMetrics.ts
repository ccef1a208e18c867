// The width tables of a composite font's descendant, by CID.
import type { PDFObject } from 'mupdf';
import { get, n, numbers } from '../base/pdfObjects';
import { BoundedMap, MAX_RANGE } from './BoundedMap';
import type { VerticalMetrics } from './types';

export function cidWidths(descendant: PDFObject): Map<number, number> {
  return readTable(get(descendant, 'W'), 1, (values, at) => values[at]!);
}

export function cidVertical(descendant: PDFObject): Map<number, VerticalMetrics> {
  // The table gives the advance first, then x and y.
  return readTable(get(descendant, 'W2'), 3, (values, at) => ({ advance: values[at]!, x: values[at + 1]!, y: values[at + 2]! }));
}

/** Reads entries "first [metrics…]" and "first last metrics" until something else comes. One CID's metrics are `size` numbers. */
function readTable<Metrics>(
  table: PDFObject,
  size: number,
  metricsAt: (values: number[], at: number) => Metrics,
): Map<number, Metrics> {
  const map = new BoundedMap<Metrics>();
  const { length } = table;
  let at = 0;
  // No entry is shorter than two elements, so a single one left at the end is ignored.
  while (at + 1 < length && !map.isFull) {
    const first = n(table.get(at++), NaN);
    const second = table.get(at++);
    if (Number.isNaN(first)) break;
    if (second.isArray()) {
      const values = numbers(second);
      // Rounding down drops an incomplete last group: seven numbers with a `size` of 3 set two
      // CIDs.
      map.setRange(first, Math.floor(values.length / size), distance => metricsAt(values, distance * size));
      continue;
    }
    // Reading moves `at` past the metrics to the next entry. A missing or odd number becomes NaN
    // and ends the table.
    const values = Array.from({ length: size }, () => n(table.get(at++), NaN));
    if (!second.isNumber() || values.includes(NaN)) break;
    const metrics = metricsAt(values, 0);
    // All CIDs of the range share one metrics object. "10 11 250" counts 11 - 10 + 1 = 2 codes; a
    // last CID below the first sets nothing.
    map.setRange(first, Math.min(second.asNumber() - first + 1, MAX_RANGE), () => metrics);
  }
  return map.entries;
}
