// Parts the lines that were read across the columns of a table.
import type { Box, LinePart, WordCell, WordLine, WordParagraph } from '../../../../shared/word/pageLayout';
import { holdsCentre, middleX, middleY, overlapX, type Boxed } from '../../../base/boxes';
import { groupBy, stretches } from '../../../base/groups';
import { isNear, largest, smallest } from '../../../base/numbers';
import { hasInk, lineText } from '../../measures/texts';
import { freeLines, freePictures, type OwnWork } from '../pageWork';
import { gapsIn } from '../paragraphs/gaps';
import { lineSize } from '../paragraphs/lineMeasures';
import { piecesOf, runsBetween, wordsOf } from '../paragraphs/runCuts';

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
  const inRowOf = ({ bbox }: WordLine) => cells.filter(cell => cell.bbox[1] < middleY(bbox) && middleY(bbox) < cell.bbox[3]);
  const placesOf = (line: WordLine): number[] => {
    const { bbox, rtl } = line;
    if (rtl) return [];
    const crosses = (x: number, { bbox: [x0, , x1] }: Boxed) => x0 < x - LEAST_ACROSS && x1 > x + LEAST_ACROSS;
    const inRow = inRowOf(line);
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
  const lines = freeLines(work).map(({ line }) => line);
  const places = lines.map(line => [line, placesOf(line)] as const);
  cutLines(new Map(places.filter(([, crossed]) => crossed.length)), work);
  replaceLines(new Map(lines.filter(({ rtl }) => rtl).map(line => [line, entriesFromTheRight(line, inRowOf(line))])), work);
}

/** In a narrow column, an entry may touch the next, which is drawn by itself from the edge of its cell on. */
function startBehind(x: number, { parts = [], ...line }: WordLine): number | undefined {
  return parts.slice(1).find(({ x0 }) => x0 > x - LEAST_ACROSS && x0 < x + lineSize(line) / 2)?.x0;
}

/**
 * The letters of Arabic and Hebrew have no places of their own, so such a line is parted by the order in which the page draws it: an
 * entry that runs over into the next cell has been read amid the letters there.
 */
function entriesFromTheRight(line: WordLine, row: WordCell[]): WordLine[] {
  const { parts = [] } = line;
  if (row.length < 2 || parts.map(({ text }) => text).join('') !== lineText(line)) return [line];
  const size = lineSize(line);
  const cellAt = (x: number) => row.find(({ bbox: [left, , right] }) => left < x - LEAST_ACROSS && x - LEAST_ACROSS <= right);
  const startsCell = ({ x1 }: LinePart) => isNear(x1, cellAt(x1)?.bbox[2] ?? NaN, 2 * LEAST_ACROSS);
  const goesOn = (part: LinePart, before: LinePart) =>
    part.z === before.z || isNear(part.x0, before.x1, size) || (isNear(part.x1, before.x0, size) && !startsCell(part));
  const drawn = stretches(
    parts.toSorted((a, b) => a.z - b.z),
    (part, entry) => goesOn(part, entry.at(-1)!),
  );
  const startOf = (entry: LinePart[]) => largest(entry.map(({ x1 }) => x1));
  const entries = groupBy(drawn, entry => cellAt(startOf(entry)))
    .map(same => same.flat())
    .filter(entry => entry.some(hasInk));
  // Any other line that crosses an edge runs on there.
  const endsAtNext = (entry: LinePart[]) => {
    const edge = cellAt(startOf(entry))?.bbox[0] ?? Infinity;
    const staysInCell = entry.every(part => part.x0 > edge - LEAST_ACROSS || !hasInk(part));
    return staysInCell || entries.some(other => isNear(startOf(other), edge, size / 2));
  };
  return entries.length > 1 && entries.every(endsAtNext)
    ? entries.map(entry => entryIn(cellAt(startOf(entry))!.bbox, entry, line))
    : [line];
}

function entryIn([left, , right]: Box, entry: LinePart[], { parts = [], ...line }: WordLine): WordLine {
  let end = 0;
  const runs = parts.flatMap(part => {
    const { text, x0, x1 } = part;
    end += text.length;
    return entry.includes(part) ? runsBetween(line, end - text.length, end).map(run => ({ ...run, x0, x1 })) : [];
  });
  const text = lineText({ ...line, runs });
  return {
    ...line,
    runs: runsBetween({ ...line, runs }, text.search(/\S/), text.trimEnd().length),
    bbox: [
      Math.max(left, smallest(runs.map(({ x0 }) => x0))),
      line.bbox[1],
      Math.min(right, largest(runs.map(({ x1 }) => x1))),
      line.bbox[3],
    ],
  };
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
  replaceLines(new Map([...placesOf].map(([line, places]) => [line, piecesOf(line, places)])), work);
}

function replaceLines(piecesOfLines: Map<WordLine, WordLine[]>, work: OwnWork): void {
  const pieces = new Map([...piecesOfLines].filter(([, parts]) => parts.length > 1));
  if (!pieces.size) return;
  work.paragraphs = work.paragraphs.map((paragraph): WordParagraph =>
    paragraph.lines.some(line => pieces.has(line))
      ? { ...paragraph, lines: paragraph.lines.flatMap(line => pieces.get(line) ?? line), tabs: undefined, hang: undefined }
      : paragraph,
  );
}
