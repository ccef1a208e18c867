// The ways to the page tools: their commands, the Organize toolbar, and the entries of its More menu.
import {
  ArrowDownUp,
  Combine,
  Crop,
  Ellipsis,
  FileMinus,
  FileOutput,
  FilePlus,
  FileSearch,
  Grid2x2,
  PaintBucket,
  PanelTop,
  Replace,
  Scaling,
  Scissors,
  Shuffle,
  Square,
  Stamp,
  Tag,
} from 'lucide-react';
import type { CommandSpec, PluginContext } from '../../host/types';
import { reversePages } from '../../services/pages/commands/pageCommands';
import type { PageMenuEntry } from '../../services/pages/list/PageMenu';
import { pageOp } from '../../services/pages/pageOp';
import { requestTool, type DialogKind } from '../../services/pages/toolRequest';
import { activeTab } from '../../state/store';
import { toast } from '../../state/ui';

/**
 * Also the text by which openMoreMenu finds the button, so the button's title must begin with it.
 */
const MORE_TITLE = 'More page tools';
/**
 * The space in pixels between the button and the menu under it.
 */
const BELOW_BUTTON = 4;

/**
 * Returns a function, so that the tables below can be built on loading without asking for a dialog
 * yet.
 */
const opens = (kind: DialogKind) => () => requestTool(kind);

/**
 * Most of these only ask for a dialog; the last two run functions of this module, which can stand
 * here because function declarations are hoisted. The condition for being enabled is not given
 * here: registerTools adds the same one to each.
 */
const COMMANDS: CommandSpec[] = [
  { id: 'pageTools.insert', title: 'Insert pages', icon: FilePlus, run: opens('insert') },
  { id: 'pageTools.extract', title: 'Extract pages', icon: FileOutput, run: opens('extract') },
  { id: 'pageTools.split', title: 'Split document', icon: Scissors, run: opens('split') },
  { id: 'pageTools.crop', title: 'Crop pages', icon: Crop, run: opens('crop') },
  { id: 'pageTools.headerFooter', title: 'Header and footer', icon: PanelTop, run: opens('headerFooter') },
  { id: 'pageTools.watermark', title: 'Watermark', icon: Stamp, run: opens('watermark') },
  { id: 'pageTools.background', title: 'Background', icon: PaintBucket, run: opens('background') },
  { id: 'pageTools.pageSize', title: 'Page size', icon: Scaling, run: opens('pageSize') },
  { id: 'pageTools.nup', title: 'Pages per sheet', icon: Grid2x2, run: opens('nup') },
  { id: 'pageTools.labels', title: 'Page labels', icon: Tag, run: opens('labels') },
  { id: 'pageTools.replace', title: 'Replace pages', icon: Replace, run: opens('replace') },
  { id: 'pageTools.deletePages', title: 'Delete pages', icon: FileMinus, run: opens('delete') },
  { id: 'pageTools.blank', title: 'Find blank pages', icon: FileSearch, run: opens('blank') },
  { id: 'pageTools.more', title: MORE_TITLE, icon: Ellipsis, run: openMoreMenu },
  { id: 'pageTools.interleave', title: 'Collate scanned sides', icon: Shuffle, run: interleave },
];

/**
 * In the order in which the buttons are added. The commands whose ids begin with "organize." are
 * not among COMMANDS, so they must be registered elsewhere for their buttons to work.
 */
const TOOLBAR: [command: string, label: string, isFirst?: boolean][] = [
  ['pageTools.insert', 'Insert', true],
  ['pageTools.extract', 'Extract'],
  ['pageTools.split', 'Split'],
  ['organize.rotateLeft', 'Rotate left'],
  ['organize.rotateRight', 'Rotate right', true],
  ['organize.delete', 'Delete', true],
  ['pageTools.crop', 'Crop'],
  ['pageTools.headerFooter', 'Header & footer'],
  ['pageTools.watermark', 'Watermark'],
  ['pageTools.more', 'More'],
];

/**
 * These entries run their functions directly and not through the commands, so the `enabled` test
 * of a command doesn't cover them. Combining, inserting blank pages and reversing the order have
 * no entry in COMMANDS. "Delete pages…" opens the dialog, while the toolbar's Delete runs
 * organize.delete.
 */
export const MORE: PageMenuEntry[] = [
  { label: 'Combine files…', icon: Combine, run: () => requestTool('combine') },
  { label: 'Insert blank pages…', icon: Square, run: opens('insertBlank') },
  { label: 'Replace pages…', icon: Replace, run: opens('replace') },
  { label: 'Delete pages…', icon: FileMinus, run: opens('delete') },
  { label: 'Page size…', icon: Scaling, run: opens('pageSize') },
  { label: 'Pages per sheet…', icon: Grid2x2, run: opens('nup') },
  { label: 'Background…', icon: PaintBucket, run: opens('background') },
  { label: 'Page labels…', icon: Tag, run: opens('labels') },
  { label: 'Find blank pages…', icon: FileSearch, run: opens('blank') },
  { label: 'Reverse page order', icon: ArrowDownUp, run: reversePages },
  { label: 'Collate scanned sides', icon: Shuffle, run: interleave },
];

export function registerTools({ commands, documents, toolbar }: PluginContext): void {
  // `enabled` is a function, so the active document is looked up at each call and not once at
  // registration.
  for (const command of COMMANDS) commands.register({ ...command, enabled: () => documents.active() !== null });
  for (const [command, label, isFirst] of TOOLBAR) {
    // The prefix sets the id of the toolbar item apart from that of the command it runs.
    toolbar.addItem('Organize', { id: `organize-bar.${command}`, command, label, isFirst });
  }
}

/** The palette runs this in every mode, so there may be no button to hang from. */
function openMoreMenu(): void {
  // Matches the beginning of the title only, so that text after it does no harm. Without such a
  // button the result is undefined.
  const button = document.querySelector(`.context-toolbar [title^="${MORE_TITLE}"]`)?.getBoundingClientRect();
  // The menu goes to the left edge of the button and 4 pixels below it: a button that ends at 40
  // gives y = 44. Without a button no place is passed along.
  requestTool('more', button && { x: button.left, y: button.bottom + BELOW_BUTTON });
}

/** For a stack that was scanned one side at a time: all fronts, then all backs from the last sheet to the first. */
async function interleave(): Promise<void> {
  // Looks up the document itself, because the More menu calls this without the `enabled` test of
  // the command.
  const info = activeTab()?.info;
  if (!info) return;
  // Two pages are one front and its back, which are in order already.
  if (info.pageCount < 3) return toast('Collating needs at least three pages.');
  // Six scanned pages hold the fronts of sheets 1 to 3 and then the backs of sheets 3, 2 and 1, so
  // the new order is 1, 6, 2, 5, 3, 4. `backReversed` stands for that backward run of the second
  // half. Without a result no success is announced.
  if (!(await pageOp('pages.interleave', { docId: info.docId, backReversed: true }))) return;
  toast('Pages collated: the second half (back sides, last first) now follows each front page.');
}
