// Finds the ink of words that were laid over it unseen: beside their place, too narrow or too flat. All in one line, which runs along x.
import { union, type Rect } from '../base/geometry';

export interface PlacedWords {
  boxes: Rect[];
  /** Most words have ink of their own, about as long as they are. */
  isSure: boolean;
}

/** All lengths are shares of the line's height. A letter; a dot, comma or dash may be lower, if it isn't wider than that. */
const PIECE = { lowest: 0.2, highest: 1.5, widest: 8, lowestSign: 0.06, widestSign: 0.6 };
/** Between two words: at least so much, and twice what is usual between two letters. */
const PAUSE = { least: 0.15, most: 0.5 };
/** A word takes ink along that it covers this far, or half of it. */
const COVERED = 0.25;
/** How much further the ink of a thin line may reach than can be seen of it. */
const FAINT = 0.04;
/** The share of a word and its ink, taken together, that both have. */
const ALIKE = 0.6;
const MOST_WORDS = 0.8;
const FEWEST_WORDS = 0.5;
/** A line of text is at least so many times as high as most of its letters. */
const LEAST_LEADING = 1.3;
/** A letter, in such heights as are stated. What is taller belongs to a drawing that crosses the line. */
const TALLEST = 2;
/** Above and below the letters of such a line, of their usual height. */
const MARGIN = 0.1;

export function wordsOnInk(stated: Rect[], ink: Rect[]): PlacedWords {
  const words = inTrueHeight(stated, ink);
  const line = words.reduce(union);
  const height = line[3] - line[1];
  const row = ink.filter(piece => isOnLine(piece, line, height)).sort((a, b) => a[0] - b[0]);
  // Text that nothing shows may lie on blank paper, or beside its line.
  if (!row.length)
    return { boxes: stated, isSure: !ink.some(piece => piece[1] < line[3] + height && piece[3] > line[1] - height) };

  const letters = joined(
    row.filter(([x0, , x1]) => x1 > line[0] && x0 < line[2]),
    0,
  );
  const usualGap = median(letters.slice(1).map(([x0], at) => x0 - letters[at]![2])) ?? 0;
  const inked = joined(row, Math.min(PAUSE.most * height, Math.max(PAUSE.least * height, 2 * usualGap)));
  const asStated = withInk(words, inked, height);
  if (asStated.share > MOST_WORDS) return { boxes: asStated.boxes, isSure: true };
  const stretched = withInk(stretchedOver(row, words, line, height), inked, height);
  const { boxes, share } = stretched.share > asStated.share ? stretched : asStated;
  return { boxes, isSure: share >= FEWEST_WORDS };
}

const median = (values: number[]): number | undefined => values.sort((a, b) => a - b)[values.length >> 1];

/** Some programs state a height for which their letters would be twice as wide. */
function inTrueHeight(words: Rect[], ink: Rect[]): Rect[] {
  const [left, top, right, bottom] = words.reduce(union);
  const [height, middle] = [bottom - top, (top + bottom) / 2];
  const letters = ink.filter(([x0, y0, x1, y1]) => {
    return x1 > left && x0 < right && y0 < middle && y1 > middle && y1 - y0 > height / 2 && y1 - y0 < TALLEST * height;
  });
  const usual = median(letters.map(([, y0, , y1]) => y1 - y0));
  if (!usual || height > LEAST_LEADING * usual) return words;
  const [tops, feet] = [letters.map(([, y0]) => y0), letters.map(([, , , y1]) => y1)];
  // Most letters are small ones, unless some are no taller: then they are capitals, which reach down to no tails.
  const upper = Math.min(top, Math.max(median(tops)! - usual / 2, Math.min(...tops) - MARGIN * usual));
  const lower = Math.max(bottom, Math.min(median(feet)! + usual / 2, Math.max(...feet) + MARGIN * usual));
  return words.map(([x0, , x1]): Rect => [x0, upper, x1, lower]);
}

function isOnLine([x0, y0, x1, y1]: Rect, line: Rect, height: number): boolean {
  const [tall, wide, middle] = [(y1 - y0) / height, (x1 - x0) / height, (y0 + y1) / 2];
  const isHighEnough = tall >= PIECE.lowest || (tall >= PIECE.lowestSign && wide <= PIECE.widestSign);
  return isHighEnough && tall <= PIECE.highest && wide <= PIECE.widest && middle > line[1] && middle < line[3];
}

/** Pieces from left to right, between which there is no such pause. */
function joined(pieces: Rect[], pause: number): Rect[] {
  const found: Rect[] = [];
  for (const piece of pieces) {
    const last = found.at(-1);
    if (last && piece[0] - last[2] < pause) found[found.length - 1] = union(last, piece);
    else found.push(piece);
  }
  return found;
}

/** The words widened to all the ink that they cover a part of, and how many of them fit it. */
function withInk(words: Rect[], inked: Rect[], height: number): { boxes: Rect[]; share: number } {
  const taken = words.map(([from, , to]) =>
    inked.filter(([x0, , x1]) => Math.min(x1, to) - Math.max(x0, from) > Math.min(COVERED * height, (x1 - x0) / 2)),
  );
  const fits = ([from, , to]: Rect, at: number) => {
    const own = taken[at]!;
    if (!own.length || own.some(part => taken[at - 1]?.includes(part) || taken[at + 1]?.includes(part))) return false;
    const [x0, x1] = [own[0]![0], own.at(-1)![2]];
    return Math.min(x1, to) - Math.max(x0, from) >= ALIKE * (Math.max(x1, to) - Math.min(x0, from));
  };
  return {
    boxes: words.map(([x0, y0, x1, y1], at): Rect => {
      const own = taken[at]!;
      if (!own.length) return [x0, y0, x1, y1];
      return [Math.min(x0, own[0]![0] - FAINT * height), y0, Math.max(x1, own.at(-1)![2] + FAINT * height), y1];
    }),
    share: words.filter(fits).length / words.length,
  };
}

/** The words as they lie when their line begins and ends with the ink that goes on from it. */
function stretchedOver(row: Rect[], words: Rect[], line: Rect, height: number): Rect[] {
  const own = joined(row, height).filter(([x0, , x1]) => x1 > line[0] && x0 < line[2]);
  if (!own.length) return words;
  const [from, to] = [own[0]![0], own.at(-1)![2]];
  const scale = (to - from) / (line[2] - line[0]);
  return words.map(([x0, y0, x1, y1]): Rect => [from + (x0 - line[0]) * scale, y0, from + (x1 - line[0]) * scale, y1]);
}
