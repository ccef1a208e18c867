// Parts the lines that were read across the columns of a table.
import type { Box, WordCell, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { holdsCentre, middleX, middleY, overlapX, type Boxed } from '../../../base/boxes';
import { isNear } from '../../../base/numbers';
import { freeLines, freePictures, type OwnWork } from '../pageWork';
import { gapsIn } from '../paragraphs/gaps';
import { lineSize } from '../paragraphs/lineMeasures';
import { piecesOf, wordsOf } from '../paragraphs/runCuts';

export interface Word extends Boxed {
  baseline: number;
  size: number;
}

export const placedWords = (line: WordLine): Word[] =>
  line.runs.flatMap(run =>
    wordsOf(run).map(({ x0, x1 }) => ({
      bbox: [x0, line.bbox[1], x1, line.bbox[3]],
      baseline: line.baseline,
      size: run.size,
    })),
  );

/** In points. */
const LEAST_ACROSS = 1;

/** As where the dots behind a form's question lead to the number of its amount, which stands in a cell. A boxed word is no cell. */
export function cutAtBorders(cells: WordCell[], work: OwnWork): void {
  if (cells.length < 2) return;
  const placesOf = (line: WordLine): number[] => {
    const { bbox, rtl } = line;
    if (rtl) return [];
    const crosses = (x: number, { bbox: [x0, , x1] }: Boxed) => x0 < x - LEAST_ACROSS && x1 > x + LEAST_ACROSS;
    const inRow = cells.filter(cell => cell.bbox[1] < middleY(bbox) && middleY(bbox) < cell.bbox[3]);
    const edges = inRow.flatMap(({ borders, bbox: [left, , right] }) => [
      ...(borders.left ? [left] : []),
      ...(borders.right ? [right] : []),
    ]);
    const crossed = [...new Set(edges)].filter(x => crosses(x, { bbox })).sort((a, b) => a - b);
    const words = crossed.length ? placedWords(line) : [];
    const isBetweenCells = (x: number) => inRow.some(cell => isNear(cell.bbox[0], x, LEAST_ACROSS));
    const placeIn = (x: number) => (isBetweenCells(x) ? startBehind(x, line) : undefined) ?? edgesOfHidden(x, line);
    return crossed.flatMap(x => (words.some(word => crosses(x, word)) ? placeIn(x) : x));
  };
  const places = freeLines(work).map(({ line }) => [line, placesOf(line)] as const);
  cutLines(new Map(places.filter(([, crossed]) => crossed.length)), work);
}

/** In a narrow column, an entry may touch the next, which is drawn by itself from the edge of its cell on. */
function startBehind(x: number, line: WordLine): number | undefined {
  return line.starts?.find(start => start > x - LEAST_ACROSS && start < x + lineSize(line) / 2);
}

/**
 * An entry whose beginning or end its cell hides reaches across the edge with one letter: those that are hidden whole are not read.
 * Anything else that crosses an edge runs on there.
 */
function edgesOfHidden(x: number, line: WordLine): number[] {
  const entries = piecesOf(line, gapsIn(line));
  return entries.flatMap((entry, index) => {
    const [left, , right] = entry.bbox;
    const size = lineSize(entry);
    if (x < left || x > right) return [];
    if (index > 0 && x - left < size) return left;
    return index < entries.length - 1 && right - x < size ? right : [];
  });
}

/** As at the boxes between "Yes" and "No", which some programs draw as pictures. */
export function cutAtPictures(table: Box, work: OwnWork): void {
  const pictures = freePictures(work).filter(({ bbox }) => holdsCentre(table, bbox));
  if (!pictures.length) return;
  const placesOf = (line: WordLine): number[] => {
    const within = line.rtl ? [] : pictures.filter(({ bbox }) => holdsCentre(line.bbox, bbox));
    const words = within.length ? placedWords(line) : [];
    return within
      .filter(({ bbox }) => !words.some(word => overlapX(word.bbox, bbox) > LEAST_ACROSS))
      .map(({ bbox }) => middleX(bbox));
  };
  const places = freeLines(work).map(({ line }) => [line, placesOf(line)] as const);
  cutLines(new Map(places.filter(([, between]) => between.length)), work);
}

/** Each line becomes one for every stretch between its places. */
export function cutLines(placesOf: Map<WordLine, number[]>, work: OwnWork): void {
  const cut = [...placesOf].map(([line, places]) => [line, piecesOf(line, places)] as const);
  const pieces = new Map(cut.filter(([, parts]) => parts.length > 1));
  if (!pieces.size) return;
  work.paragraphs = work.paragraphs.map((paragraph): WordParagraph =>
    paragraph.lines.some(line => pieces.has(line))
      ? { ...paragraph, lines: paragraph.lines.flatMap(line => pieces.get(line) ?? line), tabs: undefined, hang: undefined }
      : paragraph,
  );
}
