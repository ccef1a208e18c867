// An edit provider whose rectangles live outside the PDF, and are undone through the host's local history.
import { create } from 'zustand';
import type { Rect } from '../../../shared/pageSpaces';
import { contains, pctRect, transformRect } from '../../geometry';
import type { Dispose, History, PageGeometry, PluginContext, SelectionItem } from '../../host/types';
import './demo.css';

const PROVIDER_ID = 'example.rectangles';
const FIRST_BOUNDS: Record<string, Rect<'page'>> = { 'demo-a': [70, 90, 200, 155], 'demo-b': [260, 210, 390, 275] };

export function registerDemo({ edit, selection, ui }: PluginContext): Dispose {
  /** The lists of the pages that were changed. */
  const useLists = create<Record<string, SelectionItem[]>>(() => ({}));
  const itemsOf = (page: PageGeometry, lists = useLists.getState()) => lists[keyOf(page)] ?? firstItems(page);

  function store(page: PageGeometry, items: SelectionItem[]): void {
    selection.set(selection.get().map(selected => items.find(item => isSame(item, selected)) ?? selected));
    useLists.setState({ [keyOf(page)]: items });
  }

  function change(history: History, label: string, page: PageGeometry, after: SelectionItem[]): Promise<void> {
    const before = itemsOf(page);
    const redo = () => store(page, after);
    return history.run(label, redo, { undo: () => store(page, before), redo });
  }

  function Rectangles({ page }: { page: PageGeometry }) {
    return itemsOf(page, useLists()).map(({ id, bounds }) => (
      <div key={id} className="demo-rectangle" data-testid={id} style={pctRect(page, transformRect(page.pageToView, bounds))}>
        Demo rectangle
      </div>
    ));
  }

  return edit.registerProvider({
    id: PROVIDER_ID,
    kinds: ['demo'],
    overlay: Rectangles,
    hitTest: (page, point) => itemsOf(page).findLast(item => contains(item.bounds, point)) ?? null,
    hoverCandidates: page => itemsOf(page),
    onTransform(chosen, matrix, page, history) {
      const after = itemsOf(page).map(item =>
        isAmong(chosen, item) ? { ...item, bounds: transformRect(matrix, item.bounds) } : item,
      );
      return change(history, 'Transform demo rectangles', page, after);
    },
    onDelete(chosen, page, history) {
      const after = itemsOf(page).filter(item => !isAmong(chosen, item));
      return change(history, 'Delete demo rectangles', page, after);
    },
    contextMenu: () => [
      {
        id: 'demo.info',
        label: 'Demonstration only, PDF unchanged',
        run: () => ui.toast('These rectangles test the shared Edit host.'),
      },
    ],
  });
}

function firstItems({ docId, pageId }: PageGeometry): SelectionItem[] {
  return Object.entries(FIRST_BOUNDS).map(([id, bounds]) => ({
    id,
    providerId: PROVIDER_ID,
    kind: 'demo',
    docId,
    pageId,
    bounds,
  }));
}

function keyOf({ docId, pageId }: { docId: string; pageId: number }): string {
  return `${docId}:${pageId}`;
}

/** Every page has a "demo-a", so the id alone doesn't tell. */
function isSame(a: SelectionItem, b: SelectionItem): boolean {
  return a.id === b.id && a.providerId === b.providerId && keyOf(a) === keyOf(b);
}

function isAmong(items: SelectionItem[], item: SelectionItem): boolean {
  return items.some(other => isSame(other, item));
}
