// node scripts/tool.mjs FILE.ts ARGUMENT…: builds the program, then runs a TypeScript tool in the folder where the command was typed.
import { readdirSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, forNode } from './build.mjs';
import { installPackages, installSystemPackages, root, typedIn } from './prepare.mjs';

const [entry] = process.argv.splice(2, 1);
installPackages();
installSystemPackages();
await build();
const outfile = join(root, 'dist/tools', `${entry.replace(/\W+/g, '-')}.js`);
const esbuild = await import('esbuild');
await esbuild.build({ ...forNode, entryPoints: [entry], outfile });
// A file NAME.thread.ts beside the tool is built like the program's own threads.
for (const file of readdirSync(resolve(root, dirname(entry))).filter(name => name.endsWith('.thread.ts'))) {
  const script = join(root, 'dist/threads', `${basename(file, '.thread.ts')}.js`);
  await esbuild.build({ ...forNode, entryPoints: [join(dirname(entry), file)], outfile: script });
}
process.chdir(typedIn);
process.setSourceMapsEnabled(true);
await import(pathToFileURL(outfile).href);
