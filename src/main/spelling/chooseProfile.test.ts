/*
 * Runs chooseProfile on real temporary folders and compares what lies in them afterwards.
 * runInSpare puts a folder where the usual profile's preferences file belongs, so the first run
 * ends in the spare, and then changes both carried items there. The tests go on from that state,
 * still blocked or after `mend` has cleared the way back.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { putFiles, textIn } from '../../../test/support/folderContent';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { chooseProfile } from './chooseProfile';

const PREFERENCES = 'Default/Preferences';
const WORDS = 'Default/Custom Dictionary.txt';
const STORAGE = 'Default/Local Storage/leveldb/1.log';
/** A folder in the file's place can be neither read nor replaced, even by root. */
const STUCK = { [`${PREFERENCES}/inside`]: '' };

async function runInSpare() {
  const profile = temporaryFolder();
  const spare = join(profile, 'Spare profile');
  putFiles(profile, { ...STUCK, [WORDS]: 'old', [STORAGE]: 'old' });
  expect(await chooseProfile(profile, folder => folder === spare)).toBe(spare);
  expect([textIn(spare, WORDS), textIn(spare, STORAGE)]).toEqual(['old', 'old']);
  putFiles(spare, { [WORDS]: 'from the spare', [STORAGE]: 'from the spare' });
  return { profile, spare, mend: () => rmSync(join(profile, PREFERENCES), { recursive: true }) };
}

test('what changes in the spare profile outlasts further runs there, and is brought back', async () => {
  const { profile, spare, mend } = await runInSpare();
  // The usual items still have the fingerprints noted by the first run, so nothing is copied
  // again. A second copy would put 'old' over what has changed in the spare.
  expect(await chooseProfile(profile, () => true)).toBe(spare);
  mend();
  expect(await chooseProfile(profile, () => true)).toBe(profile);
  expect([textIn(profile, WORDS), textIn(profile, STORAGE)]).toEqual(['from the spare', 'from the spare']);
  // Neither a `.tmp` copy nor an `.old` item set aside is left behind, and the dictionary's
  // backup, missing on both sides, isn't made up.
  expect(readdirSync(join(profile, 'Default'))).toEqual(['Custom Dictionary.txt', 'Local Storage']);
  expect(existsSync(join(spare, 'pellix-carried-over.json'))).toBe(false);
});

test('an item that has changed in the usual profile meanwhile is left alone', async () => {
  const { profile, mend } = await runInSpare();
  mend();
  putFiles(profile, { [STORAGE]: 'newer' });
  await chooseProfile(profile, () => true);
  expect([textIn(profile, WORDS), textIn(profile, STORAGE)]).toEqual(['from the spare', 'newer']);
});

test('there is no safe profile when the runtime refuses the spare, or the spare is stuck too', async () => {
  const profile = temporaryFolder();
  putFiles(profile, STUCK);
  expect(await chooseProfile(profile, () => false)).toBeNull();
  // takesPreferences made this folder before the callback refused it. Without `force`, rmSync
  // would throw if it weren't there.
  rmSync(join(profile, 'Spare profile'), { recursive: true });
  putFiles(join(profile, 'Spare profile'), STUCK);
  expect(await chooseProfile(profile, () => true)).toBeNull();
});
