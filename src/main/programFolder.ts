// Where the program's own files lie.
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The nearest folder with a package.json: the same for the bundle in dist/ and for this source file in a test. */
function findRoot(folder: string): string {
  return existsSync(join(folder, 'package.json')) || dirname(folder) === folder ? folder : findRoot(dirname(folder));
}

export const programFolder = findRoot(dirname(fileURLToPath(import.meta.url)));
export const dictionariesFolder = join(programFolder, 'resources/dictionaries');

/** The built script of the Node thread or process whose source is `<name>.thread.ts` or `<name>.process.ts`. */
export const threadScript = (name: string) => join(programFolder, 'dist/threads', `${name}.js`);
