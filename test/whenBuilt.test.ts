// Who may not write in the program's folder starts it while its owner builds it anew.
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { programFolder } from '../src/main/programFolder';
import { temporaryFolder } from './support/temporaryFolder';

test('a start waits for a build that is under way, and for none where nobody has begun one', async () => {
  const folder = temporaryFolder();
  for (const name of ['build.mjs', 'prepare.mjs']) cpSync(join(programFolder, 'scripts', name), join(folder, 'scripts', name));
  const { whenBuilt } = await import(/* @vite-ignore */ pathToFileURL(join(folder, 'scripts/build.mjs')).href);
  expect(await whenBuilt()).toBe(false);

  mkdirSync(join(folder, 'dist'));
  const started = whenBuilt();
  writeFileSync(join(folder, 'dist/stamp'), '');
  expect(await started).toBe(true);
});
