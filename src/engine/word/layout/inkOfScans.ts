// Finds what a recognised scan shows besides its words: plots, photos, woodcuts, signatures.
import { clamp } from '../../../shared/clamp';
import type { Box, Colour, WordLine, WordParagraph, WordPicture } from '../../../shared/word/pageLayout';
import { height, holds, holdsCentre, meet, sharedArea, width } from '../../base/boxes';
import { area, expand, intersect, union } from '../../base/geometry';
import { median, sum } from '../../base/numbers';
import { inkCount, lineText } from '../measures/texts';
import type { LayoutTools } from '../scan/primitives';
import { mergeOverlapping } from './drawings';
import { withoutLines } from './paragraphs/lineMeasures';

/** In points: the page is looked at in squares. */
const SQUARE = 3;
/** In squares. */
const WIDEST_GAP = 2;
const isDark = (colour: Colour) => sum(colour) < 3 * 0.6;
/** In points. Less is a stain, or a word that was not recognised. */
const SMALLEST = 30;
/** Of the page: more is its ground. */
const LARGEST = 0.5;
/** Of its box. */
const [LEAST_INKED, MOST_WRITTEN] = [0.05, 0.25];
/** Of its ink, besides straight lines: a table has less, and its words stay words. */
const LEAST_DRAWN = 0.45;
/** Of its box, and of the page's width: a photo that runs off the page. Else it is the dark edge of a photocopy. */
const [LEAST_OF_PHOTO, NARROWEST_PHOTO] = [0.5, 0.25];
/** Of its box. Seen: 0.11, and 0.23 or more in printed letters of that size. */
const MOST_OF_SCRAWL = 0.16;
/** In usual lines. */
const LOWEST_SCRAWL = 2;
const MOST_LETTERS = 5;
/** In squares, also on a page that lies askew. */
const SHORTEST_RULE = 8;
/** Of the 25 squares around one: where two lines cross. */
const MOST_AT_CROSSING = 16;

/** The pictures, and the paragraphs without the lines that were read in them. */
export function inkOfScan(
  paragraphs: WordParagraph[],
  page: Box,
  { colourBehind, render, nextId }: LayoutTools,
): { pictures: WordPicture[]; paragraphs: WordParagraph[] } {
  const written = paragraphs.flatMap(paragraph => paragraph.lines);
  const scrawls = scrawlsAmong(written, colourBehind);
  const lines = written.map(({ bbox }) => bbox).filter(line => !scrawls.includes(line));
  const touchesEdge = (box: Box) => !holds(expand(page, -2 * SQUARE), box, 0);
  const isPhoto = ({ box, count }: Inked) =>
    count * SQUARE ** 2 >= LEAST_OF_PHOTO * area(box) && width(box) >= NARROWEST_PHOTO * width(page);
  const isDrawn = ({ box, count, drawn }: Inked) =>
    Math.min(width(box), height(box)) >= SMALLEST &&
    (!touchesEdge(box) || isPhoto({ box, count, drawn })) &&
    (drawn >= LEAST_DRAWN * count || !lines.some(line => meet(line, expand(box, 2 * SQUARE)))) &&
    area(box) <= LARGEST * area(page) &&
    count * SQUARE ** 2 >= LEAST_INKED * area(box) &&
    sum(lines.map(line => sharedArea(line, box))) <= MOST_WRITTEN * area(box);
  const inked = inkBesideLines(lines, page, colourBehind);
  const wholeScrawl = (scrawl: Box) => inked.flatMap(({ box }) => (meet(box, scrawl) ? [box] : [])).reduce(union, scrawl);
  const found = [...inked.filter(isDrawn).map(({ box }) => box), ...scrawls.map(wholeScrawl)];
  if (!found.length) return { pictures: [], paragraphs };

  // Its labels may reach out of it.
  const withLabels = found.map(box => lines.filter(line => holdsCentre(box, line)).reduce(union, box));
  const boxes = mergeOverlapping(withLabels, 1).map(box => intersect(expand(box, 1), page));
  const isInPicture = ({ bbox }: WordLine) => boxes.some(box => holdsCentre(box, bbox));
  const read = new Set(paragraphs.flatMap(paragraph => paragraph.lines.filter(isInPicture)));
  return { pictures: boxes.map(box => render(box, [])), paragraphs: withoutLines(paragraphs, read, nextId) };
}

/** What recognition took for a few large letters, while a pen drew it: in print, such letters have heavier strokes. */
function scrawlsAmong(lines: WordLine[], colourBehind: LayoutTools['colourBehind']): Box[] {
  const usual = median(lines.map(({ bbox }) => height(bbox)));
  function isThin([left, top, right, bottom]: Box): boolean {
    const [columns, rows] = [Math.floor(right - left), Math.floor(bottom - top)];
    const points = Array.from({ length: columns * rows }, (_, index): Box => {
      const [x, y] = [left + (index % columns), top + Math.floor(index / columns)];
      return [x, y, x + 1, y + 1];
    });
    return points.filter(point => isDark(colourBehind(point))).length < MOST_OF_SCRAWL * points.length;
  }
  const isLarge = (line: WordLine) => height(line.bbox) >= LOWEST_SCRAWL * usual && inkCount(lineText(line)) <= MOST_LETTERS;
  return lines
    .filter(isLarge)
    .map(({ bbox }) => bbox)
    .filter(isThin);
}

interface Inked {
  box: Box;
  /** In squares. */
  count: number;
  /** Of them, those that are not in thin straight lines. */
  drawn: number;
}

/** The dark squares that lie neither under a line nor right beside one, joined where they are close. */
function inkBesideLines(lines: Box[], page: Box, colourBehind: LayoutTools['colourBehind']): Inked[] {
  const [columns, rows] = [Math.ceil(width(page) / SQUARE), Math.ceil(height(page) / SQUARE)];
  const isFree = new Uint8Array(columns * rows).fill(1);
  for (const line of lines) {
    const [left, top, right, bottom] = expand(line, SQUARE).map(edge => Math.floor(edge / SQUARE)) as Box;
    for (let row = clamp(top, 0, rows); row <= Math.min(bottom, rows - 1); row++)
      isFree.fill(0, row * columns + clamp(left, 0, columns), row * columns + clamp(right + 1, 0, columns));
  }
  const boxAt = (square: number): Box => {
    const [x, y] = [SQUARE * (square % columns), SQUARE * Math.floor(square / columns)];
    return [x, y, x + SQUARE, y + SQUARE];
  };
  const dark = isFree.map((free, square) => Number(free && isDark(colourBehind(boxAt(square)))));

  const isRuled = straightLines(dark, columns);

  const found: Inked[] = [];
  for (let first = dark.indexOf(1); first >= 0; first = dark.indexOf(1, first)) {
    const inked: Inked = { box: boxAt(first), count: 0, drawn: 0 };
    const open = [first];
    dark[first] = 0;
    for (let square = open.pop(); square !== undefined; square = open.pop()) {
      inked.box = union(inked.box, boxAt(square));
      inked.count++;
      if (!isRuled[square]) inked.drawn++;
      const [x, y] = [square % columns, Math.floor(square / columns)];
      for (let row = Math.max(0, y - WIDEST_GAP - 1); row <= Math.min(rows - 1, y + WIDEST_GAP + 1); row++) {
        for (let column = Math.max(0, x - WIDEST_GAP - 1); column <= Math.min(columns - 1, x + WIDEST_GAP + 1); column++) {
          const next = row * columns + column;
          if (!dark[next]) continue;
          dark[next] = 0;
          open.push(next);
        }
      }
    }
    found.push(inked);
  }
  return found;
}

/** Marks the dark squares of thin lines that run level or upright, as a table's do. */
function straightLines(isDark: Uint8Array, columns: number): Uint8Array {
  const isRuled = new Uint8Array(isDark.length);
  const isThin = (square: number) => {
    let dark = 0;
    for (let row = -2; row <= 2; row++)
      for (let column = -2; column <= 2; column++) dark += isDark[square + row * columns + column] ?? 0;
    return dark <= MOST_AT_CROSSING;
  };
  for (const step of [1, columns]) {
    isDark.forEach((dark, first) => {
      if (!dark || isDark[first - step]) return;
      let end = first;
      while (isDark[end]) end += step;
      if (end - first < SHORTEST_RULE * step) return;
      for (let square = first; square < end; square += step) if (isThin(square)) isRuled[square] = 1;
    });
  }
  return isRuled;
}
