import { expect, test } from 'vitest';
import { FakeDesktop } from '../../desktop/fake/FakeDesktop';
import { itemForShortcut } from '../../desktop/menuShortcuts';
import type { MenuItem } from '../../desktop/types';
import { checkForUpdates } from './checkForUpdates';
import { emptyMenuState, menuTemplate, type MenuOptions } from './menuTemplate';

function menuWith(options: Partial<MenuOptions>) {
  const sent: string[] = [];
  const usual = { platform: 'darwin', packaged: true, appName: 'Pellix PDF', state: emptyMenuState, checkForUpdates() {} };
  const menus = menuTemplate({ ...usual, send: command => sent.push(command), ...options });
  const all = (items: MenuItem[]): MenuItem[] => items.flatMap(item => [item, ...all(item.submenu ?? [])]);
  return { menus, items: all(menus), sent };
}

test('on macOS only the items that need a document wait for one', () => {
  const disabled = (hasDocument: boolean) =>
    menuWith({ state: { ...emptyMenuState, hasDocument } }).items.flatMap(item => (item.enabled === false ? item.label : []));
  expect(disabled(true)).toEqual([]);
  expect(disabled(false)).toEqual([
    ...['Save', 'Save As…', 'Word document (.docx)…', 'Print…', 'Find…'],
    ...['Zoom In', 'Zoom In', 'Zoom Out', 'Actual Size', 'Fit Width', 'Fit Page'],
  ]);
});

test('the modes are radio items of the View menu', () => {
  const { menus, sent } = menuWith({ state: { hasDocument: true, mode: 'Edit', modes: ['View', 'Organize', 'Edit'] } });
  const view = menus.find(menu => menu.label === 'View')!.submenu!.slice(5);
  const shown = view.map(item => `${item.label ?? item.type ?? item.role}${item.checked ? ' ✓' : ''}`);
  expect(shown).toEqual(['Fit Page', 'separator', 'View', 'Organize', 'Edit ✓', 'separator', 'togglefullscreen']);
  view[0]!.click!();
  view[3]!.click!();
  expect(sent).toEqual(['shell.zoom:fit-page', 'shell.mode:Organize']);
});

test.each([
  { platform: 'darwin', packaged: true, titles: 'Pellix PDF,File,Edit,View,Window,Help' },
  { platform: 'darwin', packaged: false, titles: 'Pellix PDF,File,Edit,View,Develop,Window,Help' },
  { platform: 'win32', packaged: true, titles: 'File,Edit,View,Window' },
  { platform: 'linux', packaged: false, titles: 'File,Edit,View,Window,Develop' },
])('the menus on $platform, packaged $packaged', ({ titles, ...options }) => {
  const labels = menuWith(options).menus.map(menu => menu.label);
  expect(labels.join()).toBe(titles);
});

test.each([
  { why: 'Ctrl+W', press: { key: 'w' }, acts: 'shell.closeTab' },
  { why: 'Ctrl+W on a Cyrillic keyboard', press: { key: 'ц', code: 'KeyW' }, acts: 'shell.closeTab' },
  { why: 'Ctrl+Z on a French keyboard, where W lies elsewhere', press: { key: 'z', code: 'KeyW' }, acts: undefined },
  { why: 'Ctrl+Shift+W', press: { key: 'W', shift: true }, acts: undefined },
  { why: 'Ctrl and a plus that takes Shift', press: { key: '+', shift: true }, acts: 'view.zoomIn' },
  { why: "Ctrl and the number pad's plus", press: { key: '+', code: 'NumpadAdd' }, acts: 'view.zoomIn' },
  { why: 'Ctrl+Q', press: { key: 'q' }, acts: 'quit' },
  { why: 'Ctrl+Alt+Q', press: { key: 'q', alt: true }, acts: undefined },
  { why: 'Ctrl+R, although the menu can reload', press: { key: 'r' }, acts: undefined },
])('$why: $acts', ({ press, acts }) => {
  const { menus, sent } = menuWith({ platform: 'linux', packaged: false });
  const item = itemForShortcut(menus, { code: '', ctrl: true, alt: false, shift: false, meta: false, ...press });
  item?.click?.();
  expect(item?.role ?? sent[0]).toBe(acts);
});

const PAGES = { download: 'https://example.org/download', store: 'ms-windows-store://pdp' };

test.each([
  { fromStore: false, pages: PAGES, button: 'Open the download page', opened: [PAGES.download], says: /never goes online/ },
  { fromStore: true, pages: PAGES, button: 'Open the Microsoft Store', opened: [PAGES.store], says: /keeps it up to date/ },
  { fromStore: false, pages: PAGES, button: 'Cancel', opened: [], says: /^You have Pellix PDF 1\.2\.3\.\n\n/ },
  { fromStore: false, pages: { download: '', store: '' }, button: 'OK', opened: [], says: /^You have Pellix PDF 1\.2\.3\.$/ },
])('the update question, answered with "$button"', async ({ fromStore, pages, button, opened, says }) => {
  const desktop = new FakeDesktop('/unused', { fromStore });
  desktop.dialogs.answers.message.push(button);
  expect(await checkForUpdates(desktop, pages)).toBe(opened.length > 0);
  expect(desktop.system.openedLinks).toEqual(opened);
  expect(desktop.dialogs.shown.message[0]!.detail).toMatch(says);
});
