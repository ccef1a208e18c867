// The chooser of the pages that a tool works on.
import { useId, useMemo, useState, type ReactNode } from 'react';
import { Check, Section } from '../../../kit/forms';
import { ErrorText } from '../../../kit/messages';
import { formatPageRange, groupedPlural } from '../../../services/pages/pageTexts';
import { indicesOf } from '../../../services/pages/selection';
import { selectionOf } from '../../../services/pages/store';
import type { DocumentTab } from '../../../state/types';
import { fieldOfRadio } from './controls';
import { resolveScope, startingMode, type ScopeMode } from './pageScope';

interface ScopeOptions {
  allowAll?: boolean;
  /** The mode to start in. */
  preferred?: ScopeMode;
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

export function usePageScope(tab: DocumentTab, { allowAll = true, preferred, label = 'Pages' }: ScopeOptions = {}): PageScope {
  const { docId, pages } = tab.info;
  const selected = useMemo(() => indicesOf(pages, selectionOf(docId).ids), [docId, pages]);
  const [mode, setMode] = useState(() => startingMode(selected.length, allowAll, preferred));
  const [range, setRange] = useState(() => formatPageRange(selected) || `1-${pages.length}`);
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
