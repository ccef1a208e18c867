// Cuts the runs of a line, by offsets in its text or by places on the page.
import type { WordLine, WordRun } from '../../../../shared/word/pageLayout';
import { overlap } from '../../../base/boxes';
import { stretches } from '../../../base/groups';
import { hasInk, LETTER_OR_DIGIT, lineText } from '../../measures/texts';

/** Copies of what lies from one offset up to the other. */
export function runsBetween({ runs }: WordLine, from: number, to: number): WordRun[] {
  let offset = 0;
  return runs.flatMap(run => {
    const [start, end] = [Math.max(0, from - offset), Math.min(run.text.length, to - offset)];
    offset += run.text.length;
    if (start >= end) return [];
    const xs = run.xs?.length === run.text.length ? run.xs.slice(start, end) : undefined;
    return { ...run, text: run.text.slice(start, end), xs, x0: xs?.[0] ?? run.x0 };
  });
}

/** The line with its runs cut at both ends, and those that lie at least half between them. */
export function cutAround(line: WordLine, x0: number, x1: number): { cut: WordLine; within: WordRun[] } {
  const cut = cutAt(cutAt(line, x0), x1);
  const liesWithin = (run: WordRun) => run.x1 >= x0 && run.x0 <= x1 && overlap(run.x0, run.x1, x0, x1) >= (run.x1 - run.x0) / 2;
  return { cut, within: cut.runs.filter(liesWithin) };
}

export function cutAt(line: WordLine, x: number): WordLine {
  const position = line.runs.findIndex(run => run.x0 + 0.5 < x && x < run.x1 - 0.5);
  const run = line.runs[position];
  if (line.rtl || !run) return line;

  const letters = [...run.text];
  const xs = run.xs?.length === letters.length ? run.xs : undefined;
  const index = xs ? xs.findIndex(left => left >= x - 0.5) : nearestBoundary(letters, (x - run.x0) / (run.x1 - run.x0));
  if (index <= 0 || index >= letters.length) return line;
  const cut = xs?.[index] ?? x;
  const before = { ...run, text: letters.slice(0, index).join(''), x1: cut, xs: xs?.slice(0, index) };
  const after = { ...run, text: letters.slice(index).join(''), x0: cut, xs: xs?.slice(index) };
  return { ...line, runs: line.runs.toSpliced(position, 1, before, after) };
}

/** The place at this share of the letters, or the edge of a word that is at most three letters away. */
function nearestBoundary(letters: string[], share: number): number {
  const guess = Math.round(share * letters.length);
  const isBoundary = (index: number) =>
    index > 0 && index < letters.length && (letters[index - 1] === ' ' || letters[index] === ' ');
  return [0, -1, 1, -2, 2, -3, 3].map(distance => guess + distance).find(isBoundary) ?? guess;
}

/** In text sizes: a wider one holds a part of the gap behind it, as in rows of times that are typed with a space each. */
const WIDEST_LETTER = 1;

/** A run whose letters' places are unknown counts as one word. */
export function wordsOf(run: WordRun): Pick<WordRun, 'text' | 'x0' | 'x1'>[] {
  const { text, xs, x1, size } = run;
  if (xs?.length !== text.length) return hasInk(run) ? [run] : [];
  return [...text.matchAll(/\S+/g)].map(({ 0: word, index }) => {
    const end = index + word.length;
    const widest = LETTER_OR_DIGIT.test(text[end - 1]!) ? xs[end - 1]! + WIDEST_LETTER * size : Infinity;
    return { text: word, x0: xs[index]!, x1: Math.min(xs[end] ?? x1, widest) };
  });
}

/** What stands between the places, each without the spaces around it. */
export function piecesOf(line: WordLine, places: number[]): WordLine[] {
  if (!places.length) return [line];
  const { runs } = places.reduce(cutAt, line);
  const columnOf = ({ x0 }: WordRun) => places.filter(x => x <= x0 + 0.5).length;
  return stretches(runs, (run, [first]) => columnOf(run) === columnOf(first!)).flatMap((held): WordLine[] => {
    // After a cut, the last space reaches to the next column.
    const words = held.flatMap(wordsOf);
    if (!words[0]) return [];
    const end = words.at(-1)!.x1;
    const piece: WordLine = {
      ...line,
      runs: held.map(run => ({ ...run, x1: Math.min(run.x1, end) })),
      bbox: [words[0].x0, line.bbox[1], end, line.bbox[3]],
    };
    const text = lineText(piece);
    return [{ ...piece, runs: runsBetween(piece, text.search(/\S/), text.trimEnd().length) }];
  });
}
