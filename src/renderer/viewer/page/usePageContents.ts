// Reads a page's text lines and links. When a read fails, what was read before stays. No `lines` until the first has ended.
import { startTransition, useEffect, useState } from 'react';
import type { LinkInfo } from '../../../shared/operations/core';
import { PRIORITY } from '../../engine-client/priorities';
import { engine } from '../../state/engine';
import type { PageVersion } from '../images/pageImages';
import { placeLine, type PlacedLine } from '../text/textLines';

/** Taking in a page's text costs about a frame, which is not spent on a page that is only scrolled past. */
const STAY_MS = 100;

export function usePageContents({ docId, pageId, revision }: PageVersion, active: boolean) {
  const [lines, setLines] = useState<PlacedLine[]>();
  const [links, setLinks] = useState<LinkInfo[]>([]);

  useEffect(() => {
    if (!active) return;
    const run = new AbortController();
    const { signal } = run;
    // Nobody sees these layers come, so scrolling may interrupt their drawing.
    const take = (update: () => void) => signal.aborted || startTransition(update);
    const timer = setTimeout(() => {
      void Promise.allSettled([
        engine.call('core.text', { docId, pageId }, { priority: PRIORITY.text, signal }).then(
          text => take(() => setLines(text.lines.map(placeLine))),
          () => take(() => setLines(before => before ?? [])),
        ),
        engine
          .call('core.getLinks', { docId, pageId }, { priority: PRIORITY.links, signal })
          .then(found => take(() => setLinks(found))),
      ]);
    }, STAY_MS);
    return () => {
      clearTimeout(timer);
      run.abort();
    };
  }, [docId, pageId, revision, active]);

  return { lines, links };
}
