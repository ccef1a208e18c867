/*
 * Runs `Dictionaries` on real temporary folders, with a one-row table whose dictionary is the word
 * 'words', so that size, hash and runtime can be made wrong one at a time. One test takes the real
 * table and the shipped files instead. `storeWith` lays out an 'app' and a 'profile' folder, and
 * the tests compare the store's answers with what is on the disk.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { putFiles, textIn } from '../../../test/support/folderContent';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { dictionariesFolder } from '../programFolder';
import { defaultLanguages } from './defaultLanguages';
import { Dictionaries, SHIPPED } from './Dictionaries';
import { fewAtOnce } from './fewAtOnce';
import table from './shipped.json';

/**
 * 'wrods' has the right five bytes in length but another hash, so it gets past the size check
 * alone. 'word' fails at the size.
 */
const ROW = { code: 'de', name: 'German', file: 'de.bdic', bytes: 5, sha256: createHash('sha256').update('words').digest('hex') };

/**
 * The table counts as made for runtime '1'. With another version the store offers nothing, however
 * good the files are.
 */
function storeWith(files: Record<string, string>, runtimeVersion = '1') {
  const folder = temporaryFolder();
  putFiles(folder, files);
  return { folder, store: new Dictionaries(join(folder, 'app'), join(folder, 'profile'), runtimeVersion, [ROW], '1') };
}

test('the table describes the files that are shipped, and each comes with its notice and its licence', async () => {
  // The version must equal the one that `Dictionaries` is made for, or the answer would be empty.
  // The profile is an empty folder, so no copy can stand in for a damaged file.
  expect(await new Dictionaries(dictionariesFolder, temporaryFolder(), '45.3.2').available()).toEqual(SHIPPED);
  const names = table.flatMap(({ code, readme, texts }) => [
    `${code}.aff.br`,
    `${code}.dic.br`,
    readme.file,
    ...texts.map(text => `licences/${text}.txt`),
  ]);
  expect(names.filter(name => !existsSync(join(dictionariesFolder, name)))).toEqual([]);
});

// prettier-ignore
test.each([
  { why: 'intact',                       app: 'words', copy: undefined, version: '1', present: 1, usable: true },
  { why: 'a damaged copy is replaced',   app: 'words', copy: 'wrods',   version: '1', present: 1, usable: true },
  { why: 'too short',                    app: 'word',  copy: undefined, version: '1', present: 0, usable: false },
  { why: 'altered',                      app: 'wrods', copy: undefined, version: '1', present: 1, usable: false },
  { why: 'damaged, with an intact copy', app: 'word',  copy: 'words',   version: '1', present: 0, usable: true },
  { why: 'made for another runtime',     app: 'words', copy: 'words',   version: '2', present: 0, usable: false },
])('a shipped file: $why', async ({ app, copy, version, present, usable }) => {
  const { folder, store } = storeWith({ 'app/de.bdic': app, ...(copy && { 'profile/de.bdic': copy }) }, version);
  expect(store.present()).toHaveLength(present);
  expect(await store.available()).toEqual(usable ? [ROW] : []);
  // With 'word' in the app folder and 'words' in the profile, the copy is found first and the
  // shipped file isn't needed.
  expect(await store.install('de')).toBe(usable);
  if (usable) expect(textIn(folder, 'profile/de.bdic')).toBe('words');
});

test('a copy clears away what an earlier attempt left, and is made only once', async () => {
  // The leftover begins with 'de.bdic.' and has a temporary name, so it goes. The French file has
  // another prefix and must stay.
  const { folder, store } = storeWith({ 'app/de.bdic': 'words', 'profile/de.bdic.pellix-tmp-1': 'wo', 'profile/fr.bdic': '' });
  await store.install('de');
  expect(readdirSync(join(folder, 'profile'))).toEqual(['de.bdic', 'fr.bdic']);
  const { ino } = statSync(join(folder, 'profile/de.bdic'));
  // Without the shipped file, a second install can succeed only by finding the copy.
  rmSync(join(folder, 'app/de.bdic'));
  expect([await store.install('de'), await store.install('xx')]).toEqual([true, false]);
  // A copy written anew would be expected to have another inode.
  expect(statSync(join(folder, 'profile/de.bdic')).ino).toBe(ino);
});

test('a copy that cannot be written is no installed language', async () => {
  expect(await storeWith({ 'app/de.bdic': 'words', profile: 'not a folder' }).store.install('de')).toBe(false);
});

// Two regions of French give 'fr' once, at the place of the first.
test.each([
  [['en-US'], ['en-US']],
  [['en_US.UTF-8'], ['en-US']],
  [['en-CA'], ['en-GB', 'en-US']],
  [['en-Latn-AU'], ['en-GB']],
  [['pt'], ['pt-BR']],
  [['pt-AO'], ['pt-PT']],
  [
    ['fr-CA', 'de-DE', 'fr-FR'],
    ['fr', 'de'],
  ],
  [['ja-JP'], ['en-GB', 'en-US']],
])('the system languages %j are checked as %j', (system, codes) => {
  const available = SHIPPED.map(({ code }) => code);
  expect(defaultLanguages(system, available)).toEqual(codes);
});

test('three files are in work at most, and the results keep their order', async () => {
  let [running, most] = [0, 0];
  const results = await fewAtOnce([5, 1, 4, 2, 3], async delay => {
    // Counted before the wait, so that overlapping calls see each other.
    most = Math.max(most, ++running);
    await new Promise(resume => setTimeout(resume, delay));
    running--;
    return delay * 2;
  });
  // 1 is done before 5, so results in order of completion would not begin with 10.
  expect({ results, most }).toEqual({ results: [10, 2, 8, 4, 6], most: 3 });
});
