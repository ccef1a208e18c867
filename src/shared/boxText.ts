// How the text of a text box is set, so that it stands on the page as it stood while it was typed. Lengths are points, and shares
// of the font size where that is said.
import { unspacedEnds } from './text/unspacedWords';

/** In font sizes. */
export const LINE_HEIGHT = 1.18;
/** From a line's top to its baseline, in font sizes: where a browser puts it, with room above for an accented capital. */
export const BASELINE = 0.9365;
/** Between the border's inner edge and the text. */
export const BOX_PADDING = { side: 3, top: 2 };

const GRAPHEMES = new Intl.Segmenter();

/** Before a word, or after a hyphen or an East Asian letter. */
const BREAKS =
  /(?<=[ \t])(?![ \t])|(?<=[^\s-]-)(?=\p{L})|(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}])/u;

/** Other programs end their lines with a carriage return. A tab is as wide as four blanks. */
export function linesOf(text: string): string[] {
  return text.replaceAll('\t', '    ').split(/\r\n?|\n|\u2028/);
}

/** A word that is wider than the box is cut where it must be. */
export function wrapLine(line: string, fits: (part: string) => boolean): string[] {
  if (fits(line)) return [line.trimEnd()];
  const rows: string[] = [];
  let row = '';
  for (const word of wordsOf(line)) {
    if (row && !fits((row + word).trimEnd())) {
      rows.push(row.trimEnd());
      row = '';
    }
    row += word;
    while (!fits(row.trimEnd())) {
      const letters = Array.from(GRAPHEMES.segment(row), ({ segment }) => segment);
      const count = Math.max(
        1,
        largest(letters.length - 1, candidate => fits(letters.slice(0, candidate).join(''))),
      );
      if (count >= letters.length) break;
      rows.push(letters.slice(0, count).join(''));
      row = letters.slice(count).join('');
    }
  }
  return [...rows, row.trimEnd()];
}

/** Longer ones, as the numbers of shipments, are known as one in several rows. */
const LONGEST_FIGURE = 20;

/** Infinite where a figure would be cut in two: in a row of its own, its first part is another figure. */
export function countRows(text: string, fits: (part: string) => boolean): number {
  const figures = text.match(/\d+(?:[.,'’]\d+)*/g) ?? [];
  return figures.every(figure => figure.length > LONGEST_FIGURE || fits(figure))
    ? linesOf(text).flatMap(line => wrapLine(line, fits)).length
    : Infinity;
}

function wordsOf(line: string): string[] {
  return line.split(BREAKS).flatMap(word => {
    const ends = [0, ...unspacedEnds(word), word.length];
    return ends.slice(1).map((end, index) => word.slice(ends[index], end));
  });
}

/** The largest whole number up to `most` that passes, where all below it pass too; else 0. */
function largest(most: number, passes: (candidate: number) => boolean): number {
  let [low, high] = [0, most];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (passes(middle)) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Of fields and lists, in font sizes. */
export const FIELD_ROW_HEIGHT = 1.15;
export const DESCENT = 0.22;
/** Where the field leaves the font size to the reader. */
export const LARGEST_FITTED = 12;
/** To which a low field may be filled up to its edge, and at which running text can still be read with ease. */
const SMALLEST_COMFORTABLE = 7;
const SMALLEST_FITTED = 4;

/** The largest size, in steps of half a point, at which all rows fit into the field; the smallest when they never do. */
export function fittingSize(height: number, rowsAt: (size: number) => number): number {
  return largestFitted(LARGEST_FITTED, size => heightOfRows(rowsAt(size), size) <= height) ?? SMALLEST_FITTED;
}

/**
 * The same for a field with a font size of its own, which is only left for what can still be read with ease. The end of a longer text
 * stays out of sight.
 */
export function sizeOfRows(asked: number, areSeenAt: (size: number) => boolean): { size: number; areSeen: boolean } {
  const least = Math.min(asked, SMALLEST_COMFORTABLE);
  const size = largestFitted(asked, areSeenAt, least);
  return { size: size ?? least, areSeen: size !== undefined };
}

export function heightOfRows(rows: number, size: number): number {
  return (1 + (rows - 1) * FIELD_ROW_HEIGHT + DESCENT) * size;
}

/** The largest size that fits: `most`, or one of the steps of half a point below. None where that couldn't be read. */
export function largestFitted(
  most: number,
  fits: (size: number) => boolean,
  least: number = SMALLEST_FITTED,
): number | undefined {
  if (fits(most)) return most;
  const sizeAt = (step: number) => least + (step - 1) / 2;
  const step = largest(Math.floor(2 * (most - least)) + 1, candidate => fits(sizeAt(candidate)));
  return step > 0 ? sizeAt(step) : undefined;
}

interface LineFrame {
  height: number;
  border: number;
  /** The border's width where it is drawn, else 0. */
  edge: number;
  /** The size at which the text is as wide as the field, or in a field of cells a letter's cell. */
  widest: number;
}

/** The font size of one line, which a low field doesn't shrink further than it must. */
export function fittingLineSize({ height, border, edge, widest }: LineFrame): number {
  const highest = Math.max(height - 4 * border, Math.min(SMALLEST_COMFORTABLE, height - 4 * edge));
  return Math.max(1, Math.min(LARGEST_FITTED, widest, highest));
}
