// The pages that the engine client has given up drawing, and those that can't show all their letters.
import { create } from 'zustand';
import { pageCountText } from '../../shared/plural';

interface NotShown {
  /** Page ids by document id. */
  blocked: Record<string, number[]>;
  /** Likewise. */
  lacking: Record<string, number[]>;
  setBlocked(docId: string, pages: number[]): void;
  addLacking(docId: string, pageId: number): void;
  forget(docId: string): void;
}

export const useNotShown = create<NotShown>(set => ({
  blocked: {},
  lacking: {},
  setBlocked: (docId, pages) => set(({ blocked }) => ({ blocked: { ...blocked, [docId]: pages } })),
  addLacking: (docId, page) =>
    set(({ lacking }) =>
      lacking[docId]?.includes(page) ? {} : { lacking: { ...lacking, [docId]: [...(lacking[docId] ?? []), page] } },
    ),
  forget: docId =>
    set(({ blocked: { [docId]: _blocked, ...blocked }, lacking: { [docId]: _lacking, ...lacking } }) => ({ blocked, lacking })),
}));

/** `retry` gives a page another try. It does nothing until the application has started. */
export const notShownActions = { retry: async (_docId: string, _pageId: number): Promise<void> => {} };

export function blockedPages(docId: string): number[] {
  return useNotShown.getState().blocked[docId] ?? [];
}

export function usePageBlocked(docId: string, pageId: number): boolean {
  return useNotShown(({ blocked }) => blocked[docId]?.includes(pageId) ?? false);
}

export function leftOutText(pageCount: number): string {
  return `${pageCountText(pageCount)} ${pageCount === 1 ? 'was' : 'were'} left out: too complex to show.`;
}
