// Judges by the text around it whether a hyphen at a line's end only divided its word, and goes when that is whole again.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../../mupdf/attempt';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { get, n } from '../../base/pdfObjects';
import { contentRefs } from '../../content/contentStreams';
import type { PageParagraph } from '../../paragraphs/runs';

export interface WordDivisions {
  /** Whether "start-" and "end" are one word without the hyphen. */
  isDividedWord(start: string, end: string): boolean;
  /** Whether that would be said of a word with a hyphen of its own, once a line ended at it. */
  wouldLoseHyphen(start: string, end: string): boolean;
}

/** How many pages before and behind are asked when this one doesn't tell. */
const NEARBY_PAGES = 2;
/** In bytes as they lie in the file, ten times as much as a page full of words takes. */
const MOST_CONTENT = 500_000;
/** A text of fewer lines doesn't show whether its program divides words. */
const FEW_LINES = 12;
const LEAST_SHARE = 0.02;
/** So many lines don't end at the hyphens of compounds alone, as those of web pages do. */
const SURE_SHARE = 0.06;
/** Ends of English compounds, which hardly ever end a word that is written as one. */
const JOINED_BY_HYPHEN = new Set(
  `aware based binding border bound compliant defined delimited dependent dimensional driven effective employed facing friendly
   funded generated independent intensive length level mounted neutral operated oriented owned paying party quality refundable
   related resistant sensitive shaped sized specific style term`.split(/\s+/),
);
const LEAST_START = 3;
const BEGINS_AS_WORD = /^\p{Lu}\p{Ll}/u;

export function wordDivisions(pdf: PDFDocument, index: number, paragraphs: readonly PageParagraph[]): WordDivisions {
  const written = paragraphs.flatMap(paragraph => paragraph.lines.map(line => line.text));
  const here = written.map(line => line.toLowerCase());
  let writtenNearby: string[] | undefined;
  const nearby = () => (writtenNearby ??= linesNearby(pdf, index));
  let read: string[] | undefined;
  const around = () => (read ??= [...here, ...nearby().map(line => line.toLowerCase())]);
  const judge = (start: string, end: string): boolean => {
    const told = verdict(here, start, end) ?? verdict(around(), start, end);
    if (told !== undefined) return told;
    // Two names are joined by a hyphen; and "well-" begins more than one compound.
    if (/^\p{Lu}/u.test(end) || around().some(line => beginsCompound(line, start))) return false;
    if (JOINED_BY_HYPHEN.has(end) && start.length >= LEAST_START) return false;
    // Nor is a hyphen among others lost between two words, as in "state-of-the-art".
    const [last, next] = [start.split('-').at(-1)!, end.split('-')[0]!];
    if ((last !== start || next !== end) && [last, next].every(part => around().some(line => hasWord(line, part)))) return false;
    return dividesWords(around());
  };
  const judgeAlone = (start: string, end: string): boolean => {
    const whole = `${start}-${end}`.toLowerCase();
    const first = here.findIndex(line => line.includes(whole));
    if (around().some((line, place) => place !== first && line.includes(whole))) return judge(start, end);
    return verdict(around(), start, end) || (!/^\p{Lu}/u.test(end) && dividesWords(around()));
  };
  const isWritten = (word: string) => [() => written, nearby].some(lines => lines().some(line => line.includes(word)));
  /** "Freifunknetzes" doesn't tell of "Freifunk-Netz", but "JavaScript" does of "Java-Script". */
  const withCapitals = (judgeOthers: typeof judge) => (start: string, end: string) =>
    BEGINS_AS_WORD.test(end) ? isWritten(start + end) : judgeOthers(start, end);
  return { isDividedWord: perWord(withCapitals(judge)), wouldLoseHyphen: perWord(withCapitals(judgeAlone)) };
}

/** Asks once for each word, without what stands around it. */
function perWord(judge: (start: string, end: string) => boolean) {
  const known = new Map<string, boolean>();
  return (start: string, end: string) => {
    const [first] = /[\p{L}\p{M}\p{N}-]*$/u.exec(start)!;
    const [second] = /^[\p{L}\p{M}\p{N}-]*/u.exec(end)!;
    const key = `${first} ${second}`;
    if (!known.has(key)) known.set(key, judge(first, second));
    return known.get(key)!;
  };
}

function verdict(lines: readonly string[], start: string, end: string): boolean | undefined {
  const shows = (word: string) => lines.some(line => line.includes(word.toLowerCase()));
  return shows(start + end) || (shows(`${start}-${end}`) ? false : undefined);
}

const hasWord = (line: string, word: string) => line.split(/[^\p{L}\p{M}\p{N}]+/u).includes(word.toLowerCase());

function beginsCompound(line: string, start: string): boolean {
  const at = ` ${line}`.indexOf(` ${start.toLowerCase()}-`);
  return at >= 0 && /^\p{L}/u.test(line.slice(at + start.length + 1));
}

function dividesWords(lines: readonly string[]): boolean {
  const ends = lines.flatMap((line, index) => (/\p{Ll}[-\u00ad\u2010]\s*$/u.test(line) ? index : []));
  if (lines.length < FEW_LINES) return true;
  if (ends.length < 2 || ends.length < LEAST_SHARE * lines.length) return false;
  const standsWhole = (index: number) => {
    const [, start, end] = /(\p{L}+)[-\u00ad\u2010]\s*\n\s*(\p{L}+)/u.exec(`${lines[index]}\n${lines[index + 1]}`) ?? [];
    return start && end && lines.some(line => line.includes(start + end));
  };
  return ends.length >= SURE_SHARE * lines.length || ends.some(standsWhole);
}

function linesNearby(pdf: PDFDocument, index: number): string[] {
  const pages = Array.from({ length: 2 * NEARBY_PAGES + 1 }, (_, place) => index - NEARBY_PAGES + place);
  return pages
    .filter(page => page !== index && page >= 0 && page < pdf.countPages() && !isDrawing(pdf, page))
    .flatMap(page => attempt(() => textOf(pdf, page)) ?? [])
    .flatMap(text => text.split('\n'));
}

/** Reading a map or a plan takes longer than a person waits for a letter. */
export function isDrawing(pdf: PDFDocument, index: number): boolean {
  const lengths = contentRefs(pdf.findPage(index)).map(stream => n(get(stream, 'Length')));
  return lengths.reduce((sum, length) => sum + length, 0) > MOST_CONTENT;
}

function textOf(pdf: PDFDocument, index: number): string {
  return destroyAfter(pdf.loadPage(index), page => destroyAfter(page.toStructuredText(''), text => text.asText()));
}
