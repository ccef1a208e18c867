// The application store, and the few functions that write its tabs. Its other fields are set with `useApp.setState`.
import { create } from 'zustand';
import { clamp } from '../../shared/clamp';
import type { DocumentInfo } from '../../shared/documents';
import type { ViewState } from '../../shared/files';
import { DEFAULT_SETTINGS } from '../../shared/settings';
import { reporting } from '../host/Listeners';
import type { DocumentRef } from '../host/types';
import { completeTyping, typingUnderWay } from './openEditors';
import type { AppState, DocumentTab } from './types';
import { reportFailure } from './ui';

type Place = Pick<AppState, 'mode' | 'activeId'>;
/** Where the person has gone while something typed was on its way. */
let nextPlace: Partial<Place> | undefined;
let arrival: Promise<void>;

/** Out of sight no editor opens: another mode or tab waits for what was typed since the click. Answers what changes at once. */
function withoutLeaving(state: AppState, change: Partial<AppState>): Partial<AppState> {
  const { mode = state.mode, activeId = state.activeId, ...others } = change;
  if (!nextPlace) {
    const isLeaving = mode !== state.mode || activeId !== state.activeId;
    const isOpen = tabFor(state.activeId, { ...state, ...change }) !== undefined;
    if (!isLeaving || !isOpen || !typingUnderWay()) return change;
    completeTyping();
    arrival = goOnceTyped();
  }
  // A later choice replaces an earlier one, also when it is to stay.
  nextPlace = { ...nextPlace, ...('mode' in change && { mode }), ...('activeId' in change && { activeId }) };
  return others;
}

async function goOnceTyped(): Promise<void> {
  for (let typing; (typing = typingUnderWay());) await typing;
  const { activeId, ...place } = nextPlace!;
  nextPlace = undefined;
  useApp.setState(activeId && tabFor(activeId) ? { ...place, activeId } : place);
}

/** While a document that was chosen isn't in front yet: what is asked for now is meant for that one. */
export function documentToCome(): Promise<void> | undefined {
  return nextPlace?.activeId ? arrival : undefined;
}

export const useApp = create<AppState>((_set, get, store) => {
  const { setState } = store;
  store.setState = (change: Partial<AppState> | ((state: AppState) => Partial<AppState>)) =>
    setState(withoutLeaving(get(), typeof change === 'function' ? change(get()) : change));
  // A subscriber that throws must fail neither the change that it hears of nor the subscribers after it.
  const { subscribe } = store;
  store.subscribe = listener => subscribe((state, previous) => reporting(reportFailure, () => listener(state, previous)));
  return {
    platform: 'linux',
    tabs: [],
    activeId: null,
    mode: 'View',
    sidebar: 'Thumbnails',
    inspector: false,
    settings: DEFAULT_SETTINGS,
    query: '',
    hits: [],
    hitIndex: 0,
    findOpen: false,
    caseSensitive: false,
    wholeWord: false,
    hand: false,
    presentation: false,
  };
});

/** With a state, this and `activeTab` are selectors: `useApp(state => activeTab(state)?.zoom)`. */
export function tabFor(docId: string | null, state = useApp.getState()): DocumentTab | undefined {
  return state.tabs.find(tab => tab.info.docId === docId);
}

export function activeTab(state = useApp.getState()): DocumentTab | undefined {
  return tabFor(state.activeId, state);
}

/** -1 once the document is closed. */
export function useRevision(docId: string): number {
  return useApp(state => tabFor(docId, state)?.info.revision ?? -1);
}

export function documentRef({ info, file, page }: DocumentTab): DocumentRef {
  return { docId: info.docId, name: file.name, pageId: info.pages[page]?.id, pageCount: info.pageCount };
}

/** Puts the tab at the end of the row and, unless it is to stay `behind`, in front. */
export function addTab(tab: DocumentTab, { behind = false } = {}): void {
  useApp.setState(({ tabs, activeId }) => ({
    tabs: [...tabs, onExistingPage(tab)],
    activeId: behind ? activeId : tab.info.docId,
  }));
}

export function activateTab(docId: string): void {
  if (tabFor(docId)) useApp.setState({ activeId: docId });
}

/** When it was in front, the last of the remaining tabs is. */
export function removeTab(docId: string): void {
  useApp.setState(state => {
    const tabs = state.tabs.filter(tab => tab.info.docId !== docId);
    return { tabs, activeId: state.activeId === docId ? (tabs.at(-1)?.info.docId ?? null) : state.activeId };
  });
}

/** `page` is a 0-based index; one outside the document means the nearest page. */
export function showPage(docId: string, page: number): void {
  if (!Number.isNaN(page)) setView(docId, { page });
}

export function setView(docId: string, view: Partial<ViewState>): void {
  updateTab(docId, view);
}

/** Does nothing for a document without a tab, and tells nobody when nothing differs. */
export function updateTab(docId: string, patch: Partial<DocumentTab>): void {
  const tab = tabFor(docId);
  if (!tab) return;
  const updated = onExistingPage({ ...tab, ...patch });
  const fields = Object.keys(updated) as (keyof DocumentTab)[];
  if (fields.every(field => updated[field] === tab[field])) return;
  useApp.setState(({ tabs }) => ({ tabs: tabs.map(other => (other === tab ? updated : other)) }));
}

/** For what the engine says of a document besides its change results, which go through `applyChange`. */
export function updateInfo(docId: string, patch: Partial<DocumentInfo>): void {
  const tab = tabFor(docId);
  if (tab) updateTab(docId, { info: { ...tab.info, ...patch } });
}

/** Every write passes here, so that nobody ever sees a tab on a page that its document lacks. */
function onExistingPage(tab: DocumentTab): DocumentTab {
  return { ...tab, page: clamp(Math.trunc(tab.page), 0, tab.info.pageCount - 1) };
}
