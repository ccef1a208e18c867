// Converts every file to Word. Of those tagged "word-conversion", LibreOffice lays out the first pages, and their words are
// compared with the source's. Behind each name stands, for each page, how things side by side were written. Small files for
// it lie in test/fixtures/word.
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { blocksOf, paragraphsOf } from '../../../src/engine/word/measures/blocks';
import { programFolder } from '../../../src/main/programFolder';
import type { PageLayout } from '../../../src/shared/word/pageLayout';
import { convertToWord, unpackWordFile, wordParagraphs } from '../../support/wordFile';
import type { FileTrial } from '../frame/FileTrial';
import { JudgedFile, runReader, type Word } from '../frame/JudgedFile';
import { compareWords } from './compareWords';

const COMPARED_PAGES = 5;

export async function checkWord(trial: FileTrial): Promise<void> {
  const { docId, pages } = trial.info;
  const convert = (count: number) => convertToWord(trial.act.bind(trial), { docId, pages: pages.slice(0, count) });

  await trial.attempt('convert all pages', async () => unpackWordFile((await convert(pages.length)).bytes));
  if (!trial.file.tags.includes('word-conversion')) return;
  await trial.attempt('lay out the first pages', async () => {
    const { bytes, layouts } = await convert(COMPARED_PAGES);
    const source = await Promise.all(layouts.map(({ index }) => trial.original.words(index)));
    const paragraphs = wordParagraphs(unpackWordFile(bytes).get('word/document.xml')).map(({ text }) => text);
    const figures = compareWords(source, await layOut(bytes, trial), paragraphs);

    const measured = Object.entries(figures).filter(([, share]) => !Number.isNaN(share));
    for (const [figure, share] of measured) trial.report.measure(figure, share);
    console.log(
      `${Object.values(figures)
        .map(share => share.toFixed(2).padStart(6))
        .join('')}  ${trial.file.name}  ${layouts.map(waysSideBySide).join(' ')}`,
    );
  });
}

/** How a page's things that stood side by side are written. */
function waysSideBySide(page: PageLayout): string {
  const blocks = blocksOf(page);
  const ways = {
    tabs: paragraphsOf(page).some(({ tabs }) => tabs),
    columns: page.bands.some(({ columns }) => columns.length > 1),
    table: blocks.some(block => block.type === 'table' && !block.ruled),
    notes: blocks.some(block => block.type === 'paragraph' && block.side),
  };
  const used = Object.entries(ways).flatMap(([way, isUsed]) => (isUsed ? way : []));
  return used.join('+') || '-';
}

/** The words of each page, as LibreOffice sets the file. */
async function layOut(bytes: ArrayBuffer, trial: FileTrial): Promise<Word[][]> {
  const path = await trial.write(bytes, 'docx');
  // Those that have the measures of Word's own, so that the result does not depend on what is installed.
  await cp(join(programFolder, 'resources/fonts'), join(trial.folder, 'profile/user/fonts'), { recursive: true });
  const profile = `-env:UserInstallation=${pathToFileURL(trial.folder)}/profile`;
  await runReader('soffice', [profile, '--headless', '--convert-to', 'pdf', '--outdir', trial.folder, path]);
  const pdf = path.replace(/docx$/, 'pdf');
  const count = Number((await runReader('qpdf', ['--show-npages', pdf])).output.toString());
  if (!count) throw new Error('LibreOffice cannot read the file, or did not finish in time');
  const pages = Array.from({ length: count }, () => trial.info.pages[0]!);
  const laidOut = new JudgedFile(pdf, pages);
  return Promise.all(pages.map((_, index) => laidOut.words(index)));
}
