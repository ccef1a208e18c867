// MuPDF ends a line, and puts a blank, by shares of the size that a font states. Here both follow from what is seen, for all that
// read a page's text alike.
import { continuesLine, gapsBefore, sharesBaseline } from '../../../shared/text/wordGaps';
import type { PlacedLetter } from '../../../shared/text/placedLetters';
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { blankBetween, extentOf, placed, spanOf, type Span } from '../places/linePlaces';

/** As the blanks of one line are. */
const ABOUT_AS_WIDE = 1.15;
/** Of the letters' size: how far apart those of one word stand at most. */
const TOUCHING = 0.15;

/** What is one line so far, with the block in which it began. */
interface Piece {
  block: number;
  lines: TextLine[];
  /** None for a line that stays as it is. */
  ends?: { start: PlacedLetter; end: PlacedLetter };
}

/** Joins the pieces of lines that are listed one after the other. A line that `isApart` stays as it is. */
export function joinPieces(blocks: TextLine[][], isApart: (line: TextLine) => boolean): TextLine[][] {
  const pieces = withGapsFilled(blocks.flatMap((lines, block) => lines.map(line => pieceOf(block, line, isApart(line)))));
  const joined = blocks.map((): TextLine[] => []);
  for (const { block, lines } of joinStretched(rowsOf(pieces).map(onePiece))) joined[block]!.push(oneLine(lines));
  return joined;
}

const pieceOf = (block: number, line: TextLine, isApart = false): Piece => ({
  block,
  lines: [line],
  ends: isApart ? undefined : endsOf(line),
});

/**
 * Where another font has some letters of a line, such as an umlaut or a full stop, office programs draw them after the others: they
 * fill its gaps. Drawing programs do so with the beginning of a number.
 */
function withGapsFilled(pieces: Piece[]): Piece[] {
  const filled: Piece[] = [];
  for (let start = 0, end; start < pieces.length; start = end) {
    const { ends } = pieces[start]!;
    for (end = start + 1; ends && end < pieces.length && isOnRow(pieces[end]!, pieces[start]!); end++);
    filled.push(...rowWithGapsFilled(pieces.slice(start, end)));
  }
  return filled;
}

const isOnRow = (a: Piece, b: Piece) =>
  a.ends !== undefined && sharesBaseline(a.ends.start, b.ends!.start) && runsAlike(a.lines[0]!, b.lines[0]!);

function rowWithGapsFilled(row: Piece[]): Piece[] {
  const isInOrder = row.every((piece, at) => !at || piece.ends!.start.start >= row[at - 1]!.ends!.start.start);
  const isWhole = row.every((piece, at) => !at || piece.ends!.start.start >= row[at - 1]!.ends!.end.end);
  if (isInOrder && isWhole) return row;
  const spansIn = ({ lines: [line] }: Piece) => line!.chars.map(({ quad }) => spanOf(quad, line!.direction));
  const inRow = new Map(row.map(piece => [piece, spansIn(piece)]));
  let placed = row;
  for (const piece of row.toSorted((a, b) => b.ends!.start.start - a.ends!.start.start)) {
    const { start, end } = piece.ends!;
    const near = TOUCHING * start.size;
    const isBeside = ({ from, to }: Span) => to < start.start + near || from > end.end - near;
    // Most lie over others: a field's long value may have thousands of pieces.
    if (row.some(other => other !== piece && !inRow.get(other)!.every(isBeside))) continue;
    const others = placed.filter(other => other !== piece);
    const spans = others.map(spansIn);
    const all = spans.flat();
    if (!all.every(isBeside)) continue;
    const host = spans.findIndex(letters => letters.some(({ from }) => Math.abs(from - end.end) < near));
    if (host < 0) continue;
    const at = spans[host]!.findIndex(({ from }) => Math.abs(from - end.end) < near);
    if (at && !all.some(({ to }) => Math.abs(to - start.start) < near)) continue;
    const { block, lines } = others[host]!;
    const [before, after] = [lines[0]!.chars.slice(0, at), lines[0]!.chars.slice(at)].map(chars => partOf(lines[0]!, chars));
    const parts = at
      ? [pieceOf(block, before!), { ...piece, block }, pieceOf(block, after!)]
      : [{ ...piece, block }, others[host]!];
    placed = others.toSpliced(host, 1, ...parts);
  }
  return placed;
}

const partOf = (line: TextLine, chars: TextChar[]): TextLine => ({
  ...line,
  text: chars.map(({ c }) => c).join(''),
  chars,
  bbox: extentOf(chars),
});

/** Where a line is stretched to its column, blanks are as wide as the gaps of a table. But its neighbours run on through them. */
function joinStretched(pieces: Piece[]): Piece[] {
  const rows = rowsOf(pieces, true);
  return rows.flatMap((row, at) => (row.length > 1 && isStretched(row, [rows[at - 1], rows[at + 1]]) ? onePiece(row) : row));
}

function isStretched(row: Piece[], neighbours: (Piece[] | undefined)[]): boolean {
  const spans = spansOf(row);
  const gaps = spans.slice(1).map(({ from }, before) => ({ from: spans[before]!.to, to: from }));
  let widestCrossed = 0;
  for (const neighbour of neighbours) {
    if (!neighbour?.[0]?.ends || !runsAlike(neighbour[0].lines[0]!, row[0]!.lines[0]!)) continue;
    const isRestOfRow = sharesBaseline(neighbour[0].ends.start, row[0]!.ends!.start);
    const others = spansOf(neighbour);
    const within = gaps.filter(({ from, to }) => others[0]!.from < from && others.at(-1)!.to > to);
    const crossed = within.filter(gap => others.some(({ from, to }) => from < gap.from && to > gap.to));
    if (isRestOfRow || (within.length && !crossed.length)) return false;
    widestCrossed = Math.max(widestCrossed, ...crossed.map(widthOf));
  }
  return gaps.every(gap => widthOf(gap) < ABOUT_AS_WIDE * widestCrossed);
}

const spansOf = (row: Piece[]) => row.map(({ ends }) => ({ from: ends!.start.start, to: ends!.end.end }));
const widthOf = ({ from, to }: Span) => to - from;

function rowsOf(pieces: Piece[], areStretched = false): Piece[][] {
  const rows: Piece[][] = [];
  for (const piece of pieces) {
    const last = rows.at(-1)?.at(-1);
    const goesOn = last?.ends && piece.ends && runsAlike(last.lines[0]!, piece.lines[0]!);
    if (goesOn && continuesLine(last.ends!.end, piece.ends!.start, areStretched)) rows.at(-1)!.push(piece);
    else rows.push([piece]);
  }
  return rows;
}

function onePiece(row: Piece[]): Piece {
  const [first] = row as [Piece];
  if (row.length === 1) return first;
  return { ...first, lines: row.flatMap(({ lines }) => lines), ends: { start: first.ends!.start, end: row.at(-1)!.ends!.end } };
}

function oneLine(pieces: TextLine[]): TextLine {
  if (pieces.length === 1) return pieces[0]!;
  const chars = pieces.flatMap(piece => piece.chars);
  return { ...pieces[0]!, text: pieces.map(({ text }) => text).join(''), chars, bbox: extentOf(chars) };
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
