// The window on a screen with a window manager, under real key presses and with the real dialogs.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bridge } from '../../src/shared/requests';
import { numberedPages } from '../support/fixtures/pdfFile';
import { startApplication, type RunningApplication } from '../support/window/startApplication';
import { startDisplay, type Display } from '../support/window/startDisplay';
import { drawnPage, putFile, tabNames } from '../support/window/windowDriver';

declare const pellix: Bridge;
/** What the page has seen and been sent. */
declare const heard: string[];

const folder = mkdtempSync(join(tmpdir(), 'pellix-screen-'));
let display: Display;
let application: RunningApplication;
let page: Page;

const press = (keys: string) => display.run('xdotool', 'key', '--delay', '30', ...keys.split(' '));
const takeHeard = () => page.evaluate(() => heard.splice(0));
const size = () => page.evaluate(() => [outerWidth, outerHeight]);
const veilText = () => page.evaluate(() => getComputedStyle(document.documentElement, '::after').content);

/** Waits until this many windows are open and the newest has the keyboard, and answers its id. */
async function inFront(count: number): Promise<string> {
  await expect.poll(() => display.windows()).toHaveLength(count);
  const newest = (await display.windows()).at(-1)!;
  await expect.poll(() => display.run('xdotool', 'getactivewindow')).toBe(String(Number(newest)));
  return newest;
}

/** Where GTK's Python part is missing, zenity shows the dialogs, and they may belong to no window. */
async function checkOwner(dialog: string): Promise<void> {
  const hasGtk = await display.run('/usr/bin/python3', '-c', 'from gi.repository import GdkX11').then(
    () => true,
    () => false,
  );
  if (hasGtk) expect(await display.run('xprop', '-id', dialog, 'WM_TRANSIENT_FOR')).toContain((await display.windows())[0]);
}

beforeAll(async () => {
  display = await startDisplay();
  const args = ['a.pdf', 'b.pdf'].map(name => putFile(folder, name, numberedPages(1)));
  const desktop = { HOME: folder, XDG_CONFIG_HOME: folder, GSETTINGS_BACKEND: 'keyfile' };
  application = await startApplication({ args, env: { ...display.env, ...desktop, PATH: process.env.PATH, INIT_CWD: folder } });
  page = application.page;
  await page.getByRole('tab', { name: 'b.pdf' }).waitFor();
  await drawnPage(page, 1).waitFor();
  await page.waitForFunction(() => document.hasFocus());
  await page.evaluate(() => {
    Object.assign(window, { heard: [] });
    pellix.menu.onCommand(command => heard.push(command));
    pellix.window.onFullScreen(value => heard.push(`full screen ${value}`));
  });
});
afterAll(async () => {
  await application?.stop();
  display.stop();
  rmSync(folder, { recursive: true });
});

test('no shortcut of the browser acts, even in a field that keeps its keys to itself; editing keys do', async () => {
  await page.evaluate(() => {
    const field = document.body.appendChild(Object.assign(document.createElement('textarea'), { id: 'field' }));
    field.style.cssText = 'position: fixed; inset: 0; width: 100%; z-index: 9999; height: 100%';
    field.focus();
    for (const type of ['keydown', 'contextmenu', 'wheel']) {
      field.addEventListener(type, event => {
        event.stopPropagation();
        if (event.defaultPrevented) heard.push(`${type} looked handled`);
        else if (type !== 'keydown') heard.push(type);
      });
    }
  });
  await press(
    'F5 ctrl+r ctrl+shift+r ctrl+n ctrl+t ctrl+p ctrl+s ctrl+o ctrl+f ctrl+u ctrl+h ctrl+j F12 ctrl+shift+i ctrl+shift+c',
  );
  await press('F1 F3 F7 alt+f alt+Left alt+Home shift+Escape ctrl+shift+Delete ctrl+minus ctrl+shift+w ctrl+F4 XF86Reload');
  await display.run('xdotool', ...'mousemove 700 400 click 3 click 8 keydown ctrl click 4 keyup ctrl'.split(' '));
  // A menu, a find bar or another window would take these keys.
  await press('a b ctrl+a ctrl+c End ctrl+v ctrl+v ctrl+z');

  await expect.poll(() => page.locator('#field').inputValue()).toBe('abab');
  expect(await takeHeard()).toEqual(['wheel']); // the right click goes to our own menu for text fields
  expect([await page.evaluate(() => devicePixelRatio), (await display.windows()).length]).toEqual([1, 1]);
  await page.locator('#field').evaluate(field => field.remove());
});

test("the menu's keys and the page's own each act once", async () => {
  await press('ctrl+plus ctrl+KP_Add ctrl+w');
  await expect.poll(() => tabNames(page)).toEqual(['a.pdf']);
  expect(await takeHeard()).toEqual(['view.zoomIn', 'view.zoomIn', 'shell.closeTab']);
  for (const value of [true, false]) {
    await press('F11');
    await expect.poll(() => page.evaluate(() => heard.at(-1))).toBe(`full screen ${value}`);
    await expect.poll(size).toEqual(value ? [1600, 1000] : [1440, 900]);
  }
  expect(await takeHeard()).toEqual(['full screen true', 'full screen false']);
});

test('the window is maximised and restored, and does not stay smaller than its least size', async () => {
  for (const [isMaximized, width] of [
    [true, 1600],
    [false, 1440],
  ] as const) {
    await page.evaluate(() => pellix.window.maximize());
    await expect
      .poll(async () => [await page.evaluate(() => pellix.window.isMaximized()), (await size())[0]])
      .toEqual([isMaximized, width]);
  }
  await display.run('xdotool', 'windowsize', (await display.windows())[0]!, '400', '700');
  await expect.poll(size).toEqual([820, 700]);
});

test('the save dialog keeps keys from the window, and asks before it replaces a file', async () => {
  const target = putFile(folder, 'Über & co.pdf', Buffer.from('precious'));
  const saved = page.evaluate(
    ({ numbers, suggestedName }) => pellix.p4b.saveAs({ suggestedName, bytes: Uint8Array.from(numbers).buffer, kind: 'any' }),
    { numbers: [1, 2, 3], suggestedName: 'Über & co.pdf' },
  );
  const dialog = await inFront(2);
  await checkOwner(dialog);
  await display.run('xdotool', 'windowmove', '--sync', dialog, '300', '0', ...'mousemove 20 400 click 1'.split(' '));
  await expect.poll(veilText).toContain('behind this window');
  await press('ctrl+w');
  await display.run('xdotool', 'windowactivate', dialog);
  await inFront(2);
  await press('Return');
  await inFront(3);
  await press('Escape');
  await inFront(2);
  await press('Escape');
  expect([await saved, readFileSync(target, 'utf8'), await takeHeard()]).toEqual([null, 'precious', []]);
  // Either dialog keeps how its files are sorted.
  expect(readFileSync(join(folder, 'glib-2.0/settings/keyfile'), 'utf8')).toContain('sort-column=');
  await inFront(1);
});

test('a question belongs to the window, and Return cancels the one about a link', async () => {
  const opened = page.evaluate(() => pellix.openExternal('https://example.org/?a&b'));
  await checkOwner(await inFront(2));
  await press('Return');
  expect(await opened).toBe(false);
  await inFront(1);
});

test('after the dialogs the keyboard is back, and Ctrl+Q ends the program', async () => {
  await page.waitForFunction(() => document.hasFocus());
  await press('ctrl+q');
  expect(await application.ended).toBe(0);
});
