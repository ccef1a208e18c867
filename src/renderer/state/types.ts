// What the application store holds.
import type { DocumentInfo } from '../../shared/documents';
import type { FileDescriptor, ViewState } from '../../shared/files';
import type { SearchHit } from '../../shared/operations/core';
import type { AppSettings } from '../../shared/requests';

/** One open document. `page` is the 0-based index of the page in view; `zoom` 1 is 100 %. */
export interface DocumentTab extends ViewState {
  info: DocumentInfo;
  /** Its handle is empty while the document has no file. */
  file: FileDescriptor;
  /** The recovery entry that it was restored from. */
  recoverySourceId?: string;
  /** Its file is one that we wrote. */
  wasSaved?: boolean;
}

export interface AppState {
  platform: string;
  tabs: DocumentTab[];
  activeId: string | null;
  mode: string;
  /** The open panel's id; empty while the sidebar is closed. */
  sidebar: string;
  inspector: boolean;
  settings: AppSettings;
  query: string;
  hits: SearchHit[];
  hitIndex: number;
  findOpen: boolean;
  caseSensitive: boolean;
  wholeWord: boolean;
  hand: boolean;
  presentation: boolean;
}
