// A page's lines of text, read once for each revision and shared by the markup tools.
import { useEffect, useState } from 'react';
import type { TextLine } from '../../../../shared/operations/core';
import { annotFollower, type PageRef } from '../../../services/annotations/store/annotationStore';
import { useRevision } from '../../../state/store';
import { afterPageImages } from '../../../viewer/images/rightOfWay';

const MOST_PAGES = 40;
const cache = new Map<string, Promise<TextLine[]>>();

/** None when the text can't be read; the next question then tries again. */
function pageLines({ docId, pageId }: PageRef, revision: number): Promise<TextLine[]> {
  const key = `${docId}:${revision}:${pageId}`;
  const known = cache.get(key);
  if (known) return known;
  if (cache.size > MOST_PAGES) cache.clear();
  const lines = afterPageImages()
    .then(async () => (await annotFollower.context.engine.call('core.text', { docId, pageId })).lines)
    .catch(() => {
      cache.delete(key);
      return [];
    });
  cache.set(key, lines);
  return lines;
}

/** `lines` are those that have arrived; `current` waits for those of this revision. */
export function usePageLines({ docId, pageId }: PageRef) {
  const revision = useRevision(docId);
  const [lines, setLines] = useState<TextLine[]>([]);
  useEffect(() => {
    let isWanted = true;
    void pageLines({ docId, pageId }, revision).then(read => isWanted && setLines(read));
    return () => void (isWanted = false);
  }, [docId, pageId, revision]);
  return { lines, current: () => pageLines({ docId, pageId }, revision) };
}
