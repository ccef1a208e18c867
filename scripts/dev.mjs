// npm run dev -- FILE…: runs the program, and builds and starts it anew whenever a source file changes.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, watch } from 'node:fs';
import { join } from 'node:path';
import { build } from './build.mjs';
import { installPackages, installSystemPackages, programArguments, root, typedIn } from './prepare.mjs';

/** An editor writes a file in several steps. */
const QUIET_MS = 100;
/** Not the user's own folder, so that a program that is open neither takes the files nor is changed. */
const userData = join(root, 'node_modules/.cache/pellix-dev');

let program;
let watchers = [];
let timer;
let restarts = Promise.resolve();

/** Each folder by itself: Node's recursive watching loses a file that an editor has replaced. */
function watchSources() {
  const folders = readdirSync(join(root, 'src'), { recursive: true, withFileTypes: true }).filter(entry => entry.isDirectory());
  for (const watcher of watchers) watcher.close();
  watchers = folders.map(({ parentPath, name }) => watch(join(parentPath, name), restartSoon));
}

function restartSoon() {
  clearTimeout(timer);
  timer = setTimeout(() => (restarts = restarts.then(restart)), QUIET_MS);
}

/** When the build fails, esbuild says why and the program that runs stays. */
async function restart() {
  watchSources();
  const isFresh = await build().catch(() => undefined);
  if (isFresh === undefined || (program && !isFresh)) return;
  await stop();
  program = spawn(
    process.execPath,
    ['--enable-source-maps', join(root, 'dist/main.js'), '--development', ...programArguments()],
    {
      cwd: typedIn,
      env: { PELLIX_DATA: userData, ...process.env },
      stdio: 'inherit',
    },
  );
  program.on('exit', code => process.exit(code ?? 1));
}

async function stop() {
  if (!program) return;
  program.removeAllListeners('exit').kill();
  await once(program, 'exit');
}

installPackages();
installSystemPackages();
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => stop().then(() => process.exit()));
restartSoon();
