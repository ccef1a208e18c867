import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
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
const SAFE = '{ "spellcheck": { "use_spelling_service": false, "forced_dictionaries": [] } }';

test.each([
  { why: 'none', before: undefined, after: '{}' },
  { why: 'safe', before: SAFE, after: SAFE },
  { why: 'a strange member', before: '{ "spellcheck": 1 }', after: '{ "spellcheck": 1 }' },
  { why: 'a byte-order mark', before: '\ufeff{ "a": "ä" }', after: '{"a":"ä"}' },
  {
    why: 'unsafe',
    before: '{ "z": 1, "spellcheck": { "forced_dictionaries": "de", "use_spelling_service": null }, "a": 2 }',
    after: '{"z":1,"spellcheck":{"forced_dictionaries":[],"use_spelling_service":false},"a":2}',
  },
  { why: 'a list', before: '[]', after: '{}', isSetAside: true },
  { why: 'two byte-order marks', before: '\ufeff\ufeff{}', after: '{}', isSetAside: true },
  { why: 'half a character', before: '{"a":["\\ud800"]}', after: '{}', isSetAside: true },
  { why: 'too deep for the browser', before: `{"a":${'['.repeat(300)}${']'.repeat(300)}}`, after: '{}', isSetAside: true },
  { why: 'bad UTF-8', before: Buffer.from('{"a":"\xff"}', 'latin1'), after: '{}', isSetAside: true },
])('preferences: $why', async ({ before, after, isSetAside }) => {
  const profile = temporaryFolder();
  if (before) putFiles(profile, { [PREFERENCES]: before });
  expect(await chooseProfile(profile, () => true)).toBe(profile);
  expect(textIn(profile, PREFERENCES)).toBe(after);
  expect(readdirSync(join(profile, 'Default'))).toEqual(isSetAside ? ['Preferences', 'Preferences.bad'] : ['Preferences']);
  if (isSetAside) expect(readFileSync(join(profile, `${PREFERENCES}.bad`))).toEqual(Buffer.from(before));
});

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
  expect(await chooseProfile(profile, () => true)).toBe(spare);
  mend();
  expect(await chooseProfile(profile, () => true)).toBe(profile);
  expect([textIn(profile, WORDS), textIn(profile, STORAGE)]).toEqual(['from the spare', 'from the spare']);
  expect(readdirSync(join(profile, 'Default'))).toEqual(['Custom Dictionary.txt', 'Local Storage', 'Preferences']);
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
  rmSync(join(profile, 'Spare profile'), { recursive: true });
  putFiles(join(profile, 'Spare profile'), STUCK);
  expect(await chooseProfile(profile, () => true)).toBeNull();
});
