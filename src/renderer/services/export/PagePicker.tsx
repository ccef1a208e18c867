// Which pages a dialog exports.
import { useState } from 'react';
import { errorText } from '../../kit/errorText';
import { Field } from '../../kit/forms';
import { tabFor, useApp } from '../../state/store';
import { parsePageRange } from './parsePageRange';
import './PagePicker.css';

interface PageChoice {
  scope: 'all' | 'current' | 'range';
  range: string;
}

export interface ChosenPages extends PageChoice {
  pageCount: number;
  indices: number[];
  /** Why the range chooses nothing. */
  error?: string;
  choose(changed: Partial<PageChoice>): void;
}

export function usePages(docId: string, firstScope: PageChoice['scope']): ChosenPages {
  const [choice, setChoice] = useState<PageChoice>({ scope: firstScope, range: '' });
  const pageCount = useApp(() => tabFor(docId)?.info.pageCount ?? 0);
  const current = useApp(() => tabFor(docId)?.page ?? 0);
  const chosen = { ...choice, pageCount, choose: (changed: Partial<PageChoice>) => setChoice({ ...choice, ...changed }) };
  try {
    const { scope, range } = choice;
    return { ...chosen, indices: scope === 'current' ? [current] : parsePageRange(scope === 'all' ? '' : range, pageCount) };
  } catch (error) {
    return { ...chosen, indices: [], error: errorText(error) };
  }
}

export function PagePicker({ pages: { scope, range, pageCount, choose } }: { pages: ChosenPages }) {
  return (
    <Field label="Pages">
      <span className="page-picker">
        <select
          aria-label="Pages to export"
          value={scope}
          onChange={event => choose({ scope: event.target.value as typeof scope })}
        >
          <option value="all">All pages ({pageCount})</option>
          <option value="current">Current page</option>
          <option value="range">Page range</option>
        </select>
        {scope === 'range' && (
          <input
            aria-label="Page range"
            placeholder="For example 1-3, 5"
            spellCheck={false}
            value={range}
            onChange={event => choose({ range: event.target.value })}
          />
        )}
      </span>
    </Field>
  );
}
