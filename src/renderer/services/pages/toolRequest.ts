// The one page tool that is asked for. Commands and menus ask; the page-tools plugin shows it.
import { create } from 'zustand';
import { mayOpenDialog } from '../../app/mayOpenDialog';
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
/** How long a dialog takes to be drawn, at most. Letters that are typed behind its command wait for it as long as that lasts. */
const DRAWING_MS = 500;

export async function requestTool(kind: ToolKind, extra: Omit<ToolRequest, 'kind' | 'seq'> = {}): Promise<void> {
  const at = kind === 'more' || kind === 'combine' ? extra.at : await placeLeft(extra.at);
  if (at === null) return;
  useToolRequest.getState().set({ kind, ...extra, at, seq: ++lastSeq });
  await new Promise(resolve => setTimeout(resolve, DRAWING_MS));
}

/** A dialog starts on the pages that are selected and tells them by their numbers. Null when it is not to open. */
async function placeLeft(at: number | undefined): Promise<number | undefined | null> {
  const docId = useApp.getState().activeId;
  if (docId === null) return null;
  const gap = at === undefined ? undefined : heldGap(docId, at);
  return (await mayOpenDialog(docId)) ? gap?.() : null;
}

/** For when the last document closes: the tool would else appear over the next one. Only combining needs no document. */
export function dropDocumentTool(): void {
  const { request, set } = useToolRequest.getState();
  if (request && request.kind !== 'combine') set(null);
}
