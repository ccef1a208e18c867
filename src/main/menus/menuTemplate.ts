// The application's menu: the full menu bar on macOS, and elsewhere a hidden one that is there for its shortcuts.
import type { MenuItem } from '../../desktop/types';
import { menuCommand } from '../../shared/menuCommand';
import type { Payload } from '../../shared/requests';

export type MenuState = Payload<'menu-state'>;
export const emptyMenuState: MenuState = { hasDocument: false, mode: '', modes: [] };

export interface MenuOptions {
  platform: string;
  packaged: boolean;
  appName: string;
  state: MenuState;
  send(command: string): void;
  /** Absent while the product has no web site. */
  openWebsite?(): void;
  checkForUpdates(): void;
}

const separator: MenuItem = { type: 'separator' };
const roles = (...names: string[]): MenuItem[] => names.map(role => ({ role }));

export function menuTemplate(options: MenuOptions): MenuItem[] {
  return options.platform === 'darwin' ? macMenu(options) : hiddenMenu(options);
}

function itemMakers({ send, state }: MenuOptions) {
  const item = (label: string, command: string, accelerator?: string): MenuItem => ({
    label,
    accelerator,
    click: () => send(command),
  });
  const documentItem: typeof item = (...args) => ({ ...item(...args), enabled: state.hasDocument });
  return { item, documentItem };
}

function macMenu(options: MenuOptions): MenuItem[] {
  const { appName, packaged, state, openWebsite } = options;
  const { item, documentItem } = itemMakers(options);
  const modes = state.modes.map((mode): MenuItem => ({
    ...item(mode, menuCommand.modePrefix + mode),
    type: 'radio',
    checked: mode === state.mode,
  }));
  return [
    {
      label: appName,
      submenu: [
        item(`About ${appName}`, menuCommand.about),
        { label: 'Check for Updates…', click: options.checkForUpdates },
        separator,
        item('Settings…', 'view.settings', 'Command+,'),
        separator,
        { label: `Hide ${appName}`, role: 'hide' },
        { label: 'Hide Others', role: 'hideOthers' },
        { label: 'Show All', role: 'unhide' },
        separator,
        { label: `Quit ${appName}`, role: 'quit' },
      ],
    },
    {
      label: 'File',
      submenu: [
        item('Open…', 'view.open', 'Command+O'),
        { label: 'Open Recent', role: 'recentDocuments', submenu: [{ label: 'Clear Menu', role: 'clearRecentDocuments' }] },
        separator,
        documentItem('Save', 'view.save', 'Command+S'),
        documentItem('Save As…', 'view.saveAs', 'Shift+Command+S'),
        { label: 'Export', submenu: [documentItem('Word document (.docx)…', 'word.export')] },
        separator,
        documentItem('Print…', 'view.print', 'Command+P'),
        separator,
        item('Close Tab', menuCommand.closeTab, 'Command+W'),
      ],
    },
    {
      label: 'Edit',
      submenu: [
        item('Undo', menuCommand.undo, 'Command+Z'),
        item('Redo', menuCommand.redo, 'Shift+Command+Z'),
        separator,
        ...roles('cut', 'copy', 'paste', 'selectAll'),
        separator,
        documentItem('Find…', 'view.find', 'Command+F'),
      ],
    },
    {
      label: 'View',
      submenu: [
        documentItem('Zoom In', 'view.zoomIn', 'Command+Plus'),
        { ...documentItem('Zoom In', 'view.zoomIn', 'Command+numadd'), visible: false },
        documentItem('Zoom Out', 'view.zoomOut', 'Command+-'),
        documentItem('Actual Size', `${menuCommand.zoomPrefix}1`, 'Command+0'),
        documentItem('Fit Width', `${menuCommand.zoomPrefix}fit-width`),
        documentItem('Fit Page', `${menuCommand.zoomPrefix}fit-page`),
        separator,
        ...(modes.length ? [...modes, separator] : []),
        ...roles('togglefullscreen'),
      ],
    },
    ...(packaged ? [] : [{ label: 'Develop', submenu: roles('reload', 'toggleDevTools') }]),
    {
      label: 'Window',
      role: 'window',
      submenu: [
        { label: 'Minimise', role: 'minimize' },
        ...roles('zoom'),
        separator,
        { label: 'Bring All to Front', role: 'front' },
      ],
    },
    { label: 'Help', role: 'help', submenu: openWebsite ? [{ label: `${appName} website`, click: openWebsite }] : [] },
  ];
}

function hiddenMenu(options: MenuOptions): MenuItem[] {
  const { item } = itemMakers(options);
  return [
    {
      label: 'File',
      submenu: [item('Close tab', menuCommand.closeTab, 'Control+W'), ...(options.platform === 'linux' ? roles('quit') : [])],
    },
    {
      label: 'Edit',
      submenu: [
        ...roles('undo', 'redo'),
        separator,
        ...roles('cut', 'copy', 'paste', 'delete'),
        separator,
        ...roles('selectAll'),
      ],
    },
    {
      label: 'View',
      submenu: [
        item('Zoom in', 'view.zoomIn', 'Control+Plus'),
        item('Zoom in', 'view.zoomIn', 'Control+numadd'),
        ...roles('togglefullscreen'),
      ],
    },
    { label: 'Window', submenu: roles('minimize') },
    ...(options.packaged ? [] : [{ label: 'Develop', submenu: roles('reload', 'forceReload', 'toggleDevTools') }]),
  ];
}
