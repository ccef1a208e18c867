// The one page tool that is asked for. Commands and menus ask; the page-tools plugin shows it.
import { create } from 'zustand';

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

export function requestTool(kind: ToolKind, extra: Omit<ToolRequest, 'kind' | 'seq'> = {}): void {
  useToolRequest.getState().set({ kind, ...extra, seq: ++lastSeq });
}

/** For when the last document closes: the tool would else appear over the next one. Only combining needs no document. */
export function dropDocumentTool(): void {
  const { request, set } = useToolRequest.getState();
  if (request && request.kind !== 'combine') set(null);
}
