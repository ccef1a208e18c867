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

export interface TableProblem {
  text: string;
  /** The field at fault; no row where there is none. */
  row?: LabelDraft;
  field: 'start' | 'first';
}

/** Of several faulty rows, the last by page is told. */
export function tableProblem(drafts: LabelDraft[], pageCount: number): TableProblem | undefined {
  const rows = drafts.toSorted((a, b) => Number(a.start) - Number(b.start));
  const ranges = rangesOf(rows);
  function problemOf({ start, first }: LabelRange, position: number): TableProblem | undefined {
    const problem = (field: TableProblem['field'], text: string) => ({ text, row: rows[position], field });
    if (!Number.isInteger(start) || start < 0 || start >= pageCount)
      return problem('start', `Start pages must be between 1 and ${pageCount}.`);
    if (start === ranges[position - 1]?.start) return problem('start', 'Two ranges start on the same page.');
    return Number.isInteger(first) && first >= 1 ? undefined : problem('first', 'Numbers must start at 1 or more.');
  }
  const found = ranges.map(problemOf).findLast(Boolean);
  if (found || ranges[0]?.start === 0) return found;
  return { text: 'The first range must start at page 1.', row: rows[0], field: 'start' };
}

/** The index at which an added range begins: behind all others, and not before the page in view. */
export function nextStart(ranges: LabelRange[], viewedIndex: number, pageCount: number): number {
  return Math.min(pageCount - 1, Math.max(viewedIndex, ...ranges.map(({ start }) => Math.floor(start) + 1)));
}
