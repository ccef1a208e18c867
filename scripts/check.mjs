// npm run check: the types of each process with only what that process has, then of everything with the tests.
import { spawnSync } from 'node:child_process';
import { installPackages, root } from './prepare.mjs';

installPackages();
for (const project of ['tsconfig.main.json', 'tsconfig.engine.json', 'tsconfig.renderer.json', 'tsconfig.json']) {
  const { status } = spawnSync('node_modules/.bin/tsc', ['-p', project], { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(1);
}
