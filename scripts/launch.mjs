// Installs and builds what is missing, then runs the program in the folder where the command was typed.
import { build } from './build.mjs';
import { installPackages, installSystemPackages, programArguments, typedIn } from './prepare.mjs';

/** What was typed can only name files, so `options` come from nobody but the caller. */
export async function launch(options = []) {
  installPackages();
  installSystemPackages();
  await build();
  process.argv.splice(2, Infinity, ...options, ...programArguments());
  process.chdir(typedIn);
  await import('../dist/main.js');
}
