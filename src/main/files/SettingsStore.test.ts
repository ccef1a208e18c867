/*
 * Checks how SettingsStore reads a file that may hold anything, and what it writes back. Each test
 * puts a text into a fresh settings.json, or a pipe in its place, and compares the answer with the
 * defaults plus what should differ.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { DEFAULT_SETTINGS } from '../../shared/settings';
import { SettingsStore } from './SettingsStore';

function storeHolding(text: string) {
  const path = join(temporaryFolder(), 'settings.json');
  writeFileSync(path, text);
  return { store: new SettingsStore(path), stored: () => readFileSync(path, 'utf8') };
}

// Each value is judged by itself: 'often' falls back to the default while 'dark' beside it stays.
// A number out of range is moved to the nearest limit, so 5 becomes 15.
test.each([
  { text: '{ damaged', differing: {} },
  { text: '"a text"', differing: {} },
  { text: '{"recoveryIntervalSeconds":5}', differing: { recoveryIntervalSeconds: 15 } },
  { text: '{"recoveryIntervalSeconds":"often","theme":"dark"}', differing: { theme: 'dark' } },
  { text: '{"theme":"pink","defaultZoom":0,"authorName":7}', differing: {} },
])('reads $text', async ({ text, differing }) => {
  expect(await storeHolding(text).store.settings()).toEqual({ ...DEFAULT_SETTINGS, ...differing });
});

test('a pipe in place of the file keeps nobody waiting', async () => {
  const path = join(temporaryFolder(), 'settings.json');
  // Opening a pipe for reading normally waits until someone opens it for writing, and here nobody
  // does.
  execFileSync('mkfifo', [path]);
  expect(await new SettingsStore(path).settings()).toEqual(DEFAULT_SETTINGS);
});

test('changes at the same moment all stay, beside the keys of a later version', async () => {
  const { store, stored } = storeHolding('{"later":1,"enableJavaScript":1}');
  // Not awaited on purpose: the second change is queued behind it and must read 'dark' from the
  // file. Its own theme of undefined is dropped before merging, or it would wipe that out.
  void store.setSettings({ theme: 'dark' });
  const expected = { ...DEFAULT_SETTINGS, theme: 'dark', authorName: 'Ada', enableJavaScript: true, later: 1 };
  expect(await store.setSettings({ authorName: 'Ada', theme: undefined })).toEqual(expected);
  // Comparing the text also fixes the order of the keys: those of the defaults first, then the
  // unknown one.
  expect(stored()).toBe(JSON.stringify(expected, null, 2));
});

test('writes nothing that is invalid', async () => {
  const { store, stored } = storeHolding('{"theme":"dark"}');
  await expect(store.setSettings({ theme: 'pink' as 'dark' })).rejects.toThrow('Invalid theme.');
  // 14 is one second below the minimum. Reading would raise it to 15, but a change is refused
  // before anything is written.
  await expect(store.setSettings({ theme: 'dark', recoveryIntervalSeconds: 14 })).rejects.toThrow(
    'Choose a recovery interval between 15 seconds and 60 minutes.',
  );
  expect(stored()).toBe('{"theme":"dark"}');
});
