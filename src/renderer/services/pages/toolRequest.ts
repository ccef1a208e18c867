// The one page tool that is asked for. Commands and menus ask; the page-tools plugin shows it.
import { create } from 'zustand';
import { queueOf } from '../../state/engine';
import { useApp } from '../../state/store';
import { heldGap } from './commands/heldGap';

export type DialogKind =
  | 'insert'
  | 'insertBlank'
  | 'extract'
  | 'split'
  | 'delete'
  | 'replace'
  | 'crop'
  | 'pageSize'
  | 'nup'
  | 'headerFooter'
  | 'watermark'
  | 'background'
  | 'labels'
  | 'blank';
export type ToolKind = DialogKind | 'combine' | 'more';

export interface ToolRequest {
  kind: ToolKind;
  /** For "insert": the gap that the pages go into. */
  at?: number;
  /** For "more": the menu's top left corner in the window. */
  x?: number;
  y?: number;
  /** Counts the requests, so that a tool asked for again starts afresh. */
  seq: number;
}

interface ToolRequestState {
  request: ToolRequest | null;
  set(request: ToolRequest | null): void;
}

export const useToolRequest = create<ToolRequestState>(set => ({ request: null, set: request => set({ request }) }));

let lastSeq = 0;

export async function requestTool(kind: ToolKind, extra: Omit<ToolRequest, 'kind' | 'seq'> = {}): Promise<void> {
  const at = kind === 'more' || kind === 'combine' ? extra.at : await placeLeft(extra.at);
  if (at !== null) useToolRequest.getState().set({ kind, ...extra, at, seq: ++lastSeq });
}

/**
 * A dialog starts on the pages that are selected and tells them by their numbers, so it waits for all that was asked of them. Null when
 * it is not to open: text was refused, or another document is in front by then, whose pages it would mean.
 */
async function placeLeft(at: number | undefined): Promise<number | undefined | null> {
  const docId = useApp.getState().activeId;
  if (docId === null) return null;
  const gap = at === undefined ? undefined : heldGap(docId, at);
  const isReady = await queueOf(docId).ask(() => true);
  return isReady && useApp.getState().activeId === docId ? gap?.() : null;
}

/** For when the last document closes: the tool would else appear over the next one. Only combining needs no document. */
export function dropDocumentTool(): void {
  const { request, set } = useToolRequest.getState();
  if (request && request.kind !== 'combine') set(null);
}
