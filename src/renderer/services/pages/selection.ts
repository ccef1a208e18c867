// How clicks and keys turn one selection of pages into the next.
import { clamp } from '../../../shared/clamp';
import type { PageInfo } from '../../../shared/documents';

/** It may name pages that are gone, in any order: readers take it through `shownSelection`. */
export interface PageSelection {
  ids: number[];
  /** The fixed end of a range. */
  anchor?: number;
  /** The page whose tile has the keyboard focus. */
  focus?: number;
}
/** `ctrl` stands for the Command key too. */
export interface Modifiers {
  shift?: boolean;
  ctrl?: boolean;
}

export function indexOf(pages: PageInfo[], id: number | undefined): number {
  return pages.findIndex(page => page.id === id);
}

/** The positions of those of the ids that are pages, ascending. */
export function indicesOf(pages: PageInfo[], ids: number[]): number[] {
  const chosen = new Set(ids);
  return pages.flatMap((page, index) => (chosen.has(page.id) ? index : []));
}

/** Those of the ids that are pages. */
export function inPageOrder(pages: PageInfo[], ids: number[]): number[] {
  return indicesOf(pages, ids).map(index => pages[index]!.id);
}

/** The ids from one index to another, both included, in page order. */
function between(pages: PageInfo[], a: number, b: number): number[] {
  return pages.slice(Math.min(a, b), Math.max(a, b) + 1).map(page => page.id);
}

/** What is highlighted and acted on: the selected pages in their order, or else the current page. */
export function shownSelection(selection: PageSelection, pages: PageInfo[], current: number): number[] {
  const ids = inPageOrder(pages, selection.ids);
  return ids.length ? ids : between(pages, current, current);
}

export const alone = (id: number): PageSelection => ({ ids: [id], anchor: id, focus: id });

export function everyPage(pages: PageInfo[], focus: number): PageSelection {
  return { ids: pages.map(page => page.id), anchor: pages[0]?.id, focus };
}

export function clickSelection(
  pages: PageInfo[],
  selection: PageSelection,
  shown: number[],
  id: number,
  { shift, ctrl }: Modifiers,
): PageSelection {
  const clicked = indexOf(pages, id);
  if (clicked < 0) return selection;
  if (shift) {
    const anchor = [indexOf(pages, selection.anchor), indexOf(pages, shown[0])].find(index => index >= 0) ?? clicked;
    const range = between(pages, anchor, clicked);
    return { ids: ctrl ? [...new Set([...shown, ...range])] : range, anchor: pages[anchor]!.id, focus: id };
  }
  if (!ctrl) return alone(id);
  return { ids: shown.includes(id) ? shown.filter(other => other !== id) : [...shown, id], anchor: id, focus: id };
}

export function keySelection(
  pages: PageInfo[],
  selection: PageSelection,
  from: number,
  target: number,
  { shift, ctrl }: Modifiers,
): PageSelection {
  const id = pages[target]?.id;
  if (id === undefined) return selection;
  if (!shift) return ctrl ? { ...selection, focus: id } : alone(id);
  const kept = indexOf(pages, selection.anchor);
  const anchor = kept >= 0 ? kept : clamp(from, 0, pages.length - 1);
  return { ids: between(pages, anchor, target), anchor: pages[anchor]!.id, focus: id };
}
