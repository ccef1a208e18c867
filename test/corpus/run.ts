// npm run corpus -- DIR [--CHECK] [--keep] [NAME…]: takes the PDF and image files of a folder through one check, or only those
// whose names hold one of the NAMEs. Ends with 1 when one comes to harm. A number after --mixed is its seed.
import { checkComments } from './comments/checkComments';
import { checkContent } from './content/content';
import { checkCorrections, checkEdits } from './edits/checkEdits';
import { checkExport } from './export/checkExport';
import { checkFinding } from './finding/checkFinding';
import { checkForms } from './forms/checkForms';
import { corpusFiles, type CorpusFile } from './frame/corpusFiles';
import { runCheck, type FileCheck } from './frame/runCheck';
import { checkMixed } from './mixed/checkMixed';
import { checkPages } from './pages/checkPages';
import { checkRedaction } from './redaction/checkRedaction';
import { checkSaving } from './saving/checkSaving';
import { checkSize } from './size/checkSize';
import { checkWord } from './word/checkWord';

const options = process.argv.slice(2).filter(argument => argument.startsWith('--'));
const [folder, ...names] = process.argv.slice(2).filter(argument => !options.includes(argument));
const seed = options.includes('--mixed') && /^\d+$/.test(names[0] ?? '') ? Number(names.shift()) : 1;
const onEachFile = (check: FileCheck) => (files: CorpusFile[]) => runCheck(check, files, options.includes('--keep'));

/** Each check has a folder of its name. The corrections are the last part of the edits. */
const CHECKS: Record<string, (files: CorpusFile[]) => Promise<boolean>> = {
  '--saving': onEachFile(checkSaving),
  '--content': checkContent,
  '--finding': onEachFile(checkFinding),
  '--comments': onEachFile(checkComments),
  '--forms': onEachFile(checkForms),
  '--pages': onEachFile(checkPages),
  '--edits': onEachFile(checkEdits),
  '--corrections': onEachFile(checkCorrections),
  '--redaction': onEachFile(checkRedaction),
  '--size': onEachFile(checkSize),
  '--export': onEachFile(checkExport),
  '--word': onEachFile(checkWord),
  '--mixed': onEachFile(checkMixed(seed)),
};

const check = CHECKS[options.find(option => option !== '--keep') ?? '--saving'];
if (!folder || !check) {
  console.error(`Usage: npm run corpus -- DIR [${Object.keys(CHECKS).join(' | ')}] [--keep] [NAME…]`);
  process.exit(2);
}
const files = corpusFiles(folder).filter(file => !names.length || names.some(name => file.name.includes(name)));
process.exit((await check(files)) ? 0 : 1);
