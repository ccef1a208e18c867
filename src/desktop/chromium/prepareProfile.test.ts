import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { putFiles } from '../../../test/support/folderContent';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { prepareProfile } from './prepareProfile';

const FILE = 'Default/Preferences';

async function prepared(before: string | Buffer) {
  const profile = temporaryFolder();
  putFiles(profile, { [FILE]: before });
  await prepareProfile(profile, {});
  return { profile, after: JSON.parse(readFileSync(join(profile, FILE), 'utf8')) };
}

test.each([
  { before: '\uFEFF{"browser":{"other":1},"translate":{"enabled":true}}', kept: { other: 1 } },
  { before: '{"browser":[],"translate":7}', kept: {} },
  { before: '{"spellcheck":{"forced_dictionaries":"de","use_spelling_service":null}}', kept: {} },
])('our preferences are laid over $before', async ({ before, kept }) => {
  expect((await prepared(before)).after).toMatchObject({
    browser: { ...kept, custom_chrome_frame: false },
    translate: { enabled: false },
    spellcheck: { forced_dictionaries: [], use_spelling_service: false },
  });
});

test.each([
  { why: 'half a file', before: '{"other":' },
  { why: 'a list', before: '[]' },
  { why: 'two byte-order marks', before: '\ufeff\ufeff{}' },
  { why: 'half a character', before: '{"other":["\\ud800"]}' },
  { why: 'too deep for the browser', before: `{"other":${'['.repeat(300)}${']'.repeat(300)}}` },
  { why: 'bad UTF-8', before: Buffer.from('{"other":"\xff"}', 'latin1') },
])('what the browser would refuse is set aside: $why', async ({ before }) => {
  const { profile, after } = await prepared(before);
  expect(after).not.toHaveProperty('other');
  expect(readFileSync(join(profile, `${FILE}.bad`))).toEqual(Buffer.from(before));
});
