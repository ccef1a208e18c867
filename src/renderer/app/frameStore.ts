// What only the frame needs to know. It stands apart from the application store, so that a change here redraws little.
import { create } from 'zustand';
import type { LostWork, RecentFile, RecoveryEntry } from '../../shared/files';

export interface PrintProgress {
  /** From 1, among the chosen pages. */
  page: number;
  total: number;
  cancel(): void;
}

interface FrameState {
  /** Until the files that the program was started with are open, so that the start screen doesn't flash up before them. */
  starting: boolean;
  /** Null until the list has been read. */
  recent: RecentFile[] | null;
  /** What the restore dialog still offers. */
  recoveries: RecoveryEntry[];
  /** What it tells of. */
  lostWork: LostWork[];
  settingsOpen: boolean;
  aboutOpen: boolean;
  palette: boolean;
  paletteQuery: string;
  printing: PrintProgress | null;
  /** Whether an open inspector covers the side panel. */
  covering: boolean;
  /** As the main process last reported it. */
  fullscreen: boolean;
  /** Counts how often find was asked for: each time its field takes the focus. */
  findRequests: number;
  /** Whether the search may still find something. */
  searching: boolean;
  /** How many pages the search had to skip. */
  unsearched: number;
  /** How many could be read only in part. */
  broken: number;
  /** What stands there in another spelling, with the numbers of its pages. */
  otherwise: Record<string, number[]>;
}

export const useFrame = create<FrameState>(() => ({
  starting: true,
  recent: null,
  recoveries: [],
  lostWork: [],
  settingsOpen: false,
  aboutOpen: false,
  palette: false,
  paletteQuery: '',
  printing: null,
  covering: false,
  fullscreen: false,
  findRequests: 0,
  searching: false,
  unsearched: 0,
  broken: 0,
  otherwise: {},
}));
