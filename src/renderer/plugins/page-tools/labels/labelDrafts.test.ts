/*
 * Checks which row and field tableProblem blames for a faulty table, and where nextStart places an
 * added range. Rows are given as typed text with 1-based pages, whereas nextStart works with
 * 0-based indices.
 */
import { expect, test } from 'vitest';
import { draftOf, nextStart, plainRange, tableProblem } from './labelDrafts';

/**
 * Each row is its first page and its start number, which is 1 if left out.
 */
const typed = (rows: string[][]) => rows.map(([start = '', first = '1']) => ({ ...draftOf(plainRange(0)), start, first }));

// Rows may stand in any order. In the last case two rows share page 1, yet the fault on page 4 is
// told because it comes later by page.
test.each([
  { rows: [['5'], ['1']] },
  { rows: [], problem: 'The first range must start at page 1.' },
  { rows: [['4'], ['2']], problem: 'The first range must start at page 1.', at: [1, 'start'] },
  { rows: [['1'], ['']], problem: 'Start pages must be between 1 and 6.', at: [1, 'start'] },
  { rows: [['1'], ['7']], problem: 'Start pages must be between 1 and 6.', at: [1, 'start'] },
  { rows: [['1'], ['2.5']], problem: 'Start pages must be between 1 and 6.', at: [1, 'start'] },
  { rows: [['3'], ['1'], ['3']], problem: 'Two ranges start on the same page.', at: [2, 'start'] },
  { rows: [['4', ''], ['1'], ['1']], problem: 'Numbers must start at 1 or more.', at: [0, 'first'] },
])('rows $rows of six pages: $problem', ({ rows, problem, at: [row, field] = [-1, 'start'] }) => {
  const drafts = typed(rows);
  // Without "at" the row is looked up at -1 and is undefined, which toEqual treats like a missing
  // property.
  expect(tableProblem(drafts, 6)).toEqual(problem && { text: problem, row: drafts[row as number], field });
});

// In the third case the index behind the last range would be 6, so it is held at 5, the last of
// six pages.
test.each([
  { starts: [0, 4], viewed: 1, pageCount: 20, next: 5 },
  { starts: [0, 4], viewed: 8, pageCount: 20, next: 8 },
  { starts: [0, 5], viewed: 1, pageCount: 6, next: 5 },
  { starts: [], viewed: 2, pageCount: 6, next: 2 },
])('a range added behind $starts, with $viewed in view, starts at $next', ({ starts, viewed, pageCount, next }) => {
  expect(nextStart(starts.map(plainRange), viewed, pageCount)).toBe(next);
});
