// Finds words that no text of a page explains: rows of small pieces of ink that stand on one line, however they were drawn. So there
// is no list of kinds, such as scans, letters turned into shapes, or those that a program for plans draws as lines.
import type { DisplayList, Page } from 'mupdf';
import { drawInk, findInk, type InkKind, type InkPicture, type InkPiece } from '../../mupdf/drawing/drawnInk';
import type { TextLine } from '../../shared/operations/core';
import type { Point } from '../base/geometry';
import { insideRect, quadBounds } from '../base/quads';
import { levelStrips } from './slantedInk';

/** Pixels for each point: at 1.5, a tenth of such pages are missed. */
const SCALE = 2;
/** In pixels, and in steps of grey. */
const LOOK = { reach: 16, contrast: 48 };
/** Word makes its watermarks half transparent, and as large as the page. They are looked for in a smaller picture. */
const FAINT_LOOK = { reach: 32, contrast: 16 };
const SHRINK = 4;
/** In the larger picture, rows that lean less have been looked at as level ones. */
const SLANTED = { slope: 0.05, letters: 5, size: 0 };
const WATERMARK = { ...SLANTED, slope: 0 };
/** "COPY", "PAID" or "VOID", in letters of 20 pixels in the smaller picture: an inch and a half across a page. */
const SHORT_WATERMARK = { slope: 0, letters: 4, size: 20 };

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

/** How much of its box a letter's ink fills, and how many of a row do: few are as full as an "I". */
const [FULL, MOST_FULL] = [0.85, 0.4];
/** The box of a letter that explains some ink is at least so much of that ink's height. */
const LEAST_BOX = 0.5;

interface RowRules {
  fewest: number;
  /** How much of its box each letter's ink fills at least. */
  leastInk: number;
  /** How many letters stand on the row's line, but for so many pixels. */
  countOnLine(letters: InkPiece[], off: number): number;
  /** Just above and below words there is nothing, unlike in codes, maps and photos: so much is of one shade, within these steps. */
  free: number;
  sameShade: number;
}

const ON_PAGE: RowRules = { fewest: FEWEST_LETTERS, leastInk: 0, countOnLine: countOnBottom, free: 0.7, sameShade: 40 };
/** Of rows in all directions, photos have many. */
const IN_STRIP: RowRules = { fewest: FEWEST_LETTERS, leastInk: 0, countOnLine: countOnTilted, free: 0.85, sameShade: 20 };
/** So few must be capitals, which all stand on one line and end at another. Less ink have the frames of tables. */
const IN_SHORT_STRIP: RowRules = { ...IN_STRIP, fewest: SHORT_WATERMARK.letters, leastInk: 0.25, countOnLine: countBetweenLines };

interface Row extends InkPiece {
  letters: InkPiece[];
  last: InkPiece;
}

/** In the pixels of a picture of the page at twice its size. */
export function unreadRows(source: Page | DisplayList, lines: readonly TextLine[]): InkPiece[] {
  return levelRows(drawInk(source, { scale: SCALE }), lines);
}

const KINDS: InkKind[] = ['dark', 'light'];

function levelRows(picture: InkPicture, lines: readonly TextLine[]): InkPiece[] {
  const ink = findInk(picture, LOOK);
  return KINDS.flatMap(kind => wordsIn(picture, ink(kind))).filter(row => !isExplained(row, picture, picture, lines));
}

const wordsIn = (picture: InkPicture, pieces: InkPiece[], rules = ON_PAGE) =>
  rowsOfLetters(pieces, rules.fewest).filter(row => looksLikeWords(row, rules) && standsFree(picture, row, rules));

/** How many rows no text explains, also such as run up, down or at an angle, or are as large and faint as watermarks. */
export function countUnreadRows(source: Page | DisplayList, lines: readonly TextLine[]): number {
  const picture = drawInk(source, { scale: SCALE });
  const level = levelRows(picture, lines).length;
  const slanted = level || countSlanted(picture, LOOK, lines, SLANTED);
  if (slanted) return slanted;
  const small = shrunk(picture);
  return (
    countSlanted(small, FAINT_LOOK, lines, WATERMARK) || countSlanted(small, FAINT_LOOK, lines, SHORT_WATERMARK, IN_SHORT_STRIP)
  );
}

function countSlanted(
  whole: InkPicture,
  look: typeof LOOK,
  lines: readonly TextLine[],
  least: typeof SLANTED,
  rules = IN_STRIP,
): number {
  const ink = findInk(whole, look);
  const strips = KINDS.flatMap(kind => levelStrips(whole, ink(kind), least).map(strip => ({ ...strip, kind })));
  return strips.filter(({ picture, inWhole, kind }) =>
    wordsIn(picture, findInk(picture, look)(kind), rules).some(
      row => !areCells(row) && !isExplained(row, picture, whole, lines, inWhole, rules.fewest),
    ),
  ).length;
}

/** The white between the lines of a table stands in rows, too. */
const areCells = ({ letters }: Row) =>
  letters.filter(({ x0, y0, x1, y1, ink }) => ink > FULL * (x1 - x0) * (y1 - y0)).length > MOST_FULL * letters.length;

/** Each pixel the mean of those of a square. */
function shrunk({ pixels, width, height, scale, origin }: InkPicture): InkPicture {
  const [across, down] = [Math.floor(width / SHRINK), Math.floor(height / SHRINK)];
  const small = new Uint8ClampedArray(across * down);
  for (let y = 0; y < down; y++) {
    for (let x = 0; x < across; x++) {
      let sum = 0;
      for (let row = 0, at = y * SHRINK * width + x * SHRINK; row < SHRINK; row++, at += width)
        for (let column = 0; column < SHRINK; column++) sum += pixels[at + column]!;
      small[y * across + x] = sum / SHRINK ** 2;
    }
  }
  return {
    pixels: small,
    width: across,
    height: down,
    scale: scale / SHRINK,
    origin: [origin[0] / SHRINK, origin[1] / SHRINK],
  };
}

/** Each letter goes on with the nearest that ends before it, and is of about its height. */
function rowsOfLetters(pieces: InkPiece[], fewest: number): Row[] {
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
  return rows.filter(row => row.letters.length >= fewest);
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

function countOnBottom(letters: InkPiece[], off: number): number {
  const bottom = median(letters.map(({ y1 }) => y1));
  return letters.filter(({ y1 }) => Math.abs(y1 - bottom) <= off).length;
}

/** In a strip the line may still lean a little, and lie above the letters: then they stand on their heads. */
function countOnTilted(letters: InkPiece[], off: number): number {
  return Math.max(...countAlongEdges(letters, off));
}

/** All or none. */
function countBetweenLines(letters: InkPiece[], off: number): number {
  return Math.min(...countAlongEdges(letters, 1.5 * off)) === letters.length ? letters.length : 0;
}

/** How many letters begin on one line, and how many end on one. */
function countAlongEdges(letters: InkPiece[], off: number): number[] {
  return (['y0', 'y1'] as const).map(edge => {
    const slopes = letters.flatMap((a, at) => letters.slice(at + 1).map(b => (b[edge] - a[edge]) / (b.x0 - a.x0)));
    const slope = median(slopes.filter(Number.isFinite));
    const heights = letters.map(letter => letter[edge] - slope * letter.x0);
    const line = median(heights);
    return heights.filter(height => Math.abs(height - line) <= off).length;
  });
}

function looksLikeWords({ letters }: Row, { countOnLine, leastInk }: RowRules): boolean {
  const height = median(letters.map(({ y0, y1 }) => y1 - y0));
  const wide = letters.filter(({ x0, x1 }) => x1 - x0 >= WIDER_THAN_STROKE * height);
  const mean = letters.reduce((sum, { ink }) => sum + ink, 0) / letters.length;
  const variance = letters.reduce((sum, { ink }) => sum + (ink - mean) ** 2, 0) / letters.length;
  return (
    countOnLine(letters, Math.max(1, 0.1 * height)) >= ON_LINE * letters.length &&
    letters.every(({ x0, y0, x1, y1, ink }) => ink >= leastInk * (x1 - x0) * (y1 - y0)) &&
    wide.length >= WIDE_LETTERS * letters.length &&
    new Set(wide.map(({ x0, x1 }) => x1 - x0)).size > 1 &&
    Math.sqrt(variance) >= LEAST_VARIED * mean
  );
}

function standsFree({ pixels, width, height }: InkPicture, { x0, y0, x1, y1 }: Row, { free, sameShade }: RowRules): boolean {
  return [y0 - 2, y1 + 1].every(y => {
    if (y < 0 || y >= height) return true;
    const beside = pixels.slice(y * width + x0, y * width + x1);
    const usual = median(beside);
    return beside.filter(pixel => Math.abs(pixel - usual) <= sameShade).length >= free * beside.length;
  });
}

/** By letters that lie on its ink: unseen ones, or those that draw themselves. Those within a much larger letter tell nothing of it. */
function isExplained(
  { letters }: Row,
  picture: InkPicture,
  { scale, origin }: InkPicture,
  lines: readonly TextLine[],
  inWhole = (x: number, y: number): Point => [x, y],
  fewest = FEWEST_LETTERS,
): boolean {
  const places = letters.map(({ x0, y0, x1, y1 }) => {
    const [x, y] = inWhole((x0 + x1) / 2, (y0 + y1) / 2);
    return { centre: [(x + origin[0]) / scale, (y + origin[1]) / scale] as Point, height: (y1 - y0) / picture.scale };
  });
  const near = lines.filter(({ bbox }) => places.some(({ centre }) => insideRect(centre, bbox)));
  const boxes = near.flatMap(({ chars }) => chars.filter(({ c }) => c.trim()).map(({ quad }) => quadBounds(quad)));
  const isTold = ({ centre, height }: (typeof places)[number]) =>
    boxes.some(box => box[3] - box[1] >= LEAST_BOX * height && insideRect(centre, box));
  return places.filter(place => !isTold(place)).length < fewest;
}

const median = (values: Iterable<number>) => {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[sorted.length >> 1]!;
};
