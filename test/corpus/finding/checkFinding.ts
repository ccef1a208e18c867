// npm run corpus -- DIR --finding: two neighbouring words, as poppler reads them, must be found by both searches.
import type { PageInfo } from '../../../src/shared/documents';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import { runReader } from '../frame/JudgedFile';
import { searchesThatMiss } from './findPhrases';

const PHRASES_A_PAGE = 6;
const DIRECTION_MARKS = /[\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Without signs at their ends: in Hebrew and Arabic lines poppler puts those on the other side. */
const PHRASE = /(?<!\S)[\p{L}\p{N}]\S*[\p{L}\p{N}\p{M}] [\p{L}\p{N}]\S*[\p{L}\p{N}\p{M}](?!\S)/gu;
/** poppler turns the letters of this ligature round. Where it may have, it is no measure. */
const MAYBE_TURNED = /[أإآ]ل|\p{L}ال/u;

export async function checkFinding(trial: FileTrial): Promise<void> {
  const { pages } = trial.info;
  for (const page of new Set([pages[0]!, pages[pages.length >> 1]!, pages.at(-1)!])) {
    await trial.attempt('find neighbouring words', () => findPhrases(trial, page));
  }
}

async function findPhrases(trial: FileTrial, page: PageInfo): Promise<void> {
  const phrases = evenly(await phrasesOn(trial, page), PHRASES_A_PAGE);
  if (!phrases.length) throw new Unjudged('poppler reads no two words on the page.');
  const missed: string[] = [];
  for (const phrase of phrases) {
    const searches = await searchesThatMiss((method, args) => trial.act(method, args), trial.docId, page, phrase);
    trial.report.measure('phrases found by Find', !searches.includes('Find'));
    trial.report.measure('phrases found by Find and redact', !searches.includes('Find and redact'));
    if (searches.length) missed.push(`"${phrase}" (${searches.join(', ')})`);
  }
  if (missed.length) throw new Error(`Page ${page.index + 1} has ${missed.join(', ')}`);
}

/** In plain text, since with their boxes the letters of Hebrew words come backwards. */
async function phrasesOn({ file }: FileTrial, { index }: PageInfo): Promise<string[]> {
  const number = String(index + 1);
  const { output } = await runReader('pdftotext', ['-f', number, '-l', number, '-upw', file.password, file.path, '-']);
  const lines = output.toString().replace(DIRECTION_MARKS, '').split('\n');
  return lines.flatMap(line => line.match(PHRASE) ?? []).filter(phrase => !MAYBE_TURNED.test(phrase));
}

function evenly<Item>(items: Item[], count: number): Item[] {
  if (items.length <= count) return items;
  return Array.from({ length: count }, (_, at) => items[Math.floor((at * items.length) / count)]!);
}
