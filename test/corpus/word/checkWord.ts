// Converts every file to Word. LibreOffice lays out the first pages, and they are compared with the source's: their words and
// signs, what stands beside what, emphasis, blank pages and grounds. Of a folder with a manifest, only the files tagged
// "word-conversion" are. Behind each name stands, for each page, how things side by side were written. Small files for it lie in
// test/fixtures/word.
import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { holdsCentre } from '../../../src/engine/base/boxes';
import { neighbours } from '../../../src/engine/base/groups';
import { isNear, sum } from '../../../src/engine/base/numbers';
import { isMeasured } from '../../../src/engine/word/fit/LetterWidths';
import { blocksOf, formulasOf, isRowOfTexts, paragraphsOf } from '../../../src/engine/word/measures/blocks';
import { inkCount, paragraphText, runsOf } from '../../../src/engine/word/measures/texts';
import { programFolder } from '../../../src/main/programFolder';
import type { PageLayout } from '../../../src/shared/word/pageLayout';
import { convertToWord, unpackWordFile, wordParagraphs } from '../../support/wordFile';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { JudgedFile, runReader, type Word } from '../frame/JudgedFile';
import { lostEmphasis, wordsByLook } from './compareEmphasis';
import { COARSE_SIDE, isBlank, wrongGrounds } from './compareLooks';
import { compareParagraphs, editorParagraphs } from './compareParagraphs';
import { compareWords, lostNeighbours, lostSigns, wholeWords } from './compareWords';

const COMPARED_PAGES = 5;
/** In points. */
const SAME_EDGE = 5;
/** It starts afresh for each file, and shares the machine with the checks of others. */
const LIBREOFFICE_TIME_LIMIT_MS = 300_000;
/** Of the letters. */
const LEAST_IN_OWN_FONTS = 0.9;
/** In half points. */
const TINY = 8;
const SIZED_TEXT = /<w:r>(?:(?!<\/w:r>).)*?<w:sz w:val="(\d+)"\/>(?:(?!<\/w:r>).)*?<w:t(?: [^>]*)?>([^<]*)<\/w:t>/gs;

export async function checkWord(trial: FileTrial): Promise<void> {
  const { docId, pages } = trial.info;
  const convert = (count: number) => convertToWord(trial.act.bind(trial), { docId, pages: pages.slice(0, count) });

  await trial.attempt('convert all pages', async () => unpackWordFile((await convert(pages.length)).bytes));
  if (trial.file.tags && !trial.file.tags.includes('word-conversion')) return;
  await trial.attempt('lay out the first pages', async () => {
    const { bytes, layouts } = await convert(COMPARED_PAGES);
    const { original, report, file } = trial;
    const source = await Promise.all(layouts.map(page => writtenWords(page, original)));
    const text = unpackWordFile(bytes).get('word/document.xml')!.toString();
    const paragraphs = wordParagraphs(text).map(({ text }) => text);
    const laidOut = await layOut(bytes, trial);
    const result = await Promise.all(laidOut.pages.map(async (_, index) => wholeWords(await laidOut.words(index))));
    const figures = {
      ...compareWords(source, result, paragraphs),
      'paragraphs as in the editor': await agreement(trial, layouts),
    };

    const pictures = await Promise.all(layouts.map(({ index }) => original.picture(index, COARSE_SIDE)));
    const seen = await Promise.all(laidOut.pages.map((_, index) => laidOut.picture(index, COARSE_SIDE)));
    const looks = await original.ask(document => wordsByLook(document, readablePages(layouts)));
    const { italic, bold } = lostEmphasis(looks, text);
    const signs = Object.entries(lostSigns(source, result)).map(([kind, count]) => [`signs lost: ${kind}`, count] as const);
    const faults = {
      'blank pages more': seen.filter(isBlank).length - pictures.filter(isBlank).length,
      'pages too many': isSetInOwnFonts(layouts) ? Math.max(0, laidOut.pages.length - layouts.length) : NaN,
      'grounds in wrong colours, in pages': wrongGrounds(pictures, seen),
      'letters under four points': tinyLetters(text),
      'signs that could not be read': layouts.reduce((sum, { unreadSigns = 0 }) => sum + unreadSigns, 0),
      'drawings that are lost': layouts.reduce((sum, { lostDrawings = 0 }) => sum + lostDrawings, 0),
      'tables that go on in another': layouts.reduce((sum, page) => sum + tornTables(page), 0),
      'words beside another than before': lostNeighbours(source, result).length,
      'italic words that are plain': italic.length,
      'bold words that are plain': bold.length,
      ...Object.fromEntries(signs),
    };

    const measured = Object.entries({ ...figures, ...faults }).filter(([, value]) => !Number.isNaN(value));
    for (const [figure, value] of measured) report.measure(figure, value);
    const shares = Object.values(figures).map(share => share.toFixed(2).padStart(6));
    const found = Object.entries(faults).flatMap(([fault, count]) => (count > 0 ? `${fault} ${Number(count.toFixed(2))}` : []));
    console.log(`${shares.join('')}  ${file.name}  ${layouts.map(waysSideBySide).join(' ')}  ${found.join(', ')}`);
  });
}

/** Pages, formulas and the numbers beside a page's lines that are pictures have no words to compare. */
async function writtenWords(page: PageLayout, original: JudgedFile): Promise<Word[]> {
  if (page.scanned) return [];
  const shown = [...formulasOf(page), ...(page.ground ?? []).filter(({ drawing }) => drawing)];
  return wholeWords(await original.words(page.index)).filter(({ box }) => !shown.some(({ bbox }) => holdsCentre(bbox, box)));
}

/** The share of the paragraphs of running text. */
async function agreement({ engine, docId, info }: FileTrial, layouts: PageLayout[]): Promise<number> {
  let [alike, all] = [0, 0];
  for (const page of layouts.filter(({ scanned }) => !scanned)) {
    const { paragraphs } = await engine.call('text.paragraphs', { docId, pageId: info.pages[page.index]!.id });
    const found = compareParagraphs(editorParagraphs(paragraphs), paragraphsOf(page).map(paragraphText));
    alike += found.both.length;
    all += found.both.length + Math.max(found.onlyEditor.length, found.onlyWord.length);
  }
  return alike / all;
}

/** For a font that it lacks, LibreOffice takes another, whose longer lines fill more pages than Word would. */
function isSetInOwnFonts(layouts: PageLayout[]): boolean {
  const runs = layouts.flatMap(paragraphsOf).flatMap(runsOf);
  const lettersIn = (some: typeof runs) => sum(some.map(({ text }) => inkCount(text)));
  // A font that has a kind gets a stand-in, whose measures LibreOffice has.
  return lettersIn(runs.filter(({ font, kind }) => kind || isMeasured(font))) >= LEAST_IN_OWN_FONTS * lettersIn(runs);
}

const readablePages = (layouts: PageLayout[]) => layouts.flatMap(({ index, scanned }) => (scanned ? [] : index));

/** Those below one with the same columns. A label and its text are a row by themselves on purpose, and frames that don't touch are two. */
function tornTables(page: PageLayout): number {
  const tables = blocksOf(page).map(block =>
    block.type === 'table' && block.xs.length > 2 && !isRowOfTexts(block) ? block : undefined,
  );
  const areOne = ([above, below]: [(typeof tables)[0], (typeof tables)[0]]) =>
    above !== undefined &&
    below !== undefined &&
    above.xs.length === below.xs.length &&
    above.xs.every((x, index) => isNear(x, below.xs[index]!, SAME_EDGE)) &&
    !(above.ruled && below.ruled && below.ys[0]! > above.ys.at(-1)! + SAME_EDGE);
  return neighbours(tables).filter(areOne).length;
}

function tinyLetters(xml: string): number {
  const tiny = [...xml.matchAll(SIZED_TEXT)].filter(([, size]) => Number(size) < TINY);
  return tiny.reduce((sum, [, , text]) => sum + text!.replace(/\s/g, '').length, 0);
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

/** As LibreOffice sets the file. */
async function layOut(bytes: ArrayBuffer, trial: FileTrial): Promise<JudgedFile> {
  const path = await trial.write(bytes, 'docx');
  // Those that have the measures of Word's own, so that the result does not depend on what is installed.
  await cp(join(programFolder, 'resources/fonts'), join(trial.folder, 'profile/user/fonts'), { recursive: true });
  const profile = `-env:UserInstallation=${pathToFileURL(trial.folder)}/profile`;
  const options = [profile, '--headless', '--convert-to', 'pdf', '--outdir', trial.folder, path];
  const { code } = await runReader('soffice', options, LIBREOFFICE_TIME_LIMIT_MS);
  if (Number.isNaN(code)) throw new Unjudged('LibreOffice did not finish in time');
  const pdf = path.replace(/docx$/, 'pdf');
  const count = Number((await runReader('qpdf', ['--show-npages', pdf])).output.toString());
  if (!count) throw new Error('LibreOffice cannot read the file');
  return new JudgedFile(
    pdf,
    Array.from({ length: count }, () => trial.info.pages[0]!),
  );
}
