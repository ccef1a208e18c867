// The pages that a tool works on, by the four ways to choose them.
import { indexesBetween, parsePageRange } from '../../../../shared/pages/pageRange';
import { rangeError } from '../../../services/pages/pageTexts';

export type ScopeMode = 'all' | 'selected' | 'current' | 'range';

/** `selected` and `current` are 0-based. */
export interface ScopeChoices {
  pageCount: number;
  selected: number[];
  current: number;
  range: string;
}

export function startingMode(selectedCount: number, allowAll: boolean, preferred?: ScopeMode): ScopeMode {
  if (preferred && (preferred !== 'selected' || selectedCount > 0)) return preferred;
  if (selectedCount > 1) return 'selected';
  return allowAll ? 'all' : 'current';
}

export function resolveScope(mode: ScopeMode, choices: ScopeChoices): { indices: number[]; error: string | null } {
  const error = mode === 'range' ? rangeError(choices.range, choices.pageCount) : null;
  if (error) return { indices: [], error };
  const indices = indicesIn(mode, choices);
  return { indices, error: indices.length ? null : 'Choose at least one page.' };
}

function indicesIn(mode: ScopeMode, { pageCount, selected, current, range }: ScopeChoices): number[] {
  if (mode === 'all') return indexesBetween(0, pageCount);
  if (mode === 'selected') return selected;
  if (mode === 'range') return parsePageRange(range, pageCount);
  return current < pageCount ? [current] : [];
}
