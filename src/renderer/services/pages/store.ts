// What the page strip and the page tools share: the page selections, the pages' fingerprints and counts of thumbnail renders.
import { create } from 'zustand';
import type { PageSelection } from './selection';

export type ThumbnailSurface = 'grid' | 'strip';

interface OrganizeState {
  /** By document id. */
  selection: Record<string, PageSelection>;
  /** By document id and page id. */
  fingerprints: Record<string, Record<number, string>>;
  /** Thumbnails rendered for the grid, for the strip, and for either when the page had been rendered at that size before. */
  renders: number;
  stripRenders: number;
  rerenders: number;

  select(docId: string, selection: PageSelection): void;
  /** Wakes no subscriber when nothing differs. */
  mergeFingerprints(docId: string, values: Record<number, string>): void;
  countRender(surface: ThumbnailSurface, again: boolean): void;
  keepDocuments(openDocIds: ReadonlySet<string>): void;
}

function only<Value>(byDocument: Record<string, Value>, docIds: ReadonlySet<string>): Record<string, Value> {
  return Object.fromEntries(Object.entries(byDocument).filter(([docId]) => docIds.has(docId)));
}

export const useOrganize = create<OrganizeState>((set, get) => ({
  selection: {},
  fingerprints: {},
  renders: 0,
  stripRenders: 0,
  rerenders: 0,

  select: (docId, selection) => set(state => ({ selection: { ...state.selection, [docId]: selection } })),
  mergeFingerprints(docId, values) {
    const { fingerprints } = get();
    const known = fingerprints[docId];
    if (Object.entries(values).every(([pageId, value]) => known?.[Number(pageId)] === value)) return;
    set({ fingerprints: { ...fingerprints, [docId]: { ...known, ...values } } });
  },
  countRender: (surface, again) =>
    set(({ renders, stripRenders, rerenders }) => ({
      renders: renders + Number(surface === 'grid'),
      stripRenders: stripRenders + Number(surface === 'strip'),
      rerenders: rerenders + Number(again),
    })),
  keepDocuments: docIds =>
    set(state => ({ selection: only(state.selection, docIds), fingerprints: only(state.fingerprints, docIds) })),
}));

const NOTHING_SELECTED: PageSelection = { ids: [] };

/** With a state, this is a selector. */
export function selectionOf(docId: string, state = useOrganize.getState()): PageSelection {
  return state.selection[docId] ?? NOTHING_SELECTED;
}
