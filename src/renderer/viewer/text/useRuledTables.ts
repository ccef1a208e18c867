// Reads the tables that a page draws with lines, once some of its text is selected: who copies needs them, and nobody else.
import { useEffect, useState } from 'react';
import type { RuledTable } from '../../../shared/operations/core';
import { PRIORITY } from '../../engine-client/priorities';
import { engine } from '../../state/engine';
import type { PageVersion } from '../images/pageImages';

/** None until they have been read. Where that fails, text is copied without them. */
export function useRuledTables({ docId, pageId, revision }: PageVersion, isSelected: boolean): RuledTable[] | undefined {
  const [tables, setTables] = useState<RuledTable[]>();

  useEffect(() => {
    if (!isSelected) return;
    const run = new AbortController();
    const { signal } = run;
    engine.call('core.ruledTables', { docId, pageId }, { priority: PRIORITY.text, signal }).then(
      found => signal.aborted || setTables(found),
      () => signal.aborted || setTables([]),
    );
    return () => {
      run.abort();
      setTables(undefined);
    };
  }, [docId, pageId, revision, isSelected]);

  return tables;
}
