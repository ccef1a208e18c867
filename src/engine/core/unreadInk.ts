// Finds words that no text of a page explains: rows of small pieces of ink that stand on one line, however they were drawn. So there
// is no list of kinds, such as scans, letters turned into shapes, or those that a program for plans draws as lines.
import type { DisplayList, Page } from 'mupdf';
import { drawInk, findInk, type InkKind, type InkPicture, type InkPiece } from '../../mupdf/drawing/drawnInk';
import type { TextLine } from '../../shared/operations/core';
import { insideRect, quadBounds } from '../base/quads';

/** Pixels for each point: at 1.5, a tenth of such pages are missed. */
const SCALE = 2;
/** In pixels, and in steps of grey. */
const LOOK = { reach: 16, contrast: 48 };

/** In pixels. A letter is at most so many times as wide as high, as are two that touch. */
const [LEAST_HEIGHT, MOST_HEIGHT, WIDEST] = [5, 80, 3];
const FEWEST_LETTERS = 5;
/** Shares of the higher of two neighbours. */
const [GAP, OVERLAP, OFF_LEVEL, LEAST_OTHER] = [0.9, 0.3, 0.15, 0.45];

/** Of a row's letters: how many stand on its line, and how many are wider than a stroke. */
const [ON_LINE, WIDE_LETTERS] = [0.6, 0.5];
const WIDER_THAN_STROKE = 0.35;
/** Dashes, boxes and ornaments repeat: their ink varies less than this share of its mean. */
const LEAST_VARIED = 0.1;
/** Just above and below words there is nothing, unlike in codes, maps and photos: so much is of one shade, within these steps. */
const [FREE, SAME_SHADE] = [0.7, 40];

interface Row extends InkPiece {
  letters: InkPiece[];
  last: InkPiece;
}

/** In the pixels of a picture of the page at twice its size. */
export function unreadRows(source: Page | DisplayList, lines: readonly TextLine[]): InkPiece[] {
  const picture = drawInk(source, { scale: SCALE });
  const ink = findInk(picture, LOOK);
  const rowsOf = (kind: InkKind) => rowsOfLetters(ink(kind)).filter(row => looksLikeWords(row) && standsFree(picture, row));
  return [...rowsOf('dark'), ...rowsOf('light')].filter(row => !isExplained(row, picture, lines));
}

/** Each letter goes on with the nearest that ends before it, and is of about its height. */
function rowsOfLetters(pieces: InkPiece[]): Row[] {
  const letters = pieces.filter(({ x0, y0, x1, y1 }) => {
    const height = y1 - y0;
    return height >= LEAST_HEIGHT && height <= MOST_HEIGHT && x1 - x0 <= WIDEST * height;
  });
  const rows: Row[] = [];
  /** By the band of the page in which their last letters lie: a pattern or a map may have 100,000 pieces. */
  const open: Row[][] = [];
  for (const letter of letters.sort((a, b) => a.x0 - b.x0)) {
    const band = Math.floor((letter.y0 + letter.y1) / 2 / MOST_HEIGHT) + 1;
    let before: Row | undefined;
    for (const near of [band - 1, band, band + 1]) {
      open[near] = (open[near] ?? []).filter(row => letter.x0 - row.x1 <= GAP * MOST_HEIGHT);
      for (const row of open[near])
        if (areNeighbours(row.last, letter) && !(before && before.last.x1 >= row.last.x1)) before = row;
    }
    if (before) for (const near of [band - 1, band, band + 1]) open[near] = open[near]!.filter(row => row !== before);
    else rows.push((before = { ...letter, letters: [], last: letter }));
    before.letters.push(letter);
    before.last = letter;
    before.x1 = Math.max(before.x1, letter.x1);
    before.y0 = Math.min(before.y0, letter.y0);
    before.y1 = Math.max(before.y1, letter.y1);
    open[band]!.push(before);
  }
  return rows.filter(row => row.letters.length >= FEWEST_LETTERS);
}

function areNeighbours(a: InkPiece, b: InkPiece): boolean {
  const [one, other] = [a.y1 - a.y0, b.y1 - b.y0];
  const [low, high] = [Math.min(one, other), Math.max(one, other)];
  const gap = b.x0 - a.x1;
  return (
    low >= LEAST_OTHER * high &&
    gap <= GAP * high &&
    gap >= -OVERLAP * high &&
    Math.min(Math.abs(b.y1 - a.y1), Math.abs(b.y0 - a.y0)) <= OFF_LEVEL * high &&
    Math.min(a.y1, b.y1) - Math.max(a.y0, b.y0) >= 0.5 * low
  );
}

function looksLikeWords({ letters }: Row): boolean {
  const bottom = median(letters.map(({ y1 }) => y1));
  const height = median(letters.map(({ y0, y1 }) => y1 - y0));
  const onLine = letters.filter(({ y1 }) => Math.abs(y1 - bottom) <= Math.max(1, 0.1 * height));
  const wide = letters.filter(({ x0, x1 }) => x1 - x0 >= WIDER_THAN_STROKE * height);
  const mean = letters.reduce((sum, { ink }) => sum + ink, 0) / letters.length;
  const variance = letters.reduce((sum, { ink }) => sum + (ink - mean) ** 2, 0) / letters.length;
  return (
    onLine.length >= ON_LINE * letters.length &&
    wide.length >= WIDE_LETTERS * letters.length &&
    new Set(wide.map(({ x0, x1 }) => x1 - x0)).size > 1 &&
    Math.sqrt(variance) >= LEAST_VARIED * mean
  );
}

function standsFree({ pixels, width, height }: InkPicture, { x0, y0, x1, y1 }: Row): boolean {
  return [y0 - 2, y1 + 1].every(y => {
    if (y < 0 || y >= height) return true;
    const beside = pixels.slice(y * width + x0, y * width + x1);
    const usual = median(beside);
    return beside.filter(pixel => Math.abs(pixel - usual) <= SAME_SHADE).length >= FREE * beside.length;
  });
}

/** By letters that lie on its ink: unseen ones, or those that draw themselves. */
function isExplained({ letters }: Row, { scale, origin }: InkPicture, lines: readonly TextLine[]): boolean {
  const centres = letters.map(({ x0, y0, x1, y1 }): [number, number] => [
    ((x0 + x1) / 2 + origin[0]) / scale,
    ((y0 + y1) / 2 + origin[1]) / scale,
  ]);
  const near = lines.filter(({ bbox }) => centres.some(centre => insideRect(centre, bbox)));
  const boxes = near.flatMap(({ chars }) => chars.filter(({ c }) => c.trim()).map(({ quad }) => quadBounds(quad)));
  const unread = centres.filter(centre => !boxes.some(box => insideRect(centre, box)));
  return unread.length < FEWEST_LETTERS;
}

const median = (values: Iterable<number>) => {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[sorted.length >> 1]!;
};
