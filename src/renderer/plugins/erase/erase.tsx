// Asks from which pages the box's content is to go, removes it, and tells what was done.
import { useState } from 'react';
import type { EraseReport, EraseRequest } from '../../../shared/operations/erase';
import type { Rect } from '../../../shared/pageSpaces';
import { pagesText } from '../../../shared/inWords';
import { pageCountText } from '../../../shared/plural';
import type { PageGeometry, PluginContext } from '../../host/types';
import { Button } from '../../kit/Button';
import { openDialog } from '../../kit/dialogs/openDialog';
import { Check, Section } from '../../kit/forms';
import { queueOf } from '../../state/engine';
import { tabFor } from '../../state/store';

type Scope = EraseRequest['scope'];

const TITLE = 'Remove logo or stamp';
/** In points. */
const SAME_SIZE_WITHIN = 0.5;

export async function erase({ engine, ui }: PluginContext, { docId, pageId }: PageGeometry, rect: Rect<'shown'>): Promise<void> {
  const pages = tabFor(docId)?.info.pages ?? [];
  const own = pages.find(page => page.id === pageId);
  const alike =
    own &&
    pages.filter(page => Math.max(Math.abs(page.width - own.width), Math.abs(page.height - own.height)) < SAME_SIZE_WITHIN);
  const scope = await openDialog<Scope>(TITLE, close => (
    <ScopeForm matching={alike?.length ?? 1} total={pages.length} close={close} />
  ));
  if (!scope) return;
  const onProgress = (data: unknown) => {
    const { page, pages } = data as { page: number; pages: number };
    if (page < pages) ui.toast(`Removing from page ${page + 1} of ${pages}…`);
  };
  const report = await queueOf(docId).changeAll(() => engine.call('erase.area', { docId, pageId, rect, scope }, { onProgress }));
  if (!report) return;
  ui.toast(erasedText(scope, report));
  const left = leftText(report);
  if (left) ui.notify(docId, left, report.journal);
}

function erasedText(scope: Scope, { erasedPages, skippedPages, blockedPages }: EraseReport): string {
  const removed = scope === 'page' ? 'Removed from this page.' : `Removed from ${pageCountText(erasedPages)}.`;
  const ofOtherSize = skippedPages - blockedPages.length;
  const skipped = ofOtherSize > 0 ? ` ${pageCountText(ofOtherSize)} of a different size left as they were.` : '';
  return `${removed}${skipped} Undo brings it back.`;
}

/** Names the pages on which the logo may still stand. */
function leftText({ otherPages, blockedPages }: EraseReport): string {
  const reasons = [
    ...(otherPages.length ? [`${pagesText(otherPages)}, where something else or nothing stands in its place`] : []),
    ...(blockedPages.length ? [`${pagesText(blockedPages)}, too complex to show`] : []),
  ];
  return reasons.length ? `“${TITLE}” left these as they were: ${reasons.join('; ')}.` : '';
}

function ScopeForm({ matching, total, close }: { matching: number; total: number; close(scope?: Scope): void }) {
  const [scope, setScope] = useState<Scope>('page');
  return (
    <form action={() => close(scope)}>
      <div className="body">
        <p>Everything inside the box will be removed: text, drawings, pictures and stamps. Undo brings it back.</p>
        {matching > 1 && (
          <Section title="Pages">
            <Check radio="scope" label="This page only" checked={scope === 'page'} onChange={() => setScope('page')} />
            <Check
              radio="scope"
              label={matching === total ? `Every page (${matching})` : `Every page of this size (${matching} of ${total})`}
              help="For a logo or stamp in the same place on each page, like a letterhead. Pages that show something else there stay as they are."
              checked={scope === 'all'}
              onChange={() => setScope('all')}
            />
          </Section>
        )}
      </div>
      <footer>
        <Button onClick={() => close()}>Cancel</Button>
        <Button type="submit" className="primary" autoFocus={matching <= 1}>
          Remove
        </Button>
      </footer>
    </form>
  );
}
