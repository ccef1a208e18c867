// What the benchmarks share.

/** A figure's name ends with its unit: `…Ms`, `…Ratio`, `…Bytes`. */
export type Figures = Record<string, number>;

export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}

/** How many milliseconds `work` takes. */
export async function timed(work: () => unknown): Promise<number> {
  const from = performance.now();
  await work();
  return performance.now() - from;
}

/** The median of what several runs answer. */
export async function medianOf(runs: number, measure: () => number | Promise<number>): Promise<number> {
  const values = [];
  for (let run = 0; run < runs; run++) values.push(await measure());
  return median(values);
}
