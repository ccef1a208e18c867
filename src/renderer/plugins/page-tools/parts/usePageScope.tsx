// The chooser of the pages that a tool works on.
import { useId, useMemo, useState, type ReactNode } from 'react';
import { Check, Section } from '../../../kit/forms';
import { ErrorText } from '../../../kit/messages';
import { formatPageRange, groupedPlural } from '../../../services/pages/pageTexts';
import { indicesOf } from '../../../services/pages/selection';
import { isSelectionMeant, selectionOf } from '../../../services/pages/store';
import type { DocumentTab } from '../../../state/types';
import { fieldOfRadio } from './controls';
import { resolveScope, startingMode, type ScopeMode } from './pageScope';

interface ScopeOptions {
  allowAll?: boolean;
  /** For tools that take the pages away: they start on what is highlighted, even a single page. */
  takesAway?: boolean;
  /** The ids of the pages to start on. They count until another choice is made. */
  startsOn?: number[];
  label?: string;
}

export interface PageScope {
  mode: ScopeMode;
  /** Both in page order, and the same arrays for as long as the choice and the pages stay. */
  ids: number[];
  indices: number[];
  /** The chooser shows it only for a range. */
  error: string | null;
  element: ReactNode;
}

export function usePageScope(tab: DocumentTab, options: ScopeOptions = {}): PageScope {
  const { allowAll = true, takesAway = false, startsOn, label = 'Pages' } = options;
  const { docId, pages } = tab.info;
  const selected = useMemo(() => indicesOf(pages, selectionOf(docId).ids), [docId, pages]);
  const [usualMode] = useState(() => startingMode(isSelectionMeant(tab) ? selected.length : 0, takesAway));
  const given = startsOn && indicesOf(pages, startsOn);
  const [chosenMode, setMode] = useState<ScopeMode>();
  const [typedRange, setRange] = useState<string>();
  const mode = chosenMode ?? (given ? (given.length === pages.length ? 'all' : 'range') : usualMode);
  const range = typedRange ?? (formatPageRange(given ?? selected) || `1-${pages.length}`);
  const scope = useMemo(() => {
    const { indices, error } = resolveScope(mode, { pageCount: pages.length, selected, current: tab.page, range });
    return { indices, error, ids: indices.map(index => pages[index]!.id) };
  }, [mode, pages, selected, tab.page, range]);

  const group = useId();
  const choice = (own: ScopeMode) => ({ radio: group, checked: mode === own, onChange: () => setMode(own) });
  const shownError = mode === 'range' && scope.error;
  const element = (
    <Section title={label}>
      {allowAll && <Check {...choice('all')} label={`All pages (${pages.length.toLocaleString()})`} />}
      <Check
        {...choice('selected')}
        label={`Selected (${selected.length ? groupedPlural(selected.length, 'page') : 'none'})`}
        disabled={!selected.length}
      />
      <Check {...choice('current')} label={`Current page (${tab.page + 1})`} />
      <div className="inline">
        <Check {...choice('range')} label="Range" />
        <input
          aria-label="Page range"
          aria-invalid={Boolean(shownError)}
          placeholder="1-3, 7, 10-"
          value={range}
          {...fieldOfRadio(mode === 'range', () => setMode('range'))}
          onChange={event => {
            setMode('range');
            setRange(event.target.value);
          }}
        />
      </div>
      <ErrorText>{shownError}</ErrorText>
    </Section>
  );
  return { ...scope, mode, element };
}
