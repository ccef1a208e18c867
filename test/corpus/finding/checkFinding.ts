// npm run corpus -- DIR --finding: both searches must find what poppler reads on a page, and what is typed into its boxed fields,
// but no word that two neighbours make together, and none across two columns. Lists the words that searches and the text editor read
// otherwise.
import type { PageInfo } from '../../../src/shared/documents';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { runReader } from '../frame/JudgedFile';
import { searchesThatMiss } from './findPhrases';
import { differingWords, wordsOf } from './twoReaders';
import { joinedNeighbours, phrasesOverLineEnds, spacedOutWords, theirLines, wordsAcrossColumns } from './theirLines';

const PHRASES_A_PAGE = 6;
const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Without signs at their ends: in Hebrew and Arabic lines poppler puts those on the other side. */
const PHRASE = /(?<!\S)[\p{L}\p{N}]\S*[\p{L}\p{N}\p{M}] [\p{L}\p{N}]\S*[\p{L}\p{N}\p{M}](?!\S)/gu;
/** poppler turns the letters of this ligature round, as in االحمدي for الاحمدي, but not where two glyphs draw them. */
const MAYBE_TURNED = /([أإآ]|(?<=\p{L})ا)ل/u;
/** With narrow letters, wide ones and a blank. */
const TYPED = 'Will M Iliff';

export async function checkFinding(trial: FileTrial): Promise<void> {
  const { pages } = trial.info;
  const { path, password } = trial.file;
  for (const page of new Set([pages[0]!, pages[pages.length >> 1]!, pages.at(-1)!])) {
    const lines = await theirLines(path, password, page.index);
    const find = (action: string, phrases: string[], isThere = true) =>
      trial.attempt(action, () => findPhrases(trial, page, action, evenly(phrases, PHRASES_A_PAGE), isThere));
    await find('neighbouring words', await phrasesOn(trial, page));
    await find('phrases over a line’s end', phrasesOverLineEnds(lines));
    await find('words that are spaced out', spacedOutWords(lines));
    await find('two neighbours as one word', joinedNeighbours(lines), false);
    await find('words across columns', wordsAcrossColumns(lines), false);
    await trial.attempt('words as the text editor reads them', () => compareReaders(trial, page));
    await trial.attempt('words in boxed fields', () => findInBoxes(trial, page));
  }
}

async function findPhrases(trial: FileTrial, page: PageInfo, kind: string, phrases: string[], isThere: boolean): Promise<void> {
  if (!phrases.length) throw new Unjudged(`poppler reads no ${kind}.`);
  const wrong: string[] = [];
  for (const phrase of phrases) {
    let searches = ['Find', 'Find and redact'];
    for (const reading of readingsOf(phrase)) {
      const missing = await searchesThatMiss((method, args) => trial.act(method, args), trial.docId, page, reading);
      searches = searches.filter(search => missing.includes(search));
      if (searches.length === 0) break;
    }
    for (const search of ['Find', 'Find and redact'])
      trial.report.measure(`${kind}, found by ${search}`, !searches.includes(search));
    if (isThere ? searches.length : searches.length < 2) wrong.push(phrase);
  }
  if (!wrong.length) return;
  const text = await trial.original.text(page.index);
  const agreed = wrong.filter(phrase => isIn(text, phrase) === isThere);
  if (!agreed.length) throw new Unjudged('pdf.js reads otherwise than poppler where a search does, too.');
  throw new Error(`Page ${page.index + 1} ${isThere ? 'lacks' : 'has'} "${agreed.join('", "')}"`);
}

/** Also with a blank after each letter. */
function isIn(text: string, phrase: string): boolean {
  const plain = (words: string) => words.normalize('NFKC').replace(/\s+/g, ' ').toLowerCase();
  return [phrase, [...phrase].join(' ')].some(reading => plain(text).includes(plain(reading)));
}

/** Nothing here tells which of the two is right. */
async function compareReaders(trial: FileTrial, page: PageInfo): Promise<void> {
  const { docId } = trial;
  const { text } = await trial.act('core.text', { docId, pageId: page.id });
  const { paragraphs } = await trial.act('text.paragraphs', { docId, pageId: page.id });
  const edited = paragraphs.flatMap(({ lines }) => lines.map(line => line.text)).join('\n');
  const kinds = [...differingWords(text, edited)];
  const differing = kinds.reduce((sum, [, words]) => sum + words.length, 0);
  if (text.trim()) trial.report.measure('words, read alike by Find and the editor', 1 - differing / wordsOf(text).length);
  if (!differing) return;
  const list = kinds.map(([kind, words]) => `${kind}: ${evenly(words, PHRASES_A_PAGE).join(' ')}`).join('; ');
  throw new Unjudged(`Find reads otherwise than the editor. ${list}`);
}

async function findInBoxes(trial: FileTrial, page: PageInfo): Promise<void> {
  const { docId } = trial;
  const { widgets } = await trial.engine.call('forms.list', { docId });
  const boxed = widgets.filter(
    ({ pageIndex, comb, maxLen, readOnly }) => pageIndex === page.index && comb && maxLen > 4 && !readOnly,
  );
  if (!boxed.length) throw new Unjudged('The page has no fields with a box for each letter.');
  for (const { id, maxLen } of evenly(boxed, PHRASES_A_PAGE)) {
    const value = TYPED.slice(0, maxLen).trim();
    await trial.act('forms.setValue', { docId, pageId: page.id, id, value });
    await findPhrases(trial, page, 'words in boxed fields', [value], true);
    await trial.act('forms.setValue', { docId, pageId: page.id, id, value: '' });
  }
}

/** In plain text, since with their boxes the letters of Hebrew words come backwards. */
async function phrasesOn({ file }: FileTrial, { index }: PageInfo): Promise<string[]> {
  const number = String(index + 1);
  const { output } = await runReader('pdftotext', ['-f', number, '-l', number, '-upw', file.password, file.path, '-']);
  const lines = output.toString().replace(DIRECTION_MARKS, '').split('\n');
  return lines.flatMap(line => line.match(PHRASE) ?? []);
}

/** What may stand on the page where poppler reads this: each such ligature as it is, or turned back. */
function readingsOf(phrase: string): string[] {
  const turned = MAYBE_TURNED.exec(phrase);
  if (!turned) return [phrase];
  const [before, end] = [phrase.slice(0, turned.index), turned.index + turned[0].length];
  return readingsOf(phrase.slice(end)).flatMap(rest => [`${before}ل${turned[1]}${rest}`, `${before}${turned[0]}${rest}`]);
}

function evenly<Item>(items: Item[], count: number): Item[] {
  if (items.length <= count) return items;
  return Array.from({ length: count }, (_, at) => items[Math.floor((at * items.length) / count)]!);
}
