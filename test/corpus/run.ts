// npm run corpus -- DIR: takes every PDF and image file of a folder through the engine. Ends with 1 when one comes to harm.
// With --content, it holds the reading of page content against MuPDF instead.
import { checkEngine } from './checkEngine';
import { checkContent } from './content';
import { corpusFiles } from './corpusFiles';

const [folder] = process.argv.slice(2).filter(argument => !argument.startsWith('--'));
if (!folder) {
  console.error('Usage: npm run corpus -- DIR [--content]');
  process.exit(2);
}
const check = process.argv.includes('--content') ? checkContent : checkEngine;
process.exit((await check(corpusFiles(folder))) ? 0 : 1);
