// Searches the active document whenever it or the query changes, and steps through the hits.
import type { PageInfo } from '../../shared/documents';
import type { SearchArgs, SearchHit, SearchProgress } from '../../shared/operations/core';
import { PRIORITY } from '../engine-client/priorities';
import { contains } from '../geometry';
import type { Dispose } from '../host/types';
import { engine } from '../state/engine';
import { activeTab, useApp } from '../state/store';
import type { AppState } from '../state/types';
import { reportFailure, speak } from '../state/ui';
import { quadBounds } from '../viewer/quadBounds';
import { revealHit, useViewer } from '../viewer/viewerHandle';
import { follow } from './follow';
import { useFrame } from './frameStore';
import { placeAmongHits, type Place } from './placeAmongHits';

const TYPING_PAUSE_MILLISECONDS = 160;
/** One letter can have 100,000 hits, too many for one answer. And between two batches the engine is free to draw pages. */
const PAGES_A_BATCH = 10;

type Subject = SearchArgs & { revision: number };

/**
 * The hit that the user is at. It outlives the list when the document changes, so that the repeated search leaves the view
 * alone and goes on counting from there. A new query has none until its first hit is found.
 */
let current: SearchHit | undefined;
const BEFORE_ALL: Place = { index: 0, isBetween: true };
/** Where that is in the list. When the hit is gone, the count tells the next one. */
let place = BEFORE_ALL;
/** The question that the listed hits answer. A search that was broken off before its first hit has answered nothing. */
let answered: SearchArgs | undefined;

export function openFind(): void {
  useApp.setState({ findOpen: true });
  useFrame.setState(({ findRequests }) => ({ findRequests: findRequests + 1 }));
}

export function closeFind(): void {
  useApp.setState({ findOpen: false, query: '', hits: [] });
}

export function showHit(index: number): void {
  const { hits, activeId } = useApp.getState();
  if (!hits[index] || !activeId) return;
  current = hits[index];
  place = { index, isBetween: false };
  useApp.setState({ hitIndex: index });
  // While a search is repeated, the list doesn't know of pages that have been moved.
  const { pageId, pageIndex } = current;
  const page = activeTab()!.info.pages.find(({ id }) => id === pageId);
  revealHit(activeId, page ? { ...current, pageIndex: page.index } : current);
  void sayPlace(activeId, current, page?.index ?? pageIndex);
}

/** For a screen reader, which would otherwise hear only how many there are: the page, and the line that the hit stands in. */
async function sayPlace(docId: string, hit: SearchHit, pageIndex: number): Promise<void> {
  const { pageId, quads } = hit;
  const text = await engine.call('core.text', { docId, pageId }, { priority: PRIORITY.text }).catch(() => undefined);
  if (current !== hit) return;
  const [x0, y0, x1, y1] = quads[0] ? quadBounds(quads[0]) : [NaN, NaN, NaN, NaN];
  const line = text?.lines.find(({ bbox }) => contains(bbox, [(x0 + x1) / 2, (y0 + y1) / 2]));
  speak([`Page ${pageIndex + 1}`, line?.text].filter(Boolean).join(': '));
  if (text?.lines.some(({ chars }) => chars.some(({ isInvisible }) => isInvisible))) await placeOnInk(hit, pageIndex);
}

/** On recognised pages the search finds unseen letters, which may stand beside the words that people see. */
async function placeOnInk(hit: SearchHit, pageIndex: number): Promise<void> {
  const range = { from: pageIndex, to: pageIndex + 1 };
  const seen = await engine.call('core.search', { ...answered!, range, onInk: true }).catch(() => []);
  const { hits } = useApp.getState();
  const onPage = hits.filter(({ pageId }) => pageId === hit.pageId);
  if (current !== hit || seen.length !== onPage.length || String(seen[onPage.indexOf(hit)]?.quads) === String(hit.quads)) return;
  const placed = new Map(onPage.map((stated, at) => [stated, { ...stated, quads: seen[at]!.quads }]));
  current = placed.get(hit)!;
  useApp.setState({ hits: hits.map(other => placed.get(other) ?? other) });
  const { quads } = current;
  useViewer.setState(({ found }) =>
    found?.hit.quads === hit.quads ? { found: { ...found, hit: { ...found.hit, quads } } } : {},
  );
}

/** From the last hit on to the first, and from the first back to the last. */
export function stepHit(direction: 1 | -1): void {
  const { length } = useApp.getState().hits;
  const step = place.isBetween && direction === 1 ? 0 : direction;
  showHit((place.index + step + length) % length);
}

export function followSearch(): Dispose {
  let cancel: Dispose | undefined;
  const stop = follow(subjectOf, (subject, before) => {
    cancel?.();
    useFrame.setState({ searching: subject !== undefined, unsearched: 0, broken: 0, otherwise: {} });
    // Page ids begin anew in every document, so the old hits would mark the new document's pages.
    if (subject?.docId !== before?.docId) forgetHits();
    cancel = subject && searchSoon(subject);
  });
  return () => {
    stop();
    cancel?.();
  };
}

function subjectOf(state: AppState): Subject | undefined {
  const { query, caseSensitive, wholeWord } = state;
  const info = activeTab(state)?.info;
  return info && query ? { docId: info.docId, revision: info.revision, query, caseSensitive, wholeWord } : undefined;
}

function isSameQuestion(a: SearchArgs, b: SearchArgs): boolean {
  return a.docId === b.docId && a.query === b.query && a.caseSensitive === b.caseSensitive && a.wholeWord === b.wholeWord;
}

function forgetHits(): void {
  answered = undefined;
  current = undefined;
  place = BEFORE_ALL;
  if (useApp.getState().hits.length > 0) useApp.setState({ hits: [], hitIndex: 0 });
}

function searchSoon({ revision: _revision, ...args }: Subject): Dispose {
  const searching = new AbortController();
  const { signal } = searching;
  const timer = setTimeout(() => {
    search(args, signal)
      .catch(error => signal.aborted || reportFailure(error))
      .finally(() => signal.aborted || useFrame.setState({ searching: false }));
  }, TYPING_PAUSE_MILLISECONDS);
  return () => {
    clearTimeout(timer);
    searching.abort();
  };
}

async function search(args: SearchArgs, signal: AbortSignal): Promise<void> {
  const repeated = answered && isSameQuestion(args, answered);
  if (!repeated) forgetHits();
  const { pages } = activeTab()!.info;
  const repeatedHits: SearchHit[] = [];
  const skipped = new Set<number>();
  const broken = new Set<number>();

  function onProgress(data: unknown): void {
    const report = data as SearchProgress;
    if (signal.aborted) return;
    if (report.type === 'searchSkipped') useFrame.setState({ unsearched: skipped.add(report.pageId).size });
    if (report.type === 'searchOtherwise')
      useFrame.setState(({ otherwise }) => ({ otherwise: withPage(otherwise, report.words, report.pageIndex + 1) }));
    if (report.type === 'searchBroken') useFrame.setState({ broken: broken.add(report.pageId).size });
  }

  for (let from = 0; from < pages.length; from += PAGES_A_BATCH) {
    const range = { from, to: from + PAGES_A_BATCH };
    const found = await engine.call('core.search', { ...args, range }, { signal, onProgress });
    if (signal.aborted) return;
    if (found.length === 0) continue;
    if (repeated) {
      repeatedHits.push(...found);
      continue;
    }
    answered = args;
    useApp.setState(({ hits }) => ({ hits: hits.concat(found) }));
    if (!current) showHit(0);
  }
  answered = args;
  if (repeated) replaceHits(repeatedHits, pages);
}

function withPage(otherwise: Record<string, number[]>, words: string[], page: number): Record<string, number[]> {
  return { ...otherwise, ...Object.fromEntries(words.map(word => [word, [...new Set(otherwise[word]).add(page)]])) };
}

/** After a change. Until then the former hits stay, so that the user can go on stepping through them. */
function replaceHits(hits: SearchHit[], pages: PageInfo[]): void {
  if (current) place = placeAmongHits(hits, current, useApp.getState().hits, place, pages);
  // Behind the last one comes the first.
  useApp.setState({ hits, hitIndex: place.index < hits.length ? place.index : 0 });
}
