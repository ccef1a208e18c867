// The checks that every request passes, and the requests that the shell answers itself.
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { startShell } from '../../test/support/startShell';
import type { Channel } from '../shared/requests';

test.each([
  { who: 'another window', sender: { pageId: 99 } },
  { who: 'a sub-frame', sender: { isTopFrame: false } },
  { who: 'a frame without an address', sender: { url: undefined } },
  { who: 'another origin', sender: { url: 'https://example.org/' } },
  { who: 'a host that only begins like ours', sender: { url: 'app://renderer.example.org/' } },
])('$who is refused before its payload is looked at', async ({ sender }) => {
  const { ask } = await startShell();
  await expect(ask('settings-set', 'nonsense', sender)).rejects.toThrow(/^Access denied\.$/);
});

const view = { page: 0, zoom: 1, rotation: 0, layout: 'single' };
const page = { png: new ArrayBuffer(100_000_001), width: 1, height: 1 };

test.each<[Channel, unknown, string]>([
  ['recent-view', { handle: randomUUID(), state: { ...view, extra: 1 } }, 'extra'],
  ['recent-thumbnail', { handle: randomUUID(), png: new Uint8Array(8) }, 'png'],
  ['settings-set', { recoveryIntervalSeconds: 14 }, 'recoveryIntervalSeconds'],
  ['settings-set', { recoveryIntervalSeconds: 3601 }, 'recoveryIntervalSeconds'],
  ['menu-state', { hasDocument: true, mode: '', modes: Array(41).fill('') }, 'modes'],
  ['print-begin', { copies: 1000 }, 'copies'],
  ['print-add-page', { id: randomUUID(), page }, 'Print page is too large.'],
  ['register-drop', { path: '/home/someone/contract.pdf' }, 'This file cannot be opened from a drop.'],
  ['open-external', 'no address', 'Invalid URL'],
  ['open-external', 'file:///etc/passwd', 'This link type is not allowed.'],
  ['smoke-complete', { checks: {} }, 'Smoke mode is not active.'],
  ['smoke-save', { bytes: new ArrayBuffer(1), expectedPageCount: 1 }, 'Smoke mode is not active.'],
])('%s is refused (%#)', async (channel, payload, message) => {
  const { ask } = await startShell();
  await expect(ask(channel, payload)).rejects.toThrow(message);
});

test('the question about a link shows where it really leads, and cancels by default', async () => {
  const { desktop, ask } = await startShell();
  desktop.dialogs.answers.message.push('Cancel', 'Open link');
  expect(await ask('open-external', 'https://bаnk.example/')).toBe(false); // with a Cyrillic letter
  expect(await ask('open-external', 'mailto:someone@example.org')).toBe(true);
  expect(desktop.dialogs.shown.message[0]).toMatchObject({
    detail: 'xn--bnk-6cd.example\n\nhttps://xn--bnk-6cd.example/',
    defaultId: 1,
    cancelId: 1,
  });
  expect(desktop.system.openedLinks).toEqual(['mailto:someone@example.org']);
});

test('requests to the network are cancelled and recorded, and an answered list does not grow', async () => {
  const { desktop, ask } = await startShell();
  const before = await ask('diagnostics-all-requests');
  expect(await desktop.fetch('https://example.org/a.png')).toBeUndefined();
  expect(await desktop.fetch('app://renderer/')).toMatchObject({ status: 200 });
  expect([before, await ask('diagnostics-network-attempts'), await ask('diagnostics-all-requests')]).toEqual([
    [],
    ['https://example.org/a.png'],
    ['https://example.org/a.png', 'app://renderer/'],
  ]);
});

test.each([
  { platform: 'darwin', follows: true },
  { platform: 'linux', follows: false },
])('the menu follows the interface on $platform: $follows', async ({ platform, follows }) => {
  const { desktop, ask } = await startShell({ app: { platform } });
  await ask('menu-state', { hasDocument: true, mode: 'Edit', modes: ['Organize', 'Edit'] });
  expect(JSON.stringify(desktop.seen.menu).includes('Organize')).toBe(follows);
});
