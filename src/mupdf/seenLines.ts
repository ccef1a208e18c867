// MuPDF ends a line, and puts a blank, by shares of the size that a font states. Here both follow from what is seen, for all that
// read a page's text alike.
import { continuesLine, gapsBefore } from '../shared/text/wordGaps';
import type { PlacedLetter } from '../shared/text/placedLetters';
import type { TextLine } from '../shared/operations/core';
import { blankBetween, extentOf, placed, spanOf } from './linePlaces';

/** Joins the pieces of lines that are listed one after the other. A line that `isApart` stays as it is. */
export function joinPieces(blocks: TextLine[][], isApart: (line: TextLine) => boolean): TextLine[][] {
  let last: { pieces: TextLine[]; end: PlacedLetter } | undefined;
  const joined = blocks.map(lines => {
    const rows: TextLine[][] = [];
    for (const line of lines) {
      const ends = isApart(line) ? undefined : endsOf(line);
      const widest = () => Math.max(...[...last!.pieces, line].map(widestBlank));
      if (last && ends && runsAlike(last.pieces[0]!, line) && continuesLine(last.end, ends.start, widest)) {
        last.pieces.push(line);
        last.end = ends.end;
        continue;
      }
      const pieces = [line];
      rows.push(pieces);
      last = ends && { pieces, end: ends.end };
    }
    return rows;
  });
  return joined.map(rows => rows.map(pieces => (pieces.length > 1 ? oneLine(pieces) : pieces[0]!)));
}

function oneLine(pieces: TextLine[]): TextLine {
  const chars = pieces.flatMap(piece => piece.chars);
  return { ...pieces[0]!, text: pieces.map(({ text }) => text).join(''), chars, bbox: extentOf(chars) };
}

function widestBlank({ chars, direction }: TextLine): number {
  const spans = chars.filter(({ c }) => c.trim()).map(({ quad }) => spanOf(quad, direction));
  return spans.reduce((widest, { from }, at) => (at ? Math.max(widest, from - spans[at - 1]!.to) : 0), 0);
}

const runsAlike = (a: TextLine, b: TextLine) => a.direction[0] * b.direction[0] + a.direction[1] * b.direction[1] > 0.999;

/** Its first and last letter, on the baseline of its largest ones: a raised note at its end doesn't raise the line. */
function endsOf({ chars, direction }: TextLine): { start: PlacedLetter; end: PlacedLetter } | undefined {
  if (!chars.length) return undefined;
  const largest = chars.reduce((best, char) => (char.size > best.size ? char : best));
  const { baseline, size } = placed(largest, direction);
  return {
    start: { ...placed(chars[0]!, direction), baseline, size },
    end: { ...placed(chars.at(-1)!, direction), baseline, size },
  };
}

export function withSeenBlanks(line: TextLine): TextLine {
  const gaps = gapsBefore(line.chars.map(char => placed(char, line.direction)));
  if (gaps.every(gap => gap === 'none')) return line;
  const chars = line.chars.flatMap((char, at) =>
    gaps[at] === 'none' ? char : [blankBetween(line.chars[at - 1]!, char, gaps[at]!), char],
  );
  return { ...line, text: chars.map(({ c }) => c).join(''), chars };
}
