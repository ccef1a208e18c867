// Which letters of a page lie between two points, in any writing direction.
import type { TextLine } from '../../../../shared/operations/core';
import type { Point, Quad } from '../../../../shared/pageSpaces';
import { intersects } from '../../../geometry';
import { quadBounds } from '../../../viewer/quadBounds';
import { leeway } from '../../../viewer/text/textLines';
import { rectOf } from '../drawing/shapes';

type Place = Point<'shown'>;
type Span = [from: number, to: number];

/** Extents in the reading frame: `along` the writing direction, and `across` the lines. */
interface Box {
  along: Span;
  across: Span;
}
interface Glyph extends Box {
  c: string;
  order: number;
  rtl: boolean;
}
interface Row {
  across: Span;
  glyphs: Glyph[];
}

export interface SelectedText {
  quads: Quad<'shown'>[];
  text: string;
  count: number;
}

const SAME_DIRECTION = 0.9;
/** In heights of the row. */
const COLUMN_GAP = 1.5;

let lastBuilt: { lines: TextLine[]; direction: Place; rows: Row[] } | undefined;

const dot = (a: Place, b: Place) => a[0] * b[0] + a[1] * b[1];
const middle = ([from, to]: Span) => (from + to) / 2;
const length = ([from, to]: Span) => to - from;
const overlap = (a: Span, b: Span) => Math.min(a[1], b[1]) - Math.max(a[0], b[0]);
const distanceTo = ([from, to]: Span, value: number) => Math.max(from - value, value - to, 0);
const normalOf = ([x, y]: Place): Place => [-y, x];

function union(spans: Span[]): Span {
  const whole: Span = [Infinity, -Infinity];
  for (const span of spans) {
    whole[0] = Math.min(whole[0], span[0]);
    whole[1] = Math.max(whole[1], span[1]);
  }
  return whole;
}

function unit([x, y]: Place): Place {
  const size = Math.hypot(x, y) || 1;
  return [x / size, y / size];
}

/** The earlier one of equals. */
function nearest<T>(candidates: T[], distance: (candidate: T) => number): T {
  const distances = candidates.map(distance);
  return candidates[distances.indexOf(Math.min(...distances))]!;
}

function distanceToLine(line: TextLine, point: Place): number {
  const along = unit(line.direction);
  const [before, beside] = [along, normalOf(along)].map(axis => distanceTo(lineExtent(line, axis), dot(point, axis)));
  return Math.hypot(before!, beside!);
}

const lineNear = (lines: TextLine[], point: Place) => nearest(lines, line => distanceToLine(line, point));

function directionAt(lines: TextLine[], point: Place): Place {
  const line = nearest(lines, line => distanceToLine(line, point) + leeway(unit(line.direction), line.chars[0]!.size));
  return unit(line.direction);
}

function extent(quad: Quad<'shown'>, axis: Place): Span {
  const corner = (at: number) => quad[at]! * axis[0] + quad[at + 1]! * axis[1];
  return [Math.min(corner(0), corner(2), corner(4), corner(6)), Math.max(corner(0), corner(2), corner(4), corner(6))];
}

/** The upright box of a slanted line, such as a watermark, may be half of the page: there, the letters count. */
function lineExtent({ bbox: [x0, y0, x1, y1], chars, direction: [x, y] }: TextLine, axis: Place): Span {
  if (x && y) return union(chars.map(({ quad }) => extent(quad, axis)));
  return extent([x0, y0, x1, y0, x0, y1, x1, y1], axis);
}

/** A drag that begins and ends in one column leaves out the lines beside that column. */
function linesInColumn(lines: TextLine[], direction: Place, from: Place, to: Place): TextLine[] {
  const ends = [from, to].map(point => lineExtent(lineNear(lines, point), direction)) as [Span, Span];
  if (overlap(...ends) <= 0) return lines;
  const column = union(ends);
  return lines.filter(line => overlap(lineExtent(line, direction), column) > 0);
}

function buildRows(lines: TextLine[], direction: Place): Row[] {
  const normal = normalOf(direction);
  const glyphs = lines
    .flatMap(line => line.chars)
    .map(({ c, quad, bidi }, order): Glyph => ({
      c,
      order,
      rtl: bidi % 2 === 1,
      along: extent(quad, direction),
      across: extent(quad, normal),
    }));
  const rows: Row[] = [];
  for (const glyph of glyphs.sort((a, b) => middle(a.across) - middle(b.across))) {
    const row = rows.find(({ across }) => across[1] > glyph.across[0] && sharesRow(across, glyph.across));
    if (row) {
      row.across = union([row.across, glyph.across]);
      row.glyphs.push(glyph);
    } else rows.push({ across: glyph.across, glyphs: [glyph] });
  }
  for (const row of rows) row.glyphs.sort((a, b) => middle(a.along) - middle(b.along));
  return rows.sort((a, b) => middle(a.across) - middle(b.across));
}

/** A drag asks for the same rows at every move. */
function rowsOf(lines: TextLine[], direction: Place): Row[] {
  const isSame = <T>(a: T[], b: T[]) => a.length === b.length && a.every((entry, index) => entry === b[index]);
  if (!lastBuilt || !isSame(lastBuilt.lines, lines) || !isSame(lastBuilt.direction, direction))
    lastBuilt = { lines, direction, rows: buildRows(lines, direction) };
  return lastBuilt.rows;
}

function sharesRow(row: Span, glyph: Span): boolean {
  const isInside = row[0] < middle(glyph) && middle(glyph) < row[1];
  return isInside || overlap(row, glyph) > Math.min(length(row) || 1, length(glyph) || 1) / 2;
}

function isRightToLeft({ glyphs }: Row): boolean {
  const letters = glyphs.filter(glyph => glyph.c.trim());
  return letters.filter(glyph => glyph.rtl).length > letters.length / 2;
}

/** What is chosen of a row, given the ends of the drag that lie in it. */
function chosenSpan(row: Row, start?: number, end?: number): Span {
  if (start !== undefined && end !== undefined) return [Math.min(start, end), Math.max(start, end)];
  if (start === undefined && end === undefined) return [-Infinity, Infinity];
  return isRightToLeft(row) ? [end ?? -Infinity, start ?? Infinity] : [start ?? -Infinity, end ?? Infinity];
}

function runsOf({ glyphs, across }: Row): Glyph[][] {
  const runs: Glyph[][] = [];
  for (const [index, glyph] of glyphs.entries()) {
    const before = glyphs[index - 1];
    if (before && glyph.along[0] - before.along[1] < COLUMN_GAP * length(across)) runs.at(-1)!.push(glyph);
    else runs.push([glyph]);
  }
  return runs;
}

function boxOf(run: Glyph[]): Box {
  return { along: union(run.map(glyph => glyph.along)), across: union(run.map(glyph => glyph.across)) };
}

function quadOf({ along: [u0, u1], across: [v0, v1] }: Box, [x, y]: Place): Quad<'shown'> {
  const corner = (u: number, v: number): [number, number] => [u * x - v * y, u * y + v * x];
  return [...corner(u0, v0), ...corner(u1, v0), ...corner(u0, v1), ...corner(u1, v1)];
}

function textOf({ glyphs }: Row): string {
  const inTextOrder = glyphs.toSorted((a, b) => a.order - b.order);
  return inTextOrder
    .map(glyph => glyph.c)
    .join('')
    .replace(/\s+/g, ' ')
    .trim();
}

/**
 * Whether a drag is meant for words, and not for a picture or a chart: it touches a letter, or is thinner than the line that it
 * begins or ends beside.
 */
export function isForWords(lines: TextLine[], from: Place, to: Place): boolean {
  const written = lines.filter(line => line.text.trim());
  const box = rectOf(from, to);
  const isTouched = ({ c, quad }: TextLine['chars'][number]) => c.trim() !== '' && intersects(box, quadBounds(quad));
  const thickness = Math.min(box[2] - box[0], box[3] - box[1]);
  return written.some(
    line =>
      line.chars.some(isTouched) || [from, to].some(end => Math.max(thickness, distanceToLine(line, end)) < line.chars[0]!.size),
  );
}

export function selectText(lines: TextLine[], from: Place, to: Place): SelectedText {
  const nothing = { quads: [], text: '', count: 0 };
  const written = lines.filter(line => line.chars.length > 0);
  if (written.length === 0) return nothing;
  const direction = directionAt(written, from);
  const parallel = written.filter(line => dot(unit(line.direction), direction) >= SAME_DIRECTION);
  if (parallel.length === 0) return nothing;
  const rows = rowsOf(linesInColumn(parallel, direction, from, to), direction);

  const endAt = (point: Place) => ({
    along: dot(point, direction),
    row: rows.indexOf(nearest(rows, row => distanceTo(row.across, dot(point, normalOf(direction))))),
  });
  const [pressed, reached] = [endAt(from), endAt(to)];
  const [first, last] = reached.row < pressed.row ? [reached, pressed] : [pressed, reached];
  const chosen = rows.slice(first.row, last.row + 1).map((row, index, all) => {
    const span = chosenSpan(row, index === 0 ? first.along : undefined, index === all.length - 1 ? last.along : undefined);
    return { ...row, glyphs: row.glyphs.filter(glyph => distanceTo(span, middle(glyph.along)) === 0) };
  });
  return {
    quads: chosen.flatMap(runsOf).map(run => quadOf(boxOf(run), direction)),
    text: chosen.map(textOf).filter(Boolean).join('\n'),
    count: chosen.reduce((sum, row) => sum + row.glyphs.length, 0),
  };
}

/**
 * For a highlighter. Some fonts' letters have higher boxes than their lines have room, and what two lines share would be marked
 * twice, and darker: each gets its half.
 */
export function keptApart(quads: Quad<'shown'>[]): Quad<'shown'>[] {
  const [x0, y0, x1, y1] = quads[0] ?? [0, 0, 1, 0];
  const direction = unit([x1 - x0, y1 - y0]);
  const boxes = quads.map((quad): Box => ({ along: extent(quad, direction), across: extent(quad, normalOf(direction)) }));
  for (const upper of boxes) {
    for (const lower of boxes) {
      const isBelow = middle(lower.across) > middle(upper.across) && !sharesRow(upper.across, lower.across);
      if (!isBelow || overlap(upper.across, lower.across) <= 0 || overlap(upper.along, lower.along) <= 0) continue;
      const seam = (upper.across[1] + lower.across[0]) / 2;
      upper.across = [upper.across[0], seam];
      lower.across = [seam, lower.across[1]];
    }
  }
  return boxes.map(box => quadOf(box, direction));
}
