// The rows of the page label table as they are typed, and the ranges that they stand for.
import type { LabelRange, LabelStyle } from '../../../../shared/pages/labels';

export interface LabelDraft {
  key: number;
  /** The 1-based number of the range's first page. */
  start: string;
  style: LabelStyle;
  prefix: string;
  first: string;
}

let lastKey = 0;

export function draftOf({ start, style, prefix, first }: LabelRange): LabelDraft {
  return { key: ++lastKey, start: String(start + 1), style, prefix, first: String(first) };
}

/** Counts 1, 2, 3 from the page with that index. */
export function plainRange(start: number): LabelRange {
  return { start, style: 'D', prefix: '', first: 1 };
}

export function rangesOf(drafts: LabelDraft[]): LabelRange[] {
  const ranges = drafts.map(({ start, style, prefix, first }) => ({
    start: Number(start) - 1,
    style,
    prefix,
    first: Number(first),
  }));
  return ranges.sort((a, b) => a.start - b.start);
}

/** Of several faulty ranges, the last is told. */
export function rangesProblem(ranges: LabelRange[], pageCount: number): string | null {
  function problemOf({ start, first }: LabelRange, position: number): string | null {
    if (!Number.isInteger(start) || start < 0 || start >= pageCount) return `Start pages must be between 1 and ${pageCount}.`;
    if (start === ranges[position - 1]?.start) return 'Two ranges start on the same page.';
    return Number.isInteger(first) && first >= 1 ? null : 'Numbers must start at 1 or more.';
  }
  return ranges.map(problemOf).findLast(Boolean) ?? (ranges[0]?.start === 0 ? null : 'The first range must start at page 1.');
}

/** The index at which an added range begins: behind all others, and not before the page in view. */
export function nextStart(ranges: LabelRange[], viewedIndex: number, pageCount: number): number {
  return Math.min(pageCount - 1, Math.max(viewedIndex, ...ranges.map(({ start }) => Math.floor(start) + 1)));
}
