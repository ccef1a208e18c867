// Converts every file to Word. Of those tagged "word-conversion", LibreOffice lays out the first pages, and their words are
// compared with the source's.
import { pathToFileURL } from 'node:url';
import { convertToWord, unpackWordFile, wordParagraphs } from '../../support/wordFile';
import type { FileTrial } from '../frame/FileTrial';
import { JudgedFile, runReader, type Word } from '../frame/JudgedFile';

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
    const figures = compare(source, await layOut(bytes, trial), paragraphs);

    const measured = Object.entries(figures).filter(([, share]) => !Number.isNaN(share));
    for (const [figure, share] of measured) trial.report.measure(figure, share);
    console.log(
      `${Object.values(figures)
        .map(share => share.toFixed(2).padStart(6))
        .join('')}  ${trial.file.name}`,
    );
  });
}

/** The words of each page, as LibreOffice sets the file. */
async function layOut(bytes: ArrayBuffer, trial: FileTrial): Promise<Word[][]> {
  const path = await trial.write(bytes, 'docx');
  const profile = `-env:UserInstallation=${pathToFileURL(trial.folder)}/profile`;
  await runReader('soffice', [profile, '--headless', '--convert-to', 'pdf', '--outdir', trial.folder, path]);
  const pdf = path.replace(/docx$/, 'pdf');
  const count = Number((await runReader('qpdf', ['--show-npages', pdf])).output.toString());
  if (!count) throw new Error('LibreOffice cannot read the file');
  const pages = Array.from({ length: count }, () => trial.info.pages[0]!);
  const laidOut = new JudgedFile(pdf, pages);
  return Promise.all(pages.map((_, index) => laidOut.words(index)));
}

const tokensOf = (text: string): string[] =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? [];
const tokensOn = (words: Word[] = []) => words.flatMap(({ text }) => tokensOf(text));

/** A share of nothing is not a number. */
function compare(source: Word[][], result: Word[][], paragraphs: string[]): Record<string, number> {
  const wanted = tokensOn(source.flat());
  const onOwnPage = source.reduce((count, words, page) => count + countFound(tokensOn(words), tokensOn(result[page])), 0);
  const seams = source.flatMap(wrappedSeams);
  const flowing = paragraphs.map(text => ` ${tokensOf(text).join(' ')} `).join('\n');
  return {
    'words found': countFound(wanted, tokensOn(result.flat())) / wanted.length,
    'words on their own page': onOwnPage / wanted.length,
    'files that keep their page count': Number(source.length === result.length),
    'wrapped lines that go on in one paragraph': seams.filter(seam => flowing.includes(` ${seam} `)).length / seams.length,
  };
}

function countFound(wanted: string[], present: string[]): number {
  const left = new Map<string, number>();
  for (const token of present) left.set(token, (left.get(token) ?? 0) + 1);
  return wanted.filter(token => left.get(token) && left.set(token, left.get(token)! - 1)).length;
}

/** The two words around each line end in mid-sentence: no sign ends the line, and a small letter begins the one below. */
function wrappedSeams(words: Word[]): string[] {
  return words.slice(1).flatMap(({ text, box }, index) => {
    const last = words[index]!;
    const [step, lineHeight] = [box[3] - last.box[3], box[3] - box[1]];
    const isWrapped = box[2] < last.box[0] && step > 0.5 * lineHeight && step < 2 * lineHeight;
    const goesOn = /[\p{L},]$/u.test(last.text) && /^\p{Ll}/u.test(text) && tokensOf(last.text).length > 0;
    return isWrapped && goesOn ? `${tokensOf(last.text).at(-1)} ${tokensOf(text)[0]}` : [];
  });
}
