// In Hebrew and Arabic with vowel signs, MuPDF moves the signs to other letters, and loses letters where a file states what some glyphs
// read as together (its /ActualText). The page's content tells all of them; only their places come from here.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { extentOf, spanOf } from '../places/linePlaces';
import { RIGHT_TO_LEFT } from '../order/readFromSight';
import { lettersIn } from './texLigatures';

/** What some glyphs of a page read as together, such as a letter with its signs. */
export interface SeenLetter {
  text: string;
  /** On the page as shown. Signs over a letter are no wide ones. `name` is what their font tells, if anything. */
  glyphs: { origin: TextChar['origin']; isWide: boolean; name: string }[];
  /** On its baseline, where the next letter may begin. */
  end: TextChar['origin'];
}

export interface PlacedChar {
  char: TextChar;
  direction: TextLine['direction'];
  isWide: boolean;
}

/** Or with a joiner, such as the half-space of Persian, which may be drawn as a blank. */
const LETTER_WITH_SIGNS = /[^\p{M}\u200c\u200d][\p{M}\u200c\u200d]*|^\p{M}+/gu;
const ARABIC = /\p{Script=Arabic}/u;
const SIGN_OR_BLANK = /^[\p{M}\s]/u;
/** In points. */
const NO_WIDTH = 0.01;
/** Of the letters' size: MuPDF lets a letter begin where the last one ends if it nearly does, and moves signs further. */
const SAME_PLACE = 0.1;
const SAME_EDGE = 0.05;
const NEAR = 0.5;

/** Whether a blank lies on an Arabic letter. Office programs and TeX draw a half-space so, and others that part nothing. */
export function hidesHalfSpace(lines: TextLine[]): boolean {
  if (!lines.some(({ text }) => ARABIC.test(text))) return false;
  const findNear = finderOf(lines);
  const isLetter = ({ char, isWide }: PlacedChar) => isWide && ARABIC.test(char.c);
  return lines.some(({ chars }) => chars.some(({ c, origin }) => c === ' ' && findNear(origin, SAME_EDGE, isLetter)));
}

/** `drawn` holds the lines without regard to what the file says of them. */
export function withSeenLetters(drawn: TextLine[][], letters: SeenLetter[]): TextLine[][] {
  const findNear = finderOf(drawn.flat());
  const find = (origin: TextChar['origin'], isWide: boolean, isMeant: (char: TextChar) => boolean) =>
    findNear(origin, isWide ? SAME_PLACE : NEAR, placed => placed.isWide === isWide && isMeant(placed.char));
  const read = new Map<TextChar, TextChar[]>();
  for (const { text, glyphs } of letters) {
    const take = ({ origin, isWide, name }: SeenLetter['glyphs'][0]) => {
      const isFree = (char: TextChar) => !read.has(char) && !isOther(name, char);
      // A font may give a sign a width, and the text then goes back over it.
      const found = find(origin, isWide, isFree) ?? find(origin, !isWide, char => char.c === name && isFree(char));
      if (found) read.set(found.char, []);
      return found ?? [];
    };
    const found = glyphs.flatMap(take);
    // A vowel sign may have a width, and be told with a blank before it; a half-space is a blank, too.
    const wide = found.filter(({ isWide, char }) => isWide && !(ARABIC.test(text) && SIGN_OR_BLANK.test(char.c)));
    for (const [char, letter] of lettersOnGlyphs(text, wide.length ? wide : found.slice(0, 1))) read.set(char, [letter]);
  }
  const asRead = (line: TextLine): TextLine => {
    if (!line.chars.some(char => read.has(char))) return line;
    const chars = line.chars.flatMap(char => read.get(char) ?? (widthOf(char, line.direction) > NO_WIDTH ? char : []));
    return { ...line, text: chars.map(({ c }) => c).join(''), chars, bbox: chars.length ? extentOf(chars) : line.bbox };
  };
  return drawn.map(lines => lines.map(asRead).filter(({ chars }) => chars.length));
}

/** Text of a hidden layer may lie at the same place, or a sign where the next letter begins. */
function isOther(name: string, { c }: TextChar): boolean {
  const [one, other] = [name, c].map(text => text.normalize('NFKC')) as [string, string];
  return [one, other].every(text => /[\p{L}\p{M}]/u.test(text)) && !one.includes(other) && !other.includes(one);
}

function widthOf({ quad }: TextChar, direction: TextLine['direction']): number {
  const { from, to } = spanOf(quad, direction);
  return to - from;
}

/** Answers the nearest character that is meant, at most `reach` of its size away. */
export function finderOf(lines: TextLine[]) {
  const columns = new Map<number, PlacedChar[]>();
  let furthestColumn = 1;
  for (const { chars, direction } of lines) {
    for (const char of chars) {
      const column = Math.floor(char.origin[0]);
      const placed = { char, direction, isWide: widthOf(char, direction) > NO_WIDTH };
      const others = columns.get(column);
      if (others) others.push(placed);
      else columns.set(column, [placed]);
      furthestColumn = Math.max(furthestColumn, Math.ceil(NEAR * char.size));
    }
  }
  return ([x, y]: TextChar['origin'], reach: number, isMeant: (placed: PlacedChar) => boolean = () => true) => {
    let best: PlacedChar | undefined;
    let least = Infinity;
    for (let column = Math.floor(x) - furthestColumn; column <= Math.floor(x) + furthestColumn; column++) {
      for (const placed of columns.get(column) ?? []) {
        const { origin, size } = placed.char;
        // Most stand in other lines.
        if (Math.abs(origin[1] - y) > reach * size) continue;
        const distance = Math.hypot(origin[0] - x, origin[1] - y);
        if (distance >= least || distance > reach * size) continue;
        if (isMeant(placed)) [best, least] = [placed, distance];
      }
    }
    return best;
  };
}

/** Each letter with its signs on a glyph of its own where there are as many, else all on the first one, which gets the width of all. */
function lettersOnGlyphs(text: string, glyphs: PlacedChar[]): [TextChar, TextChar][] {
  if (!glyphs.length || !text) return [];
  const { direction } = glyphs[0]!;
  const byEdge = (edge: 'from' | 'to') =>
    glyphs.map(({ char }) => char).sort((a, b) => spanOf(a.quad, direction)[edge] - spanOf(b.quad, direction)[edge]);
  const inOrder = byEdge('from');
  const letters = text.match(LETTER_WITH_SIGNS) ?? [];
  if (letters.length !== inOrder.length) {
    const [left, right] = [inOrder[0]!.quad, byEdge('to').at(-1)!.quad];
    const quad: TextChar['quad'] = [left[0], left[1], right[2], right[3], left[4], left[5], right[6], right[7]];
    return [[inOrder[0]!, { ...inOrder[0]!, c: text, quad }]];
  }
  if (RIGHT_TO_LEFT.test(text)) inOrder.reverse();
  return inOrder.map((glyph, at) => [glyph, { ...glyph, c: letters[at]! }]);
}

export function withLettersApart(line: TextLine): TextLine {
  if (line.chars.every(({ c }) => c.length < 2)) return line;
  return { ...line, chars: line.chars.flatMap(char => lettersIn(char, char.c)) };
}
