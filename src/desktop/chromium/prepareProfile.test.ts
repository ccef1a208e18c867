import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { prepareProfile } from './prepareProfile';

test.each([
  { before: '\uFEFF{"browser":{"other":1},"translate":{"enabled":true}}', kept: { other: 1 } },
  { before: '{"browser":[],"translate":7}', kept: {} },
  { before: '{"browser":', kept: {} },
])('our preferences are laid over $before', async ({ before, kept }) => {
  const profile = temporaryFolder();
  const file = join(profile, 'Default/Preferences');
  mkdirSync(join(profile, 'Default'));
  writeFileSync(file, before);
  await prepareProfile(profile, {});
  const { browser, translate } = JSON.parse(readFileSync(file, 'utf8'));
  expect({ browser, translate }).toEqual({ browser: { ...kept, custom_chrome_frame: false }, translate: { enabled: false } });
});
