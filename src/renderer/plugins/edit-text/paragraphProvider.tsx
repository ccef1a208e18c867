// Offers a page's paragraphs to the edit overlay.
import { lazy } from 'react';
import type { Matrix, Point } from '../../../shared/pageSpaces';
import { identity, transformRect } from '../../geometry';
import type { EditProvider, PageGeometry, SelectionItem } from '../../host/types';
import { showWhileLong } from '../../state/longWork';
import { translation } from '../../viewer/edit-overlay/gestures';
import { KeysAhead } from '../../viewer/edit-overlay/KeysAhead';
import { whenPressEnds } from '../../viewer/edit-overlay/pressOutcome';
import { findAgain, transformItem } from '../../viewer/edit-overlay/selectionItems';
import { ADD_TEXT } from './addTextTool';
import { hitParagraph, PROVIDER, type ParagraphItem } from './paragraphItems';
import { openForKeys } from './session/openForKeys';
import type { TextEditing } from './TextEditing';

const EditorOverlay = lazy(async () => ({ default: (await import('./editor/EditorOverlay')).EditorOverlay }));

/** Whether its lines run across the page as it is shown. */
function readsUpright({ data: { layoutToPage } }: ParagraphItem): boolean {
  return Math.abs(layoutToPage[0]) > Math.abs(layoutToPage[1]);
}

export function paragraphProvider(editing: TextEditing): EditProvider {
  const { engine, selection, tools, ui } = editing.context;
  let lastHit: Point<'page'> | undefined;

  const otherIds = () => selection.get().flatMap(item => (item.providerId === PROVIDER ? [] : item.id));

  /** An edit of another provider in the same step has given the paragraphs other ids, and nobody was told yet. */
  async function current(items: SelectionItem[], page: PageGeometry): Promise<ParagraphItem[]> {
    editing.readings.clear(page.docId);
    const found = findAgain(items, (await editing.readings.read(page)).items);
    if (found.length < items.length) throw new Error('The page has changed. Select the text again.');
    return found;
  }

  function openAfterClick(item: ParagraphItem, page: PageGeometry, point?: Point<'page'>): Promise<void> {
    const keys = KeysAhead.current!;
    return openForKeys(keys, async () => {
      const [outcome, { openParagraph }] = await Promise.all([whenPressEnds(), import('./session/openSession')]);
      return outcome === 'click' ? showWhileLong('Opening…', openParagraph(editing, page, item, { keys, point })) : undefined;
    });
  }

  /** Text is set anew from its old corner, also when that was the side that was dragged. Answers how it has moved. */
  async function followHandle({ bounds }: ParagraphItem, matrix: Matrix<'page'>, page: PageGeometry, id?: string) {
    const [x0, y0] = transformRect(matrix, bounds);
    const move = translation<'page'>([x0 - bounds[0], y0 - bounds[1]]);
    if (!id || Math.hypot(move[4], move[5]) < 0.01) return identity;
    const { docId, pageId } = page;
    await engine.call('text.transform', { docId, pageId, paragraphIds: [id], matrix: move });
    editing.readings.clear(docId);
    return move;
  }

  return {
    id: PROVIDER,
    kinds: ['text'],
    // Several paragraphs have no editor, and their panels could change nothing.
    inspectedTogether: true,
    overlay: ({ page }) => <EditorOverlay editing={editing} page={page} />,
    hoverCandidates: async page => (await editing.readings.read(page)).items,

    async hitTest(page, point) {
      if (tools.active() === ADD_TEXT) return null;
      // Text that can't be read must not keep the page's objects from being picked.
      const reading = await editing.readings.read(page).catch(() => undefined);
      lastHit = point;
      return hitParagraph(reading?.items ?? [], point);
    },

    // Who gathers several things means to move them, and an editor would take the arrow keys.
    onActivate([item], page) {
      if (item && selection.get().length === 1) void openAfterClick(item as ParagraphItem, page, lastHit);
      lastHit = undefined;
    },

    // The height follows from the text. A box that is being written has no paragraph yet.
    sides: ([item]) => (item?.data && !readsUpright(item as ParagraphItem) ? ['n', 's'] : ['e', 'w']),

    async onTransform(items, matrix, page) {
      const { docId, pageId } = page;
      const objectIds = otherIds();
      const found = await current(items, page);
      const isResize = matrix[1] === 0 && matrix[2] === 0 && (matrix[0] !== 1 || matrix[3] !== 1);
      if (isResize) await editing.systemFonts.registerMatch(page, found[0]!.data, (await editing.readings.read(page)).fonts);
      const paragraphIds = found.map(item => item.id);
      const result = await engine.call('text.transform', { docId, pageId, paragraphIds, matrix, objectIds });
      editing.readings.clear(docId);
      if (result.notices.length > 0) ui.toast(result.notices.join(' '));
      if (!('tier' in result)) return;
      // Set anew, it need not lie where the handle was let go.
      const setAnew = (await editing.readings.read(page)).items.filter(item => item.id === result.paragraphId);
      const move = await followHandle(found[0]!, matrix, page, result.paragraphId);
      const moved = setAnew.map(item => transformItem(item, move));
      selection.set([...selection.get().filter(item => item.providerId !== PROVIDER), ...moved]);
    },

    async onDelete(items, page) {
      const { docId, pageId } = page;
      const objectIds = otherIds();
      const paragraphIds = (await current(items, page)).map(item => item.id);
      await engine.call('text.delete', { docId, pageId, paragraphIds, objectIds });
      editing.readings.clear(docId);
    },
  };
}
