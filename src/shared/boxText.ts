// How the text of a text box is set, so that it stands on the page as it stood while it was typed. Lengths are points, and shares
// of the font size where that is said.

/** In font sizes. */
export const LINE_HEIGHT = 1.18;
/** From a line's top to its baseline, in font sizes: where a browser puts it, with room above for an accented capital. */
export const BASELINE = 0.9365;
/** Between the border's inner edge and the text. */
export const BOX_PADDING = { side: 3, top: 2 };

/** Before a word, or after a hyphen or an East Asian letter. */
const BREAKS =
  /(?<=[ \t])(?![ \t])|(?<=[^\s-]-)(?=\p{L})|(?<=[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}])/u;

/** Other programs end their lines with a carriage return. A tab is as wide as four blanks. */
export function linesOf(text: string): string[] {
  return text.replaceAll('\t', '    ').split(/\r\n?|\n|\u2028/);
}

/** A word that is wider than the box is cut where it must be. */
export function wrapLine(line: string, fits: (part: string) => boolean): string[] {
  const rows: string[] = [];
  let row = '';
  for (const word of line.split(BREAKS)) {
    if (row && !fits((row + word).trimEnd())) {
      rows.push(row.trimEnd());
      row = '';
    }
    row += word;
    while (!fits(row.trimEnd())) {
      const letters = [...row];
      let count = letters.length - 1;
      while (count > 1 && !fits(letters.slice(0, count).join(''))) count--;
      if (count < 1) break;
      rows.push(letters.slice(0, count).join(''));
      row = letters.slice(count).join('');
    }
  }
  return [...rows, row.trimEnd()];
}

/** Of fields and lists, in font sizes. */
export const FIELD_ROW_HEIGHT = 1.15;
export const DESCENT = 0.22;
/** The font size of several lines where the field leaves it to the reader. */
export const LARGEST_FITTED = 12;
const SMALLEST_FITTED = 4;

/** The largest size at which all rows fit into the field; the smallest when they never do. */
export function fittingSize(height: number, rowsAt: (size: number) => number): number {
  const heightOf = (rows: number) => 1 + (rows - 1) * FIELD_ROW_HEIGHT + DESCENT;
  for (let size = LARGEST_FITTED; size > SMALLEST_FITTED; size -= 0.5) if (heightOf(rowsAt(size)) * size <= height) return size;
  return SMALLEST_FITTED;
}
