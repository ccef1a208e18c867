// Which pages a dialog exports.
import { useState } from 'react';
import { Select, type Option } from '../../kit/choices';
import { errorText } from '../../kit/errorText';
import { Field } from '../../kit/forms';
import { ErrorText } from '../../kit/messages';
import { tabFor, useApp } from '../../state/store';
import { parseExportRange } from './parseExportRange';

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
    return { ...chosen, indices: scope === 'current' ? [current] : parseExportRange(scope === 'all' ? '' : range, pageCount) };
  } catch (error) {
    return { ...chosen, indices: [], error: errorText(error) };
  }
}

export function PagePicker({ pages: { scope, range, pageCount, error, choose } }: { pages: ChosenPages }) {
  const scopes: Option<typeof scope>[] = [
    ['all', `All pages (${pageCount})`],
    ['current', 'Current page'],
    ['range', 'Page range'],
  ];
  return (
    <Field label="Pages">
      <span className="inline">
        <Select label="Pages to export" options={scopes} value={scope} onChange={scope => choose({ scope })} />
        {scope === 'range' && (
          <input
            aria-label="Page range"
            aria-invalid={Boolean(error)}
            placeholder="For example 1-3, 5"
            spellCheck={false}
            value={range}
            onChange={event => choose({ range: event.target.value })}
          />
        )}
      </span>
      <ErrorText>{error}</ErrorText>
    </Field>
  );
}
