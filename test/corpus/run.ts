// npm run corpus -- DIR: takes every PDF and image file of a folder through the engine. Ends with 1 when one comes to harm.
import { checkEngine } from './checkEngine';
import { corpusFiles } from './corpusFiles';

const [folder] = process.argv.slice(2).filter(argument => !argument.startsWith('--'));
if (!folder) {
  console.error('Usage: npm run corpus -- DIR');
  process.exit(2);
}
process.exit((await checkEngine(corpusFiles(folder))) ? 0 : 1);
