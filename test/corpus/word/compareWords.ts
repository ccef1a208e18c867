// How much of a source's words a laid-out Word file has, on which pages, whether they flow, and beside which others they stand.
import { neighbours, stretches } from '../../../src/engine/base/groups';
import type { Word } from '../frame/JudgedFile';

/** Chinese and Japanese lines break anywhere, so there each letter counts by itself. */
const TOKEN = /[\u3040-\u30ff\u3400-\u9fff]|(?:(?![\u3040-\u30ff\u3400-\u9fff])[\p{L}\p{N}])+/gu;
/** Of a line's height: letters that stand closer belong to one word. */
const TOUCHING = 0.05;
/** A label, or its value. More would be running text, whose lines break anew. */
const MOST_CELL_WORDS = 5;
/** Those that change what a number says, and those that parts of a text hang on. A hyphen may belong to a line's end. */
const SIGNS = {
  minus: /[\u2212\u2013]/g,
  comparing: /[<>=\u2264\u2265\u2260\u2248~]/g,
  reckoning: /[+\u00b1\u00d7\u00f7%]/g,
  money: /\p{Sc}/gu,
  arrow: /[\u2190-\u21ff]/g,
  bracket: /[()[\]{}]/g,
  other: /[\u00a7\u00a9\u00ae\u2122\u00b0&@#*/\\|\u2020\u2021\u2610-\u2612]/g,
};

const tokensOf = (text: string): string[] => text.normalize('NFKC').toLowerCase().match(TOKEN) ?? [];
const tokensOn = (words: Word[] = []) => words.flatMap(({ text }) => tokensOf(text));

/** Poppler parts words where a letter is placed by itself, or comes from another font. It gives all letters from the left. */
export function wholeWords(words: Word[]): Word[] {
  const touch = ({ box: [x0, top, , foot] }: Word, before: Word['box']) => {
    const most = TOUCHING * (foot - top);
    return Math.abs(foot - before[3]) < most && Math.abs(x0 - before[2]) < most;
  };
  return stretches(words, (word, group) => touch(word, group.at(-1)!.box)).map(pieces => {
    const [first, last] = [pieces[0]!.box, pieces.at(-1)!.box];
    return { text: pieces.map(({ text }) => text).join(''), box: [first[0], first[1], last[2], last[3]] };
  });
}

/** A share of nothing is not a number. */
export function compareWords(source: Word[][], result: Word[][], paragraphs: string[]): Record<string, number> {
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

/** The signs that the result lacks, by kind. */
export function lostSigns(source: Word[][], result: Word[][]): Record<string, number> {
  const [before, after] = [source, result].map(pages =>
    pages
      .flat()
      .map(({ text }) => text.normalize('NFKC'))
      .join(' '),
  ) as [string, string];
  const count = (text: string, sign: RegExp) => text.match(sign)?.length ?? 0;
  return Object.fromEntries(
    Object.entries(SIGNS).map(([kind, sign]) => [kind, Math.max(0, count(before, sign) - count(after, sign))]),
  );
}

/**
 * The words that stood beside another across a gap, as a value beside its label, and now stand beside none or a third. Not those
 * that only a picture shows.
 */
export function lostNeighbours(source: Word[][], result: Word[][]): string[] {
  const tokens = result.flatMap(words => linesOf(words).map(line => line.flatMap(({ text }) => tokensOf(text))));
  const found = new Set(tokens.flat());
  const present = new Set(tokens.flatMap(line => neighbours(line).map(String)));
  return source
    .flatMap(pairsAcrossGaps)
    .filter(pair => pair.every(word => found.has(word)))
    .map(String)
    .filter(pair => !present.has(pair));
}

/** Lines of two columns of running text stand level by chance. */
function pairsAcrossGaps(words: Word[]): [string, string][] {
  const lines = linesOf(words).map(line => stretches(line, ({ box }, cell) => box[0] - cell.at(-1)!.box[2] < box[3] - box[1]));
  const running = runningCells(lines.flat());
  return lines.flatMap(neighbours).flatMap(([label, value]): [string, string][] => {
    const [last, first] = [tokensOn(label).at(-1), tokensOn(value)[0]];
    const isShort = Math.min(label.length, value.length) <= MOST_CELL_WORDS;
    return last && first && isShort && !(running.has(label) && running.has(value)) ? [[last, first]] : [];
  });
}

/** Those of three lines or more that begin at one edge, and of which at least every third goes on in mid-sentence. */
function runningCells(cells: Word[][]): Set<Word[]> {
  const isBelow = ([first]: Word[], above: Word[]) => {
    const [own, other] = [first!.box, above[0]!.box];
    const step = (own[1] - other[1]) / (other[3] - other[1]);
    return Math.abs(own[0] - other[0]) < 1.5 * (other[3] - other[1]) && step > 0.5 && step < 1.6;
  };
  const columns: Word[][][] = [];
  for (const cell of cells) {
    const column = columns.find(lines => isBelow(cell, lines.at(-1)!));
    if (column) column.push(cell);
    else columns.push([cell]);
  }
  const goesOn = ([above, below]: [Word[], Word[]]) => /[\p{L},-]$/u.test(above.at(-1)!.text) && /^\p{Ll}/u.test(below[0]!.text);
  const isRunning = (lines: Word[][]) => lines.length >= 3 && 3 * neighbours(lines).filter(goesOn).length >= lines.length - 1;
  return new Set(columns.filter(isRunning).flat());
}

/** From the left. */
function linesOf(words: Word[]): Word[][] {
  const middle = ({ box }: Word) => (box[1] + box[3]) / 2;
  const isLevel = (word: Word, [first]: Word[]) => middle(word) - middle(first!) < 0.4 * (first!.box[3] - first!.box[1]);
  return stretches(
    words.toSorted((a, b) => middle(a) - middle(b)),
    isLevel,
  ).map(line => line.sort((a, b) => a.box[0] - b.box[0]));
}

/** A word that the source divides at a line's end counts as both of its parts. */
function countFound(wanted: string[], present: string[]): number {
  const left = new Map<string, number>();
  for (const token of present) left.set(token, (left.get(token) ?? 0) + 1);
  function take(token: string): boolean {
    const count = left.get(token) ?? 0;
    if (count) left.set(token, count - 1);
    return count > 0;
  }
  const missing = wanted.map(token => !take(token));
  let found = missing.filter(isMissing => !isMissing).length;
  for (let index = 1; index < wanted.length; index++) {
    if (!(missing[index - 1] || missing[index]) || !take(wanted[index - 1]! + wanted[index]!)) continue;
    found += Number(missing[index - 1]) + Number(missing[index]);
    missing[index - 1] = missing[index] = false;
  }
  return found;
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
