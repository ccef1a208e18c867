// Keeps the page selection and the viewed page in step with the pages and the viewer, in every mode.
import { follow } from '../../app/follow';
import type { Dispose } from '../../host/types';
import { isPageCommandRunning } from '../../services/pages/pageOp';
import { alone, indexOf } from '../../services/pages/selection';
import { selectionOf, useOrganize } from '../../services/pages/store';
import { showPage, useApp } from '../../state/store';
import type { DocumentTab } from '../../state/types';

let correcting = false;

/** A move of the view that the selection does not go along with. */
function correctView(docId: string, index: number): void {
  correcting = true;
  try {
    showPage(docId, index);
  } finally {
    correcting = false;
  }
}

const viewedId = ({ info, page }: DocumentTab) => info.pages[page]?.id;

/** Pages that an undo or a redo has brought are selected and shown. Otherwise the view stays on its page, wherever that is now. */
function pagesChanged(tab: DocumentTab, before: DocumentTab): void {
  const { docId, pages } = tab.info;
  const known = new Set(before.info.pages.map(page => page.id));
  const appeared = pages.filter(page => !known.has(page.id));
  const [first] = appeared;
  if (first && known.size && !isPageCommandRunning()) {
    useOrganize.getState().select(docId, { ...alone(first.id), ids: appeared.map(page => page.id) });
    return correctView(docId, first.index);
  }
  const index = indexOf(pages, viewedId(before));
  if (index >= 0) correctView(docId, index);
}

/** A selection of just the viewed page goes along with the view. */
function viewMoved(tab: DocumentTab, before: DocumentTab): void {
  if (correcting || useApp.getState().mode === 'Organize') return;
  const { docId } = tab.info;
  const { ids } = selectionOf(docId);
  const viewed = viewedId(tab);
  if (viewed !== undefined && ids.length === 1 && ids[0] === viewedId(before))
    useOrganize.getState().select(docId, alone(viewed));
}

export function followPages(): Dispose {
  return follow(
    state => state.tabs,
    (tabs, earlier = []) => {
      for (const tab of tabs) {
        const before = earlier.find(other => other.info.docId === tab.info.docId);
        if (!before) continue;
        if (tab.info.pages !== before.info.pages) pagesChanged(tab, before);
        else if (tab.page !== before.page) viewMoved(tab, before);
      }
    },
  );
}
