// Selects without a pointer: steps through the items of the current page from top to bottom, and opens the selected one.
import { contains, pageModel, transformRect } from '../../geometry';
import type { PageGeometry, SelectionItem } from '../../host/types';
import { queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { activeTab } from '../../state/store';
import { speak, toast } from '../../state/ui';
import { quadBounds } from '../quadBounds';
import { revealRect, useViewer } from '../viewerHandle';
import { isSettled, loadCandidates, selectedOn } from './editSteps';
import { KeysAhead } from './KeysAhead';
import { announcePress } from './pressOutcome';
import { itemKey } from './selectionItems';

export async function selectNeighbour(step: 1 | -1): Promise<void> {
  const { info, page: index } = activeTab()!;
  const page = pageModel(info.docId, info.pages[index]!);
  // The arrows behind it mean what it selects.
  const keys = new KeysAhead(page);
  try {
    await keys.turn;
    if (await isSettled(page)) await selectBeside(page, index, step);
  } finally {
    void keys.passOn();
  }
}

async function selectBeside(page: PageGeometry, index: number, step: 1 | -1): Promise<void> {
  const items = inReadingOrder(page, await loadCandidates(page));
  if (activeTab()?.info.docId !== page.docId) return;
  if (items.length === 0) return toast('There is nothing to select on this page.');

  const selectedKeys = selectedOn(page).map(itemKey);
  const current = items.findIndex(item => selectedKeys.includes(itemKey(item)));
  const start = current < 0 && step < 0 ? 0 : current;
  const next = (current < 0 && itemWithFound(page, items)) || items.at((start + step) % items.length)!;
  host.ctx.selection.set([next]);
  revealRect(page.docId, index, transformRect(page.pageToView, next.bounds));
  speak(firstWords(next.label ?? next.kind));
  document.querySelector<HTMLElement>(`.page-box[data-page="${index + 1}"] .edit-overlay`)?.focus({ preventScroll: true });
}

/** What holds the words that were found last: they are mostly what is to be corrected. */
function itemWithFound(page: PageGeometry, items: SelectionItem[]): SelectionItem | undefined {
  const { found } = useViewer.getState();
  const quad = found?.docId === page.docId && found.hit.pageId === page.pageId && found.hit.quads[0];
  if (!quad) return undefined;
  const [x0, y0, x1, y1] = quadBounds(quad);
  const boxOf = (item: SelectionItem) => transformRect(page.pageToView, item.bounds);
  const height = (item: SelectionItem) => boxOf(item)[3] - boxOf(item)[1];
  const around = items.filter(item => contains(boxOf(item), [(x0 + x1) / 2, (y0 + y1) / 2]));
  const texts = around.filter(({ kind }) => kind === 'text'); // and not a picture behind it, or the white box of a line
  return (texts.length ? texts : around).sort((a, b) => height(a) - height(b))[0];
}

/** Enough to know a paragraph by. */
function firstWords(text: string): string {
  return text.trim().split(/\s+/).slice(0, 8).join(' ');
}

function inReadingOrder(page: PageGeometry, items: SelectionItem[]): SelectionItem[] {
  return items
    .map(item => ({ item, box: transformRect(page.pageToView, item.bounds) }))
    .sort((a, b) => a.box[1] - b.box[1] || a.box[0] - b.box[0])
    .map(({ item }) => item);
}

/** Does what a click on the selected item does: a paragraph opens its editor, a picture the inspector. */
export async function activateSelected(page: PageGeometry): Promise<void> {
  const keys = new KeysAhead(page);
  try {
    await keys.turn;
    // A nudge may be on its way, and gives it another id.
    await queueOf(page.docId).follow(() => {});
    announcePress(Promise.resolve('click'));
    const [item] = selectedOn(page);
    if (item) await host.providers.get(item.providerId)?.onActivate?.([item], page);
  } finally {
    void keys.passOn();
  }
}
