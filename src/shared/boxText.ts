// How the text of a text box is set, so that it stands on the page as it stood while it was typed. Lengths are points, and shares
// of the font size where that is said.
import { unspacedEnds } from './text/unspacedWords';

/** In font sizes. */
export const LINE_HEIGHT = 1.18;
/** From a line's top to its baseline, in font sizes: where a browser puts it, with room above for an accented capital. */
export const BASELINE = 0.9365;
/** From the baseline to where letters end, in font sizes. */
export const DESCENT = 0.22;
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

function wordsOf(line: string): string[] {
  return line.split(BREAKS).flatMap(word => {
    const ends = [0, ...unspacedEnds(word), word.length];
    return ends.slice(1).map((end, index) => word.slice(ends[index], end));
  });
}

/** The largest whole number up to `most` that passes, where all below it pass too; else 0. */
export function largest(most: number, passes: (candidate: number) => boolean): number {
  let [low, high] = [0, most];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (passes(middle)) low = middle;
    else high = middle - 1;
  }
  return low;
}
