// Moves pages within their document. They keep their ids, and so stay selected.
import { inTurn } from '../../../state/commandsUnderWay';
import { tabFor } from '../../../state/store';
import { pageOp } from '../pageOp';
import { inPageOrder } from '../selection';
import { useOrganize } from '../store';
import { nudgeGap, orderAfterMove } from './pageOrder';

/** Answers whether they have moved. */
export async function movePages(docId: string, ids: number[], before: number): Promise<boolean> {
  const pages = tabFor(docId)?.info.pages;
  if (!pages || !orderAfterMove(pages, ids, before)) return false;
  useOrganize.getState().startTiming();
  const result = await pageOp('pages.move', { docId, pageIds: inPageOrder(pages, ids), before });
  if (!result) useOrganize.setState({ pendingSince: null });
  return result !== null;
}

export function nudgePages(docId: string, ids: number[], delta: number): Promise<boolean> {
  return inTurn(docId, async () => {
    const gap = nudgeGap(tabFor(docId)?.info.pages ?? [], ids, delta);
    return gap !== null && movePages(docId, ids, gap);
  });
}
