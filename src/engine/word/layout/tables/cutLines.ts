// Parts the lines that were read across the columns of a table.
import type { WordCell, WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { boxAround, middleY, type Boxed } from '../../measures/boxes';
import { stretches } from '../../measures/groups';
import { hasInk, lineText } from '../../measures/texts';
import { freeLines, type OwnWork } from '../pageWork';
import { cutAt, runsBetween } from '../paragraphs/runCuts';

export interface Word extends Boxed {
  baseline: number;
  size: number;
}

export function wordsOf({ text, size, xs, x0, x1 }: WordRun, { baseline, bbox }: WordLine): Word[] {
  const word = (from: number, to: number): Word => ({ bbox: [from, bbox[1], to, bbox[3]], baseline, size });
  if (xs?.length !== text.length) return text.trim() ? [word(x0, x1)] : [];
  return [...text.matchAll(/\S+/g)].map(({ 0: letters, index }) => word(xs[index]!, xs[index + letters.length] ?? x1));
}

/** In points. */
const LEAST_ACROSS = 1;

/** As where the dots behind a form's question lead to the number of its amount, which stands in a cell. A boxed word is no cell. */
export function cutAtBorders(cells: WordCell[], work: OwnWork): void {
  if (cells.length < 2) return;
  const placesOf = (line: WordLine): number[] => {
    const { bbox, runs, rtl } = line;
    if (rtl) return [];
    const crosses = (x: number, { bbox: [x0, , x1] }: Boxed) => x0 < x - LEAST_ACROSS && x1 > x + LEAST_ACROSS;
    const inRow = cells.filter(cell => cell.bbox[1] < middleY(bbox) && middleY(bbox) < cell.bbox[3]);
    const edges = inRow.flatMap(({ borders, bbox: [left, , right] }) => [
      ...(borders.left ? [left] : []),
      ...(borders.right ? [right] : []),
    ]);
    const crossed = [...new Set(edges)].filter(x => crosses(x, { bbox })).sort((a, b) => a - b);
    const words = crossed.length ? runs.flatMap(run => wordsOf(run, line)) : [];
    return crossed.filter(x => !words.some(word => crosses(x, word)));
  };
  const places = freeLines(work).map(({ line }) => [line, placesOf(line)] as const);
  const crossing = new Map(places.filter(([, crossed]) => crossed.length));
  if (crossing.size) cutLines(crossing, work);
}

/** Each line becomes one for every stretch between its places. */
export function cutLines(placesOf: Map<WordLine, number[]>, work: OwnWork): void {
  const pieces = new Map([...placesOf].map(([line, places]) => [line, piecesOf(line, places)]));
  work.paragraphs = work.paragraphs.map((paragraph): WordParagraph =>
    paragraph.lines.some(line => (pieces.get(line)?.length ?? 1) > 1)
      ? { ...paragraph, lines: paragraph.lines.flatMap(line => pieces.get(line) ?? line), tabs: undefined, hang: undefined }
      : paragraph,
  );
}

function piecesOf(line: WordLine, places: number[]): WordLine[] {
  const { runs } = places.reduce(cutAt, line);
  const columnOf = (run: WordRun) => places.filter(x => x <= run.x0 + 0.5).length;
  const columns = stretches(runs.filter(hasInk), (run, [first]) => columnOf(run) === columnOf(first!));
  if (columns.length < 2) return [line];
  return columns.map(runs => {
    const words = runs.flatMap(run => wordsOf(run, line));
    const [x0, , x1] = boxAround(words);
    const piece: WordLine = {
      ...line,
      runs: runs.map(run => ({ ...run, x1: Math.min(run.x1, x1) })),
      bbox: [x0, line.bbox[1], x1, line.bbox[3]],
    };
    return { ...piece, runs: runsBetween(piece, 0, lineText(piece).trimEnd().length) };
  });
}
