import { useEffect, useState } from 'react';
import { pagesText } from '../../../../shared/inWords';
import { Progress } from '../../../kit/forms';
import { Notice } from '../../../kit/messages';
import { engine } from '../../../state/engine';
import { tabFor } from '../../../state/store';

/** Looked at in a moment. */
const FEW_PAGES = 10;
/** Of a longer line its start is enough. */
const LONGEST_EXAMPLE = 40;

/** Sanitising leaves what lies under a box or a picture, for it can't know what was meant to be hidden. So it names it. */
export function CoveredTextNotice({ docId }: { docId: string }) {
  const [{ pages, example, done }, setLooked] = useState({ pages: [] as number[], example: '', done: 0 });
  const [total] = useState(() => tabFor(docId)?.info.pages.length ?? 0);
  useEffect(() => {
    const looking = new AbortController();
    const { signal } = looking;
    async function look(): Promise<void> {
      for (const { id, index } of tabFor(docId)?.info.pages ?? []) {
        // Of a page that can't be drawn, the viewer tells.
        const texts = await engine.call('security.coveredText', { docId, pageId: id }, { signal }).catch(() => []);
        if (signal.aborted) return;
        setLooked(looked => ({
          pages: texts.length ? [...looked.pages, index] : looked.pages,
          example: looked.example || (texts[0] ?? ''),
          done: index + 1,
        }));
      }
    }
    void look();
    return () => looking.abort();
  }, [docId]);

  const shown = example.length > LONGEST_EXAMPLE ? `${example.slice(0, LONGEST_EXAMPLE).trimEnd()}…` : example;
  return (
    <>
      {pages.length > 0 && (
        <Notice>
          Text under boxes or pictures stays, and can be copied: “{shown}”{pages.length > 1 ? ' and more' : ''} on{' '}
          {pagesText(pages)}. “Find and redact” removes it.
        </Notice>
      )}
      {done < total && total > FEW_PAGES && (
        <Progress label="Looking for text under boxes and pictures" done={done} total={total} />
      )}
    </>
  );
}
