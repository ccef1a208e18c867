// What the page strip and the page tools share: the page selections, the thumbnails' size, the pages' fingerprints, and figures
// for measuring.
import { create } from 'zustand';
import { clamp } from '../../../shared/clamp';
import type { PageInfo } from '../../../shared/documents';
import { readPreference, writePreference } from '../../kit/preferences';
import { useApp } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { inPageOrder, shownSelection, type PageSelection } from './selection';
import { isInSight } from './sight';

export const MIN_THUMB = 96;
export const MAX_THUMB = 320;
const DEFAULT_THUMB = 150;
const SIZE_KEY = 'pellix.organize.thumbWidth';

export type ThumbnailSurface = 'grid' | 'strip';

interface OrganizeState {
  /** By document id. */
  selection: Record<string, PageSelection>;
  /** Of the Organize grid, in pixels. */
  thumbWidth: number;
  /** By document id and page id. */
  fingerprints: Record<string, Record<number, string>>;
  /** Thumbnails rendered for the grid, for the strip, and for either when the page had been rendered at that size before. */
  renders: number;
  stripRenders: number;
  rerenders: number;
  /** When the move that is under way was sent, and how long the last one took until it was seen. */
  pendingSince: number | null;
  lastOpMs: number | null;

  select(docId: string, selection: PageSelection): void;
  setThumbWidth(width: number): void;
  /** Wakes no subscriber when nothing differs. */
  mergeFingerprints(docId: string, values: Record<number, string>): void;
  countRender(surface: ThumbnailSurface, again: boolean): void;
  startTiming(): void;
  finishTiming(): void;
  keepDocuments(openDocIds: ReadonlySet<string>): void;
}

function only<Value>(byDocument: Record<string, Value>, docIds: ReadonlySet<string>): Record<string, Value> {
  return Object.fromEntries(Object.entries(byDocument).filter(([docId]) => docIds.has(docId)));
}

function storedWidth(): number {
  const width = Number(readPreference(SIZE_KEY));
  return width >= MIN_THUMB && width <= MAX_THUMB ? width : DEFAULT_THUMB;
}

export const useOrganize = create<OrganizeState>((set, get) => ({
  selection: {},
  thumbWidth: storedWidth(),
  fingerprints: {},
  renders: 0,
  stripRenders: 0,
  rerenders: 0,
  pendingSince: null,
  lastOpMs: null,

  select: (docId, selection) => set(state => ({ selection: { ...state.selection, [docId]: selection } })),
  setThumbWidth(width) {
    const thumbWidth = Math.round(clamp(width, MIN_THUMB, MAX_THUMB));
    writePreference(SIZE_KEY, String(thumbWidth));
    set({ thumbWidth });
  },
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
  startTiming: () => set({ pendingSince: performance.now() }),
  finishTiming() {
    const { pendingSince } = get();
    if (pendingSince !== null) set({ lastOpMs: performance.now() - pendingSince, pendingSince: null });
  },
  keepDocuments: docIds =>
    set(state => ({ selection: only(state.selection, docIds), fingerprints: only(state.fingerprints, docIds) })),
}));

const NOTHING_SELECTED: PageSelection = { ids: [] };

/** With a state, this is a selector. */
export function selectionOf(docId: string, state = useOrganize.getState()): PageSelection {
  return state.selection[docId] ?? NOTHING_SELECTED;
}

function selectedInOrder(docId: string, pages: PageInfo[]): number[] {
  return inPageOrder(pages, selectionOf(docId).ids);
}

/**
 * Whether what is selected is what a person means by "the pages": they see it highlighted. The Organize grid tells how much is
 * selected even where it is scrolled away.
 */
export function isSelectionMeant({ info: { docId, pages } }: DocumentTab): boolean {
  const selected = selectedInOrder(docId, pages);
  const { mode, presentation } = useApp.getState();
  return selected.length > 0 && ((mode === 'Organize' && !presentation) || isInSight(docId, selected));
}

/** What a command acts on when it is given no pages: the selected ones in their order, or else the page in view. */
export function targetPages(tab: DocumentTab): number[] {
  const { info, page } = tab;
  return shownSelection(isSelectionMeant(tab) ? selectionOf(info.docId) : NOTHING_SELECTED, info.pages, page);
}

export function selectPages(docId: string, ids: number[]): void {
  useOrganize.getState().select(docId, { ids, anchor: ids[0], focus: ids.at(-1) });
}

/** For what a command will leave selected, when it begins. Pages that a person selects meanwhile stay so. */
export function selectionToCome(docId: string): (ids: number[]) => void {
  const before = selectionOf(docId);
  return ids => {
    if (selectionOf(docId) === before) selectPages(docId, ids);
  };
}
