/*
 * Table tests for the mode that a tool starts in and for the pages that a mode stands for, where
 * the last column holds either 0-based indices or the error text.
 */
import { expect, test } from 'vitest';
import { resolveScope, startingMode, type ScopeMode } from './pageScope';

test.each<[selected: number, takesAway: boolean, ScopeMode]>([
  [0, false, 'all'],
  [1, false, 'all'],
  [2, false, 'selected'],
  [0, true, 'current'],
  [1, true, 'selected'],
])('%i selected, for a tool that takes pages away: %s', (selected, takesAway, mode) => {
  expect(startingMode(selected, takesAway)).toBe(mode);
});

test.each<[ScopeMode, range: string, number[] | string]>([
  ['range', '', [0, 1, 2]],
  ['range', '3, 1, 3', [0, 2]],
  ['range', '0', 'Page 0 is outside this document (1-3).'],
  ['current', '0', [1]],
  ['selected', '', 'Choose at least one page.'],
])('%s, with the range "%s"', (mode, range, outcome) => {
  // The range "3, 1, 3" gives [0, 2]: in page order and without the repeat. A range is read only
  // in its own mode, so "0" does no harm under 'current'.
  const { indices, error } = resolveScope(mode, { pageCount: 3, selected: [], current: 1, range });
  expect(error ?? indices).toEqual(outcome);
});
