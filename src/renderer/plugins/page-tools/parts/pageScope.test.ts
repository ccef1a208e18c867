import { expect, test } from 'vitest';
import { resolveScope, startingMode, type ScopeMode } from './pageScope';

test.each<[selected: number, allowAll: boolean, preferred: ScopeMode | undefined, ScopeMode]>([
  [1, true, undefined, 'all'],
  [1, false, undefined, 'current'],
  [2, true, undefined, 'selected'],
  [1, true, 'selected', 'selected'],
  [0, true, 'selected', 'all'],
])('%i selected, all offered: %s, preferred: %s', (selected, allowAll, preferred, mode) => {
  expect(startingMode(selected, allowAll, preferred)).toBe(mode);
});

test.each<[ScopeMode, range: string, number[] | string]>([
  ['range', '', [0, 1, 2]],
  ['range', '3, 1, 3', [0, 2]],
  ['range', '0', 'Page 0 is outside this document (1-3).'],
  ['current', '0', [1]],
  ['selected', '', 'Choose at least one page.'],
])('%s, with the range "%s"', (mode, range, outcome) => {
  const { indices, error } = resolveScope(mode, { pageCount: 3, selected: [], current: 1, range });
  expect(error ?? indices).toEqual(outcome);
});
