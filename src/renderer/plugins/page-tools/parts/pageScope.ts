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

/** A tool that takes pages away starts on the selected one, or on the one in view; the others mean a whole document. */
export function startingMode(selectedCount: number, takesAway: boolean): ScopeMode {
  if (selectedCount > (takesAway ? 0 : 1)) return 'selected';
  return takesAway ? 'current' : 'all';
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
