// What the strip's context menu offers, and where it opens.
import { ArrowDown, ArrowUp, FileOutput, FilePlus, RotateCcw, RotateCw, Trash2 } from 'lucide-react';
import type { PageInfo } from '../../shared/documents';
import { deletePages, rotatePages } from '../services/pages/commands/pageCommands';
import { nudgeGap } from '../services/pages/commands/pageOrder';
import type { Pointer } from '../services/pages/drag/useListDrop';
import type { PageMenuEntry } from '../services/pages/list/PageMenu';
import { requestTool } from '../services/pages/toolRequest';

/** At the pointer; opened by key, near the tile's upper right corner. */
export function menuPlace({ clientX: x, clientY: y }: Pointer, tile: DOMRect): { x: number; y: number } {
  const isOnTile = x >= tile.left && x <= tile.right && y >= tile.top && y <= tile.bottom;
  return isOnTile ? { x, y } : { x: tile.right - 24, y: tile.top + Math.min(48, tile.height / 2) };
}

/** `ids` are the pages to act on, and `gap` lies behind the page that the menu was opened on. */
export function stripMenu(pages: PageInfo[], ids: number[], gap: number, nudge: (delta: number) => unknown): PageMenuEntry[][] {
  const move = (delta: number) => ({ disabled: nudgeGap(pages, ids, delta) === null, run: () => nudge(delta) });
  return [
    [
      { label: 'Rotate left', icon: RotateCcw, run: () => rotatePages(-90, ids) },
      { label: 'Rotate right', icon: RotateCw, run: () => rotatePages(90, ids) },
      { label: 'Delete', icon: Trash2, shortcut: 'Delete', disabled: ids.length >= pages.length, run: () => deletePages(ids) },
    ],
    [
      { label: 'Insert pages…', icon: FilePlus, run: () => requestTool('insert', { at: gap }) },
      { label: 'Extract…', icon: FileOutput, run: () => requestTool('extract') },
    ],
    [
      { label: 'Move up', icon: ArrowUp, shortcut: 'Alt+Up', ...move(-1) },
      { label: 'Move down', icon: ArrowDown, shortcut: 'Alt+Down', ...move(1) },
    ],
  ];
}
