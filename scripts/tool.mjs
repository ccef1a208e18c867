// node scripts/tool.mjs FILE.ts ARGUMENT…: builds the program, then runs a TypeScript tool in the folder where the command was typed.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, forNode } from './build.mjs';
import { installPackages, installSystemPackages, root, typedIn } from './prepare.mjs';

const [entry] = process.argv.splice(2, 1);
installPackages();
installSystemPackages();
await build();
const outfile = join(root, 'dist/tools', `${entry.replace(/\W+/g, '-')}.js`);
await (await import('esbuild')).build({ ...forNode, entryPoints: [entry], outfile });
process.chdir(typedIn);
process.setSourceMapsEnabled(true);
await import(pathToFileURL(outfile).href);
