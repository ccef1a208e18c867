// Lines whose letters, order and blanks the page's content tells better than MuPDF. Of those, MuPDF only tells what shows, and how
// high the letters stand.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { blankBetween, extentOf } from '../places/linePlaces';
import { RIGHT_TO_LEFT } from './readFromSight';
import { finderOf, type PlacedChar, type SeenLetter } from '../letters/seenLetters';

/** Those of one line, in reading order. A blank without a glyph is a gap that reads as one. */
export interface SeenLine {
  letters: SeenLetter[];
  /** Its letters, order and blanks are right as they are. */
  isWhole: boolean;
}

/** Shares of the letters' size. */
const SAME_PLACE = 0.1;
const BESIDE_LINE = 0.3;
const [ASCENT, DESCENT] = [0.6, 0.3];
/** Between the letters of one line. What lies there and differs more is another text, such as a watermark. */
const LIKE_SIZE = 1.5;
/** In points. */
const BAND_HEIGHT = 16;
const FOLLOWS_LETTER = /^[\p{M}\u200c\u200d\s]/u;

type Direction = TextLine['direction'];

interface PlacedLine {
  line: TextLine;
  /** Along and across the line: where MuPDF's own letters are left out. */
  from: number;
  to: number;
  top: number;
  bottom: number;
  sizes: [least: number, most: number];
}

/**
 * `drawn` holds all letters of the page without regard to what the file says of them, and `seen` all of its lines. One that is whole
 * takes the place of MuPDF's own letters there. Without such, it comes last if it `isWanted`.
 */
export function withWholeLines(
  blocks: TextLine[][],
  drawn: TextLine[],
  seen: SeenLine[],
  isWanted: (bbox: TextLine['bbox']) => boolean,
): TextLine[][] {
  const find = finderOf(drawn);
  const placed = seen.filter(({ isWhole }) => isWhole).flatMap(({ letters }) => placedLine(letters, find) ?? []);
  if (!placed.length) return blocks;
  const others = placesOf(
    seen.filter(({ isWhole }) => !isWhole).flatMap(({ letters }) => letters),
    find,
  );
  const findLine = lineFinder(placed);
  const lineAt: typeof findLine = (char, direction) => (others.has(String(char.origin)) ? undefined : findLine(char, direction));
  const listed = new Set<PlacedLine>();
  const replaced = blocks.map(lines => lines.flatMap(line => partsOf(line, lineAt, listed)));
  const further = placed.filter(one => !listed.has(one) && isWanted(one.line.bbox)).map(({ line }) => line);
  return further.length ? [...replaced, further] : replaced;
}

/** Where MuPDF has the letters of other lines. What is stamped or filled in over a line in these scripts is no part of it. */
function placesOf(letters: SeenLetter[], find: ReturnType<typeof finderOf>): Set<string> {
  const found = letters.flatMap(({ text, glyphs }) =>
    glyphs.flatMap(({ origin }) => find(origin, SAME_PLACE, ({ char }) => text.includes(char.c)) ?? []),
  );
  return new Set(found.map(({ char }) => String(char.origin)));
}

/** Nothing for a line that doesn't show. */
function placedLine(letters: SeenLetter[], find: ReturnType<typeof finderOf>): PlacedLine | undefined {
  const chars: TextChar[] = [];
  const found: PlacedChar[] = [];
  const places: TextChar['origin'][] = [];
  let last: PlacedChar | undefined;
  let isAfterGap = false;
  for (const { text, glyphs, end } of letters) {
    if (!glyphs.length) isAfterGap = true;
    if (!glyphs.length || !text) continue;
    const near = glyphs.map(({ origin }) => find(origin, SAME_PLACE)).find(Boolean);
    // MuPDF moves marks away from their places.
    last = near ?? (FOLLOWS_LETTER.test(text) ? last : undefined);
    if (!last) continue;
    found.push(last);
    places.push(...glyphs.map(({ origin }) => origin));
    const char = charOn(last, text, glyphs[0]!.origin, end);
    const before = chars.at(-1);
    if (isAfterGap && before) {
      const isTurned = along(char.origin, last.direction) < along(before.origin, last.direction);
      chars.push(isTurned ? blankBetween(char, before, 'blank') : blankBetween(before, char, 'blank'));
    }
    chars.push(char);
    isAfterGap = false;
  }
  if (!found.length) return undefined;
  const { direction } = found[0]!;
  const sizes = found.map(({ char }) => char.size);
  const room = BESIDE_LINE * Math.max(...sizes);
  const near = SAME_PLACE * Math.max(...sizes);
  const alongs = chars.flatMap(({ quad }) => [4, 6].map(at => along([quad[at]!, quad[at + 1]!], direction)));
  const heights = places.map(place => across(place, direction));
  const isTurned = chars.some(({ c }) => RIGHT_TO_LEFT.test(c));
  return {
    line: lineOf(isTurned ? withLevels(ofOneHeight(chars, heights, direction)) : chars, direction),
    from: least(alongs) - near,
    to: most(alongs) + near,
    top: least(heights) - room,
    bottom: most(heights) + room,
    sizes: [least(sizes) / LIKE_SIZE, most(sizes) * LIKE_SIZE],
  };
}

function lineOf(chars: TextChar[], direction: Direction): TextLine {
  return { text: chars.map(({ c }) => c).join(''), bbox: extentOf(chars), direction, chars, isWhole: true };
}

/** The letters of Nastaliq climb. Boxes at their own heights would make a slanted mark, which leaves their tips. */
function ofOneHeight(chars: TextChar[], heights: number[], direction: Direction): TextChar[] {
  const lowest = chars.reduce((a, b) => (across(b.origin, direction) > across(a.origin, direction) ? b : a));
  const [above, below] = [0, 4].map(at => across([lowest.quad[at]!, lowest.quad[at + 1]!], direction)) as [number, number];
  const top = Math.min(above, least(heights) - ASCENT * lowest.size);
  const bottom = Math.max(below, most(heights) + DESCENT * lowest.size);
  const corner = (quad: TextChar['quad'], at: number, height: number) => {
    const place = along([quad[at]!, quad[at + 1]!], direction);
    return [place * direction[0] - height * direction[1], place * direction[1] + height * direction[0]] as const;
  };
  return chars.map(char => {
    const { quad } = char;
    const corners = [corner(quad, 0, top), corner(quad, 2, top), corner(quad, 4, bottom), corner(quad, 6, bottom)];
    return { ...char, quad: corners.flat() as TextChar['quad'] };
  });
}

/** In a line that reads from the right, names in other letters and numbers still run from the left. */
function withLevels(chars: TextChar[]): TextChar[] {
  const runsOn = ({ c }: TextChar) => /[\p{L}\p{N}]/u.test(c) && !RIGHT_TO_LEFT.test(c);
  return chars.map((char, at) => {
    const [before, after] = [chars[at - 1], chars[at + 1]];
    const isBetween = before && after && runsOn(before) && runsOn(after) && (char.c !== ' ' || !/\p{N}/u.test(after.c));
    return { ...char, bidi: runsOn(char) || (!RIGHT_TO_LEFT.test(char.c) && isBetween) ? 2 : 1 };
  });
}

const least = (values: number[]) => values.reduce((a, b) => Math.min(a, b));
const most = (values: number[]) => values.reduce((a, b) => Math.max(a, b));
const along = ([x, y]: TextChar['origin'], [dx, dy]: Direction) => x * dx + y * dy;
const across = ([x, y]: TextChar['origin'], [dx, dy]: Direction) => y * dx - x * dy;

/** As high as MuPDF's letter, and as wide as the content tells. */
function charOn({ char, direction }: PlacedChar, text: string, start: TextChar['origin'], end: TextChar['origin']): TextChar {
  const [from, to] = [start, end].map(place => along(place, direction)) as [number, number];
  const moved = (at: number, target: number) => {
    const corner: TextChar['origin'] = [char.quad[at]!, char.quad[at + 1]!];
    const distance = target - along(corner, direction);
    return [corner[0] + distance * direction[0], corner[1] + distance * direction[1]] as const;
  };
  const quad = [...moved(0, from), ...moved(2, to), ...moved(4, from), ...moved(6, to)] as TextChar['quad'];
  return { ...char, c: text, origin: start, quad, bidi: 0 };
}

/** By bands of their boxes, so that a letter meets only the lines at its height. */
function lineFinder(placed: PlacedLine[]) {
  const bands = new Map<number, PlacedLine[]>();
  for (const one of placed) {
    const { bbox } = one.line;
    const room = one.bottom - one.top;
    for (let band = bandOf(bbox[1] - room); band <= bandOf(bbox[3] + room); band++) {
      const others = bands.get(band);
      if (others) others.push(one);
      else bands.set(band, [one]);
    }
  }
  return ({ origin, size }: TextChar, direction: Direction): PlacedLine | undefined =>
    bands.get(bandOf(origin[1]))?.find(({ line, from, to, top, bottom, sizes }) => {
      if (direction[0] * line.direction[0] + direction[1] * line.direction[1] < 0.999) return false;
      const [x, y] = [along(origin, line.direction), across(origin, line.direction)];
      return from <= x && x <= to && top <= y && y <= bottom && sizes[0] <= size && size <= sizes[1];
    });
}

const bandOf = (y: number) => Math.floor(y / BAND_HEIGHT);

/** A line of MuPDF's, with other lines in place of the letters that these tell. */
function partsOf(line: TextLine, lineAt: ReturnType<typeof lineFinder>, listed: Set<PlacedLine>): TextLine[] {
  const owners = line.chars.map(char => lineAt(char, line.direction));
  if (!owners.some(Boolean)) return [line];
  const parts: (TextLine | TextChar[])[] = [];
  owners.forEach((owner, at) => {
    const char = line.chars[at]!;
    const last = parts.at(-1);
    if (!owner && Array.isArray(last)) last.push(char);
    else if (!owner) parts.push([char]);
    else if (!listed.has(owner)) {
      parts.push(owner.line);
      listed.add(owner);
    }
  });
  return parts.flatMap(part => {
    if (!Array.isArray(part)) return part;
    const text = part.map(({ c }) => c).join('');
    return text.trim() ? { ...line, text, chars: part, bbox: extentOf(part) } : [];
  });
}
