// Chinese and Japanese may be set from the top down. Most programs draw each upright letter by itself then, and MuPDF makes a line of
// every one. They are one line that runs down, with the digits and Latin words between them.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { extentOf, type Span } from '../places/linePlaces';

type Direction = TextLine['direction'];
type Point = TextChar['origin'];

const EAST_ASIAN = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{sc=Hangul}\uff01-\uffee]/u;
/** Shares of the letters' size. Two or three digits may stand side by side. */
const WIDEST_LETTER = 1.2;
const SAME_AXIS = 0.3;
/** Punctuation may be drawn into half of the letter before it. Further apart, letters are the rows of a table. */
const [DEEPEST_OVERLAP, WIDEST_GAP] = [0.6, 0.35];
const LIKE_SIZE = 1.3;
/** Of letters that fill a square, above the line on which they stand. */
const ASCENT = 0.88;

export function withVerticalLines(blocks: TextLine[][]): TextLine[][] {
  if (!blocks.some(lines => lines.some(isUprightLetter))) return blocks;
  const joined = blocks.map((): TextLine[] => []);
  let column: TextLine[] = [];
  let down: Direction | undefined;
  let home = 0;
  const close = () => {
    const isVertical = down && column.some(line => isUprightLetter(line) && !areAlike(line.direction, down!));
    joined[home]!.push(...(isVertical ? [oneColumn(column, down!)] : column));
    column = [];
    down = undefined;
  };
  blocks.forEach((lines, block) => {
    for (const line of lines) {
      const last = column.at(-1);
      const next = last && (down ? [down] : [clockwise(last.direction), last.direction]).find(way => goesOn(last, line, way));
      if (!next) {
        close();
        home = block;
      }
      down = next;
      column.push(line);
    }
  });
  close();
  return joined;
}

const clockwise = ([dx, dy]: Direction): Direction => [-dy, dx];
const areAlike = ([ax, ay]: Direction, [bx, by]: Direction) => ax * bx + ay * by > 0.999;

const isUprightLetter = (line: TextLine) => EAST_ASIAN.test(line.text) && isNarrow(line);

function isNarrow({ chars, direction }: TextLine): boolean {
  const { from, to } = extentAlong(chars, direction);
  return to - from < WIDEST_LETTER * chars[0]!.size;
}

function extentAlong(chars: TextChar[], [dx, dy]: Direction): Span {
  const places = chars.flatMap(({ quad }) => [0, 2, 4, 6].map(at => quad[at]! * dx + quad[at + 1]! * dy));
  return { from: Math.min(...places), to: Math.max(...places) };
}

function goesOn(before: TextLine, after: TextLine, down: Direction): boolean {
  const [a, b] = [before, after].map(line => charsRunning(line, down));
  if (!a || !b) return false;
  const [size, other] = [a[0]!.size, b[0]!.size];
  if (Math.max(size, other) > LIKE_SIZE * Math.min(size, other)) return false;
  const gap = extentAlong(b, down).from - extentAlong(a, down).to;
  const [axis, otherAxis] = [a, b].map(chars => extentAlong(chars, clockwise(down))).map(({ from, to }) => (from + to) / 2);
  return gap > -DEEPEST_OVERLAP * size && gap < WIDEST_GAP * size && Math.abs(axis! - otherAxis!) < SAME_AXIS * size;
}

/** The letters of a line that runs in direction `down`, or stands upright in one. */
function charsRunning(line: TextLine, down: Direction): TextChar[] | undefined {
  if (!line.chars.length) return undefined;
  if (areAlike(line.direction, down)) return line.chars;
  if (!areAlike(clockwise(line.direction), down) || !isNarrow(line)) return undefined;
  return lyingDown(line.chars, down);
}

/**
 * Upright letters with the boxes that they would have on their side, their foot at the left. Digits beside each other share theirs:
 * a mark over one covers them all. A font's own height may be more than its letters'.
 */
function lyingDown(chars: TextChar[], [dx, dy]: Direction): TextChar[] {
  const [first, last] = [chars[0]!, chars.at(-1)!];
  const left: Point = [first.quad[4], first.quad[5]];
  const right: Point = [last.quad[6], last.quad[7]];
  const baseline = first.origin[0] * dx + first.origin[1] * dy;
  const corner = ([x, y]: Point, place: number): Point => {
    const step = baseline + place * first.size - (x * dx + y * dy);
    return [x + step * dx, y + step * dy];
  };
  const [top, bottom] = [-ASCENT, 1 - ASCENT];
  const foot = corner(left, top);
  const head = corner(right, top);
  const origin = [0, 1].map(axis => foot[axis]! + (1 - ASCENT) * (head[axis]! - foot[axis]!)) as Point;
  const quad = [head, corner(right, bottom), foot, corner(left, bottom)].flat() as TextChar['quad'];
  return chars.map(char => ({ ...char, origin, quad }));
}

function oneColumn(lines: TextLine[], down: Direction): TextLine {
  const chars = lines.flatMap(line => charsRunning(line, down)!);
  return { text: chars.map(({ c }) => c).join(''), bbox: extentOf(chars), direction: down, chars };
}
