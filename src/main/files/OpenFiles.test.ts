/*
 * Checks, for several platforms on any machine, whether another path counts as the file of a tab:
 * a link does everywhere, another letter case only on darwin and win32.
 */
import { symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporaryFolder';
import { OpenFiles } from './OpenFiles';

test.each([
  { platform: 'linux', name: 'link.pdf', open: true },
  { platform: 'linux', name: 'A.PDF', open: false },
  { platform: 'darwin', name: 'A.PDF', open: true },
  { platform: 'win32', name: 'A.PDF', open: true },
])('on $platform, $name is the file of a tab: $open', async ({ platform, name, open }) => {
  const folder = temporaryFolder();
  const path = join(folder, 'a.pdf');
  writeFileSync(path, '');
  symlinkSync(path, join(folder, 'link.pdf'));
  const files = new OpenFiles(platform);
  files.report([path]);
  expect(await files.isOpenInTab(join(folder, name))).toBe(open);
  // The tab's own file is taken out of the list first, which leaves nothing to match.
  expect(await files.isOpenInTab(join(folder, name), path)).toBe(false);
});
