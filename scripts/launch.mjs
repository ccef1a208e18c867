// Installs and builds what is missing, then runs the program in the folder where the command was typed.
import { build } from './build.mjs';
import { fail, installPackages, installSystemPackages, programArguments, root, typedIn } from './prepare.mjs';

/** What was typed can only name files, so `options` come from nobody but the caller. */
export async function launch(options = []) {
  installPackages();
  installSystemPackages();
  await build().catch(error => fail(`Pellix PDF must be built before it can start. ${adviceOn(error)}`));
  process.argv.splice(2, Infinity, ...options, ...programArguments());
  process.chdir(typedIn);
  await import('../dist/main.js');
}

function adviceOn({ message }) {
  if (/ENOSPC|EDQUOT|no space|quota/i.test(message)) return 'There is not enough space on the disk.';
  if (/EACCES|EPERM|EROFS|denied|read-only/i.test(message))
    return `The owner of its folder can do that: "npm run build" in ${root}`;
  return message;
}
