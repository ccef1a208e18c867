// What the grid's context menu offers.
import {
  ClipboardPaste,
  Copy,
  CopyPlus,
  Eye,
  File,
  FileOutput,
  FilePlus,
  RotateCcw,
  RotateCw,
  Scissors,
  Trash2,
} from 'lucide-react';
import type { DocumentInfo } from '../../../../shared/documents';
import { copyPages, cutPages, pageClipboard, pastePages } from '../../../services/pages/commands/pageClipboard';
import {
  deletePages,
  duplicatePages,
  insertBlankAt,
  openInView,
  rotatePages,
} from '../../../services/pages/commands/pageCommands';
import type { PageMenuEntry } from '../../../services/pages/list/PageMenu';
import { requestTool } from '../../../services/pages/toolRequest';

/** `ids` are the pages to act on. `gap` lies behind the page that the menu was opened on, or at the end. */
export function gridMenu({ docId, pageCount }: DocumentInfo, ids: number[], gap: number): PageMenuEntry[][] {
  return [
    [{ label: 'Open in View', icon: Eye, shortcut: 'Enter', disabled: ids.length !== 1, run: () => openInView(docId, gap - 1) }],
    [
      { label: 'Rotate right', icon: RotateCw, shortcut: 'Ctrl+R', run: () => rotatePages(90, ids) },
      { label: 'Rotate left', icon: RotateCcw, shortcut: 'Ctrl+Shift+R', run: () => rotatePages(-90, ids) },
      { label: 'Duplicate', icon: CopyPlus, shortcut: 'Ctrl+D', run: () => duplicatePages(ids) },
    ],
    [
      { label: 'Copy', icon: Copy, shortcut: 'Ctrl+C', run: () => copyPages(ids) },
      { label: 'Cut', icon: Scissors, shortcut: 'Ctrl+X', run: () => cutPages(ids) },
      { label: 'Paste after', icon: ClipboardPaste, shortcut: 'Ctrl+V', disabled: !pageClipboard(), run: () => pastePages(gap) },
    ],
    [
      { label: 'Insert blank page after', icon: File, run: () => insertBlankAt(gap) },
      { label: 'Insert pages from file after…', icon: FilePlus, run: () => requestTool('insert', { at: gap }) },
      { label: 'Extract…', icon: FileOutput, run: () => requestTool('extract') },
    ],
    [{ label: 'Delete', icon: Trash2, shortcut: 'Delete', disabled: ids.length >= pageCount, run: () => deletePages(ids) }],
  ];
}
