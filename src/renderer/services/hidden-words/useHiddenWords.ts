// After a search has answered: which pages show words that it can't find. To tell them, each page has to be drawn, so nobody waits.
import { useEffect, useState } from 'react';
import type { HiddenWords } from '../../../shared/operations/core';
import { engine } from '../../state/engine';
import { tabFor, useRevision } from '../../state/store';

interface PagesLookedAt {
  /** By number. */
  hidden: ReadonlyMap<number, HiddenWords>;
  done: number;
}

const NONE: PagesLookedAt = { hidden: new Map(), done: 0 };

/** Looks while `isFree`, from the first page on; what was found stays until the document changes. */
export function useHiddenWords(docId: string, isFree: boolean): PagesLookedAt {
  const revision = useRevision(docId);
  const [looked, setLooked] = useState(NONE);
  useEffect(() => setLooked(NONE), [docId, revision]);
  useEffect(() => {
    if (!isFree) return;
    const looking = new AbortController();
    void lookAtPages(docId, looking.signal, (page, words) =>
      setLooked(({ hidden }) => ({
        hidden: words && !hidden.has(page) ? new Map([...hidden, [page, words]]) : hidden,
        done: page,
      })),
    );
    return () => looking.abort();
  }, [docId, revision, isFree]);
  return looked;
}

/** Page by page, between which the engine is free to do what the user waits for. */
async function lookAtPages(
  docId: string,
  signal: AbortSignal,
  tell: (page: number, words: HiddenWords | undefined) => void,
): Promise<void> {
  for (const { id, index } of tabFor(docId)?.info.pages ?? []) {
    // Of a page that can't be drawn, the search and the viewer tell.
    const words = await engine.call('core.hiddenWords', { docId, pageId: id }, { signal }).catch(() => undefined);
    if (signal.aborted) return;
    tell(index + 1, words);
  }
}
