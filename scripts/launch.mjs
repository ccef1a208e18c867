// Installs and builds what is missing, then runs the program in the folder where the command was typed.
import { accessSync, constants } from 'node:fs';
import { build, whenBuilt } from './build.mjs';
import { fail, installPackages, installSystemPackages, programArguments, root, typedIn } from './prepare.mjs';

/** What was typed can only name files, so `options` come from nobody but the caller. */
export async function launch(options = []) {
  // Who may not write there starts what its owner has built last, also while the owner brings in a new version.
  const isReady = !mayWriteIn(root) && (await whenBuilt());
  if (!isReady) installPackages();
  installSystemPackages();
  if (!isReady) await build().catch(error => fail(`Pellix PDF must be built before it can start. ${adviceOn(error)}`));
  process.argv.splice(2, Infinity, ...options, ...programArguments());
  process.chdir(typedIn);
  await import('../dist/main.js');
}

function mayWriteIn(folder) {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

function adviceOn({ message }) {
  if (/ENOSPC|EDQUOT|error -122|no space|quota/i.test(message)) return 'There is not enough space on the disk.';
  if (/EACCES|EPERM|EROFS|denied|read-only/i.test(message))
    return `The owner of its folder can do that: "npm run build" in ${root}`;
  return message;
}
