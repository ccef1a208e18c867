// The geometry of a page's text lines: where each lies, which character is under a point, what a selection covers.
import type { CSSProperties } from 'react';
import type { TextLine } from '../../../shared/operations/core';
import type { Point } from '../../../shared/pageSpaces';
import { rowPlace, type RowPlace } from '../../../shared/text/tableCells';

/** A line in its own frame: "along" runs with its text from `corner`, "across" from its letters' tops to their feet. */
export interface PlacedLine {
  text: string;
  corner: Point<'shown'>;
  /** A unit vector. */
  direction: Point<'shown'>;
  width: number;
  height: number;
  fontSize: number;
  /** For each UTF-16 unit of the text, how far along its glyph begins and ends in reading order. */
  starts: Float32Array;
  ends: Float32Array;
  row?: RowPlace;
}

/** Of most letters, in whole points: a page has its text in many sizes that hardly differ. */
export function commonFontSize(lines: PlacedLine[]): number {
  const letters = new Map<number, number>();
  for (const { fontSize, text } of lines)
    letters.set(Math.round(fontSize), (letters.get(Math.round(fontSize)) ?? 0) + text.length);
  return [...letters].reduce((most, size) => (size[1] > most[1] ? size : most), [0, 0])[0];
}

/** A line in clearly larger letters than the text. Page numbers and single signs are none. */
export function isHeading({ fontSize, text }: PlacedLine, bodySize: number): boolean {
  return fontSize >= 1.15 * bodySize && /\p{L}{2}/u.test(text);
}

/** A place between two characters; `offset` counts UTF-16 units. */
export interface Caret {
  line: number;
  offset: number;
}
/** A stretch of one line, without `end`. */
export interface LineRange {
  line: number;
  start: number;
  end: number;
}

export function wholeLines(lines: string[]): LineRange[] {
  return lines.flatMap((text, line) => (text ? [{ line, start: 0, end: text.length }] : []));
}

export function placeLine(line: TextLine): PlacedLine {
  const { text, bbox, chars } = line;
  const [dx, dy] = line.direction;
  const isUpright = !chars.length || (Math.abs(dy) < 0.001 && dx > 0) || (!dx && !dy);
  const [ux, uy] = isUpright ? [1, 0] : [dx / Math.hypot(dx, dy), dy / Math.hypot(dx, dy)];
  let [first, top, last, foot] = isUpright ? bbox : [Infinity, Infinity, -Infinity, -Infinity];
  const spans = chars.map(({ quad }) => {
    const along = [0, 2, 4, 6].map(at => quad[at]! * ux + quad[at + 1]! * uy);
    const span = [Math.min(...along), Math.max(...along)] as const;
    if (isUpright) return span;
    const across = [0, 2, 4, 6].map(at => quad[at + 1]! * ux - quad[at]! * uy);
    [first, last] = [Math.min(first, span[0]), Math.max(last, span[1])];
    [top, foot] = [Math.min(top, ...across), Math.max(foot, ...across)];
    return span;
  });

  const starts = new Float32Array(text.length);
  const ends = new Float32Array(text.length);
  let offset = 0;
  chars.forEach(({ c, bidi }, index) => {
    const [low, high] = spans[index]!;
    const isRightToLeft = bidi % 2 === 1;
    starts.fill((isRightToLeft ? high : low) - first, offset, offset + c.length);
    ends.fill((isRightToLeft ? low : high) - first, offset, (offset += c.length));
  });

  const corner: Point<'shown'> = [first * ux - top * uy, first * uy + top * ux];
  return {
    text,
    corner,
    direction: [ux, uy],
    width: last - first,
    height: foot - top,
    fontSize: chars[0]?.size ?? 12,
    starts,
    ends,
    row: rowPlace(line),
  };
}

export function textLineStyle({ corner, direction, width, height, fontSize }: PlacedLine, scale: number): CSSProperties {
  const angle = Math.atan2(direction[1], direction[0]);
  return {
    left: corner[0] * scale,
    top: corner[1] * scale,
    width: width * scale,
    height: height * scale,
    lineHeight: `${height * scale}px`,
    fontSize: fontSize * scale,
    ...(angle ? { rotate: `${angle}rad` } : {}),
  };
}

function inFrameOf({ corner, direction: [ux, uy] }: PlacedLine, [x, y]: Point<'shown'>) {
  const [dx, dy] = [x - corner[0], y - corner[1]];
  return { along: dx * ux + dy * uy, across: dy * ux - dx * uy };
}

function onPage({ corner, direction: [ux, uy] }: PlacedLine, along: number, across: number): Point<'shown'> {
  return [corner[0] + along * ux - across * uy, corner[1] + along * uy + across * ux];
}

const outside = (value: number, from: number, to: number) => Math.max(0, Math.min(from, to) - value, value - Math.max(from, to));

function indexOfLeast(count: number, cost: (index: number) => number): number {
  let best = 0;
  let least = Infinity;
  for (let index = 0; index < count; index++) {
    const value = cost(index);
    if (value < least) [best, least] = [index, value];
  }
  return best;
}

/** What runs across the page, as a watermark does, gives way to text that is no farther off than this: also between two lines. */
export const leeway = ([ux, uy]: Point<'shown'>, fontSize: number) => (Math.abs(ux * uy) * fontSize) / 3;

export const runsAcross = ({ direction: [ux, uy] }: PlacedLine) => Math.abs(ux * uy) > 0.1;

/** The nearest line tells the column; of that column the line level with the point is meant, however short it is. */
function lineAt(lines: PlacedLine[], point: Point<'shown'>, inText: boolean): number {
  const gaps = lines.map(line => {
    const { along, across } = inFrameOf(line, point);
    // The boxes of close lines overlap: then the one whose middle is nearer wins.
    const offMiddle = Math.abs(across - line.height / 2) / 1000;
    return { along: outside(along, 0, line.width), across: outside(across, 0, line.height) + offMiddle };
  });
  const distance = (index: number) => {
    const line = lines[index]!;
    if (inText && runsAcross(line)) return Infinity;
    return Math.hypot(gaps[index]!.along, gaps[index]!.across) + leeway(line.direction, line.fontSize);
  };
  const nearest = lines[indexOfLeast(lines.length, distance)]!;
  const sharesColumn = (line: PlacedLine) => {
    const { along } = inFrameOf(nearest, line.corner);
    const runsAlike = line.direction[0] * nearest.direction[0] + line.direction[1] * nearest.direction[1] > 0.99;
    return line === nearest || (runsAlike && along < nearest.width && along + line.width > 0);
  };
  return indexOfLeast(lines.length, index =>
    sharesColumn(lines[index]!) ? gaps[index]!.across + gaps[index]!.along / 100 : Infinity,
  );
}

const isSecondHalf = (text: string, offset: number) => /[\udc00-\udfff]/.test(text.charAt(offset));

/**
 * The character nearest to a point, and the caret on that side of it on which the point lies. `inText` passes over what runs across
 * the page.
 */
export function hitText(
  lines: PlacedLine[],
  point: Point<'shown'>,
  inText = false,
): { character: Caret; caret: Caret } | undefined {
  if (!lines.length) return undefined;
  const index = lineAt(lines, point, inText);
  const line = lines[index]!;
  const { text, starts, ends, height } = line;
  const { along, across } = inFrameOf(line, point);
  const at = indexOfLeast(text.length, unit => outside(along, starts[unit]!, ends[unit]!));
  const character = { line: index, offset: at };
  // Well above or below the text, the whole line is meant.
  if (outside(across, 0, height) > height) return { character, caret: { line: index, offset: across < 0 ? 0 : text.length } };
  if (!text || Math.abs(along - starts[at]!) <= Math.abs(along - ends[at]!)) return { character, caret: character };
  // Accents and the further letters of a ligature have no width, and stay with their glyph.
  let after = at + 1;
  while (after < text.length && (isSecondHalf(text, after) || starts[after] === ends[after])) after++;
  return { character, caret: { line: index, offset: after } };
}

/** The corners of the boxes over a stretch of a line: several where it changes direction. */
export function boxesOver(line: PlacedLine, start: number, end: number): Point<'shown'>[][] {
  const runs: { from: number; to: number }[] = [];
  const reach = line.height / 2;
  for (let unit = start; unit < Math.min(end, line.text.length); unit++) {
    const from = Math.min(line.starts[unit]!, line.ends[unit]!);
    const to = Math.max(line.starts[unit]!, line.ends[unit]!);
    const run = runs.at(-1);
    if (run && from <= run.to + reach && to >= run.from - reach)
      [run.from, run.to] = [Math.min(run.from, from), Math.max(run.to, to)];
    else runs.push({ from, to });
  }
  return runs.map(({ from, to }) => [
    onPage(line, from, 0),
    onPage(line, to, 0),
    onPage(line, to, line.height),
    onPage(line, from, line.height),
  ]);
}
