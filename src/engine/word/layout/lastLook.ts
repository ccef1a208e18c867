// A last look at a page's layout: whether each of its lines can still be read as the page has it. It only tells.
import type { Box, PageLayout, WordLine, WordParagraph } from '../../../shared/word/pageLayout';
import { expand } from '../../base/geometry';
import { Grid } from '../../base/Grid';
import {
  blocksOf,
  formulasOf,
  noteParagraphsOf,
  paragraphsInCells,
  paragraphsOf,
  picturesIn,
  picturesInText,
  withMarkerAsText,
} from '../measures/blocks';
import { holdsCentre, isEmpty, meet, middleX, middleY, overlapX, type Boxed } from '../../base/boxes';
import { groupBy, neighbours, stretches } from '../../base/groups';
import { best, isNear, largest, median } from '../../base/numbers';
import { MARK_SIZE } from '../../paragraphs/rows';
import { lineText } from '../measures/texts';
import type { LayoutTools, ReadLetter } from '../scan/primitives';

/** What changes the sense of a line when it is lost. Leaders, bullets and boxes are written anew. */
const TELLING = /[\p{L}\p{N}+=<>≤≥≠±×÷√%]/gu;
/** Between two signs of a line: raised marks are lines of their own to the PDF library, and stand in their words in Word. */
const MOST_BETWEEN = 3;
/** In text sizes: what stands further apart, also with dots between, may be in two cells. */
const APART = 1.6;
/** In text sizes: chords stand so high above their words, and exponents lower. */
const ABOVE = 0.5;

/** Figures along a chart, and initials in a logo, are no words. */
const WORD = /\p{L}{3}/u;
/** As the number of a page, which stands by itself along its edge. */
const WORD_OR_CODE = /\p{L}{3}|(?=.*\p{L})[\p{L}\p{N}]{5}/u;

/** Counts the lines that may read otherwise, and those with words that only pictures show. */
export function compareLines(
  page: PageLayout,
  { textAsRead, linesAsRead }: Pick<LayoutTools, 'textAsRead' | 'linesAsRead'>,
): Required<Pick<PageLayout, 'readOtherwise' | 'linesInPictures'>> {
  const paragraphs = [...paragraphsOf(page), ...noteParagraphsOf(page)].map(withMarkerAsText);
  const written = tellingOf(paragraphs.flatMap(({ lines }) => lines.map(lineText)).join(''));
  if (isAllWritten(textAsRead().map(tellingOf), written)) return { readOtherwise: 0, linesInPictures: 0 };

  const drawn = [
    ...picturesIn(blocksOf(page)),
    ...picturesInText(page),
    ...(page.overlays ?? []),
    ...(page.ground ?? []).filter(({ drawing }) => drawing),
  ];
  // The signs of roots and brackets hang below the place that their font gives them.
  const isDrawn = (letter: ReadLetter) => drawn.some(({ bbox }) => meet(bbox, letter.bbox));

  const telling = linesAsRead().map(line => line.filter(({ text }) => tellingOf(text).length > 0));
  // The first claim on a sign has what no picture shows.
  const placed = lettersInPlace(
    groupBy(telling.flat(), isDrawn)
      .sort(([a], [b]) => Number(isDrawn(a!)) - Number(isDrawn(b!)))
      .flat(),
    paragraphs,
  );
  const isWritten = (letters: ReadLetter[]) =>
    letters.every(letter => placed.has(letter)) && standsIn(written, tellingOf(lineOf(letters)));
  const cellsOf = (line: ReadLetter[]) =>
    stretches(line, ({ bbox, size }, cell) => overlapX(expand(bbox, APART * size), cell.at(-1)!.bbox) > 0);
  const runOn = paragraphs.flatMap(({ lines }) => neighbours(lines).flatMap(([before, line]) => (before.softEnd ? line : [])));
  /** The PDF library reads chords among the words below them. They have moved where they run on behind the words above. */
  function areRowsKept(line: ReadLetter[]): boolean {
    const rows = rowsOf(line);
    const words = best(rows, row => row.length);
    const hasMoved = (row: ReadLetter[]) => row !== words && row.some(letter => runOn.some(other => standsOn(letter, other)));
    return rows.length > 1 && rows.every(row => (isWritten(row) || cellsOf(row).every(isWritten)) && !hasMoved(row));
  }
  const ruled = blocksOf(page).flatMap(block => (block.type === 'table' && block.ruled ? paragraphsInCells(block) : []));
  const entries = ruled.flatMap(({ lines }) => lines);
  /** The PDF library reads entries that touch or overlap as one, with their letters mixed. */
  function areEntriesKept(line: ReadLetter[]): boolean {
    const level = entries.filter(({ bbox }) => line.some(letter => holdsCentre(bbox, letter.bbox)));
    const [read, own] = [tellingOf(lineOf(line)), level.map(entry => tellingOf(lineText(entry)))];
    return level.length > 1 && own.flat().length === read.length && own.every(signs => standsIn(read, signs, read.length));
  }
  const isKept = (line: ReadLetter[]) =>
    isWritten(line) ||
    isWritten(withLoweredFirst(line)) ||
    cellsOf(line).every(isWritten) ||
    areRowsKept(line) ||
    areEntriesKept(line);
  const changed = telling.filter(line => !isKept(line));
  const isSeen = (line: ReadLetter[]) => isKept(line.filter(letter => !isDrawn(letter)));
  const formulas = formulasOf(page);
  const isOfWords = (line: ReadLetter[]) =>
    WORD.test(lineOf(line.filter(letter => isDrawn(letter) && !formulas.some(({ bbox }) => meet(bbox, letter.bbox)))));
  const inPictures = changed.filter(isSeen);
  const withWords = inPictures.filter(isOfWords);
  // The letters of a curved line are lines of their own to the PDF library.
  const letters = inPictures.filter(line => !withWords.includes(line)).flat();
  const turned = drawn.filter(
    one => one.turned && WORD_OR_CODE.test(lineOf(letters.filter(({ bbox }) => holdsCentre(one.bbox, bbox)))),
  );
  return { readOtherwise: changed.length - inPictures.length, linesInPictures: withWords.length + turned.length };
}

/** Whether each line stands there as it is, and no sign more often than it is written. */
function isAllWritten(lines: string[][], written: string[]): boolean {
  const whole = written.join('');
  const counts = new Map<string, number>();
  for (const sign of written) counts.set(sign, (counts.get(sign) ?? 0) + 1);
  for (const sign of lines.flat()) counts.set(sign, (counts.get(sign) ?? 0) - 1);
  return lines.every(line => whole.includes(line.join(''))) && [...counts.values()].every(count => count >= 0);
}

/** Those that are written by a line of their own place. Figures are short, and would be found anywhere on a page with many. */
function lettersInPlace(letters: ReadLetter[], paragraphs: WordParagraph[]): Set<ReadLetter> {
  const signs = new Grid<WrittenSign>(16);
  for (const one of paragraphs.flatMap(({ lines }) => lines).flatMap(signsIn)) signs.add(one.bbox, one);
  const readAt = new Map<WrittenSign, Box>();
  // Those of a ligature and of replaced text may have no place of their own.
  const isInPlace = ({ text, bbox, size }: ReadLetter) =>
    isEmpty(bbox) ||
    tellingOf(text).every(sign => {
      // A letter may be drawn twice, to look bold.
      const isFree = (one: WrittenSign) => !readAt.has(one) || holdsCentre(readAt.get(one)!, bbox);
      const there = signs.near(bbox).filter(one => one.sign === sign && isFree(one) && holdsCentre(one.bbox, bbox, size / 2));
      const own = best(there, one => -distance(one.bbox, bbox));
      if (own) readAt.set(own, bbox);
      return own !== undefined;
    });
  return new Set(letters.filter(isInPlace));
}

interface WrittenSign extends Boxed {
  sign: string;
}

/** With the box of their run, where those of its letters aren't known. */
function signsIn({ bbox: [, top, , bottom], runs }: WordLine): WrittenSign[] {
  return runs.flatMap(({ text, xs, x0, x1 }) =>
    [...text.matchAll(/./gsu)].flatMap(({ 0: letter, index }) => {
      const [left, right] = xs?.length === text.length ? [xs[index]!, xs[index + letter.length] ?? x1] : [x0, x1];
      return tellingOf(letter).map((sign): WrittenSign => ({ sign, bbox: [left, top, right, bottom] }));
    }),
  );
}

const distance = (a: Box, b: Box) => Math.hypot(Math.max(0, a[0] - middleX(b), middleX(b) - a[2]), middleY(a) - middleY(b));

const lineOf = (letters: ReadLetter[]) => letters.map(({ text }) => text).join('');

/** What stands level with most of the line, with its exponents, and what stands above or below. */
function rowsOf(line: ReadLetter[]): ReadLetter[][] {
  const middle = median(line.map(({ bbox }) => middleY(bbox)));
  const reach = ABOVE * largest(line.map(({ size }) => size));
  return groupBy(line, ({ bbox }) => (isNear(middleY(bbox), middle, reach) ? 0 : Math.sign(middleY(bbox) - middle)));
}

/** Marks that stand above each other, as in "C₅²": the page may draw either first. */
function withLoweredFirst(line: ReadLetter[]): ReadLetter[] {
  const largestSize = largest(line.map(({ size }) => size));
  const isMark = ({ size }: ReadLetter) => size <= MARK_SIZE * largestSize;
  return stretches(line, (letter, part) => isMark(letter) && isMark(part[0]!)).flatMap(part => {
    const foot = largest(part.map(({ bbox }) => bbox[3]));
    return groupBy(part, ({ bbox, size }) => isNear(bbox[3], foot, size / 4))
      .sort((a, b) => b[0]!.bbox[3] - a[0]!.bbox[3])
      .flat();
  });
}

const standsOn = ({ bbox, size }: ReadLetter, line: WordLine) =>
  overlapX(bbox, line.bbox) > 0 && isNear(middleY(bbox), middleY(line.bbox), (ABOVE * size) / 2);

/** Without accents, which may be signs of their own. The PDF library reads "≅" as it is drawn: as "∼" over "="; and TeX's font calls "€" an "e". */
const tellingOf = (text: string) => text.normalize('NFKD').replaceAll('≅', '=').replaceAll('€', 'e').match(TELLING) ?? [];

/** In order, and nearly without other signs between. */
function standsIn(written: string[], line: string[], mostBetween = MOST_BETWEEN): boolean {
  let reached: number[] | undefined;
  for (const sign of line) {
    const next = new Set<number>();
    if (!reached) written.forEach((other, at) => other === sign && next.add(at));
    for (const from of reached ?? [])
      for (let at = from + 1; at <= from + 1 + mostBetween; at++) if (written[at] === sign) next.add(at);
    if (!next.size) return false;
    reached = [...next];
  }
  return true;
}
