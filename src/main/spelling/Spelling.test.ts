/*
 * Starts the whole program on a fake desktop and a temporary user data folder, then drives
 * spelling as the interface does, by requests. `start` prepares the files and the checker's word
 * list, runs `startUp`, and returns what the tests look at: the fake checker, the window and the
 * choices stored on the disk. Dictionaries are really copied, except where a test holds up one
 * install.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { putFiles, textIn } from '../../../test/support/folderContent';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { FakeDesktop } from '../../desktop/fake/FakeDesktop';
import type { Application } from '../../desktop/types';
import { NOTHING_KNOWN } from '../../shared/textMenu';
import { startUp } from '../startUp';
import { Dictionaries } from './Dictionaries';

afterEach(() => {
  vi.useRealTimers();
  // Takes the spy off `Dictionaries.prototype`, which later tests share.
  vi.restoreAllMocks();
});

interface Setting {
  /**
   * Left unknown so that a test can store choices of the wrong shape.
   */
  choices?: unknown;
  files?: Record<string, string>;
  /**
   * Words that the checker holds before the program starts, as if from an earlier run.
   */
  wordList?: string[];
  facts?: Partial<Application>;
}

async function start({ choices, files, wordList = [], facts }: Setting = {}) {
  const userData = temporaryFolder();
  // Without choices no 'spelling.json' is written, as on a first start.
  putFiles(userData, { ...files, ...(choices !== undefined && { 'spelling.json': JSON.stringify(choices) }) });
  const desktop = new FakeDesktop(userData, facts);
  const checker = desktop.spellChecker;
  // Must come before `startUp`, which takes the words noted as ignored out of this list.
  for (const word of wordList) checker.addWord(word);
  await startUp(desktop, []);
  return {
    desktop,
    checker,
    userData,
    ask: (channel: string, payload?: unknown) => desktop.request(`pellix:${channel}`, payload),
    // Reads the file at each call, so it can be polled.
    stored: () => JSON.parse(textIn(userData, 'spelling.json')) as unknown,
  };
}

/**
 * A folder stands where the preferences file belongs, and a file where the spare profile's folder
 * belongs, so neither profile can be used.
 */
const STUCK = { 'browser/Default/Preferences/x': '', 'browser/Spare profile': '' };

// An empty list of languages is a choice and stays empty. Only null falls back on the system's
// languages. `enabled` follows from the languages unless a row states it, as for macOS, where the
// checker is on but is given none.
test.each<Setting & { why: string; languages: string[]; enabled?: boolean }>([
  { why: "the system's language by default", languages: ['en-US'] },
  { why: 'nonsense reads as the defaults', choices: { enabled: 'no', languages: 'de', ignored: 3 }, languages: ['en-US'] },
  { why: 'the chosen ones that exist', choices: { languages: ['de', 'xx', 7, 'de', 'fr'] }, languages: ['de', 'fr'] },
  { why: 'none chosen', choices: { languages: [] }, languages: [] },
  { why: 'switched off', choices: { enabled: false }, languages: [] },
  { why: 'no safe profile', files: STUCK, languages: [] },
  { why: 'another runtime', facts: { runtimeVersion: '46.0.0' }, languages: [] },
  { why: 'macOS checks by itself', facts: { platform: 'darwin' }, languages: [], enabled: true },
])('at the start: $why', async ({ languages, enabled = languages.length > 0, ...setting }) => {
  const { checker, userData } = await start(setting);
  expect(checker).toMatchObject({ languages, enabled });
  // The folder is made only when a dictionary is copied, so it also shows that nothing was placed
  // needlessly.
  expect(existsSync(join(userData, 'browser/Dictionaries'))).toBe(languages.length > 0);
});

test('the spare profile gets the dictionaries when it stands in', async () => {
  const { desktop } = await start({ files: { 'browser/Default/Preferences/x': '' } });
  expect(desktop.profile.folder()).toMatch(/Spare profile$/);
  expect(existsSync(join(desktop.profile.folder(), 'Dictionaries/en-US-10-2.bdic'))).toBe(true);
});

test('changes that come during a placing cause one more placing, for the last of them', async () => {
  const { ask, checker, stored } = await start();
  // Only the first install hangs on this promise. The later ones run for real.
  let finish!: (placed: boolean) => void;
  const install = vi.spyOn(Dictionaries.prototype, 'install').mockReturnValueOnce(new Promise(resolve => (finish = resolve)));
  const answers = [ask('spelling-set', { languages: ['it'] })];
  // The first placing must have begun. Until then a further change would join it, and 'it' would
  // never be installed.
  await vi.waitFor(() => expect(install).toHaveBeenCalled());
  for (const languages of [['es'], ['nl'], ['de', 'xx', 'fr']]) answers.push(ask('spelling-set', { languages }));
  finish(true);
  await Promise.all(answers);
  // 'es' and 'nl' are missing because the placing reads the choices when it begins, not when it is
  // queued. 'fr' comes before 'de' in the shipped table, whose order replaces that of the request,
  // and 'xx' isn't in the table.
  expect(install.mock.calls.flat()).toEqual(['it', 'fr', 'de']);
  expect(checker.languages).toEqual(['fr', 'de']);
  expect(stored()).toEqual({ enabled: true, languages: ['fr', 'de'], ignored: [] });
});

test('a language that the runtime would download is recorded and dropped', async () => {
  const { ask, checker } = await start({ choices: { languages: ['fr', 'de'] } });
  checker.emit('download-begins', 'de');
  expect(await ask('diagnostics-network-attempts')).toEqual(['spelling-dictionary:de']);
  // The language is dropped in a `setImmediate` after the event, hence the polling.
  await expect.poll(() => checker.languages).toEqual(['fr']);
});

test('an ignored word is accepted until the program quits, unless it is added', async () => {
  const { ask, checker, desktop, stored } = await start({ wordList: ['old'] });
  // 'old' is in the checker's list already, so ignoring it changes nothing. Only 'brief' and
  // 'kept' are noted as ignored, and adding 'kept' then takes its note away.
  for (const word of ['old', 'brief', 'kept']) await ask('spelling-menu-run', { kind: 'ignore', word });
  for (const word of ['kept', 'Ärger']) await ask('spelling-menu-run', { kind: 'add', word });
  expect(checker.wordList).toContain('brief');
  // 'brief' is in the checker's list but isn't shown, as it is only ignored.
  expect(await ask('spelling-set', { removeWord: 'old' })).toMatchObject({ words: ['Ärger', 'kept'] });
  desktop.app.quit();
  await desktop.app.ended;
  expect([...checker.wordList]).toEqual(['kept', 'Ärger']);
  // The note outlives the quit on purpose: the next start removes the word again, in case the
  // checker still has it.
  expect(stored()).toMatchObject({ ignored: ['brief'] });
});

test('switching off ends the ignoring', async () => {
  const { ask, checker, stored } = await start();
  await ask('spelling-menu-run', { kind: 'ignore', word: 'brief' });
  await ask('spelling-set', { enabled: false });
  expect(checker).toMatchObject({ enabled: false, languages: [], wordList: new Set() });
  // The languages stay null, since none were chosen. Switching on again would go by the system's.
  expect(stored()).toEqual({ enabled: false, languages: null, ignored: [] });
});

test('words that a crashed run ignored are out at the start, and later forgotten, unless they are ignored anew', async () => {
  const { ask, checker, stored } = await start({ choices: { ignored: ['stale', 'again'] }, wordList: ['stale', 'again', 'own'] });
  expect([...checker.wordList]).toEqual(['own']);
  await ask('spelling-menu-run', { kind: 'ignore', word: 'again' });
  // The array is compared whole, so 'stale' must be gone from the file too.
  await expect.poll(stored).toMatchObject({ ignored: ['again'] });
  expect([...checker.wordList]).toEqual(['own', 'again']);
});

test('every ask of the menu is answered with its id, with five suggestions at most', async () => {
  const { ask, desktop } = await start();
  await ask('spelling-menu-ask', { menu: 1, press: true });
  const { can } = desktop.window.atCaret;
  // Six suggestions, one more than is sent on.
  desktop.window.atCaret = { isEditable: true, misspelledWord: 'x', suggestions: [...'abcdef'], can };
  await ask('spelling-menu-ask', { menu: 2, press: true });
  expect(desktop.window.sent).toEqual([
    ['pellix:spelling-menu', NOTHING_KNOWN, 1],
    ['pellix:spelling-menu', { word: 'x', suggestions: [...'abcde'], can }, 2],
  ]);
  await ask('spelling-menu-run', { kind: 'replace', word: 'a' });
  // A kind that isn't 'replace', 'add' or 'ignore' goes to the window as an edit command.
  await ask('spelling-menu-run', { kind: 'paste' });
  expect(desktop.window).toMatchObject({ replacements: ['a'], edits: ['paste'] });
});
