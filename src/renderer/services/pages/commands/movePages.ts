// Moves pages within their document. They keep their ids, and so stay selected.
import type { Turn } from '../../../state/DocumentQueue';
import { queueOf } from '../../../state/engine';
import { tabFor } from '../../../state/store';
import { speak } from '../../../state/ui';
import { pageOp } from '../pageOp';
import { inPageOrder } from '../selection';
import { useOrganize } from '../store';
import { nudgeGap, orderAfterMove } from './pageOrder';

/** Answers whether they have moved. */
export async function movePages(docId: string, ids: number[], before: number, turn?: Turn): Promise<boolean> {
  const pages = tabFor(docId)?.info.pages;
  if (!pages || !orderAfterMove(pages, ids, before)) return false;
  useOrganize.getState().startTiming();
  const result = await pageOp('pages.move', { docId, pageIds: inPageOrder(pages, ids), before }, { turn });
  if (!result) useOrganize.setState({ pendingSince: null });
  else speak(`Moved to page ${result.pages.findIndex(page => ids.includes(page.id)) + 1}`);
  return result !== null;
}

export async function nudgePages(docId: string, ids: number[], delta: number): Promise<boolean> {
  const hasMoved = await queueOf(docId).changeAll(turn => {
    const gap = nudgeGap(tabFor(docId)?.info.pages ?? [], ids, delta);
    return gap !== null && movePages(docId, ids, gap, turn);
  });
  return hasMoved ?? false;
}
