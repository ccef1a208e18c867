// Where a file states the text of some glyphs (its /ActualText), MuPDF may give letters no width. A mark over the word would
// then leave them standing. They take the place of the glyph that is drawn there.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { extentOf, spanOf } from './linePlaces';
import { RIGHT_TO_LEFT } from '../order/readFromSight';

/** Some vowels of Indic scripts, which are marks, have a glyph beside their letter's. */
const WORD = /[\p{L}\p{N}\p{Mc}]/u;
/** In points. */
const NO_WIDTH = 0.1;
/** Of the letters' size: a letter's marks may be drawn first, and beside it. */
const NEAR = 0.3;

interface PlacedChar {
  char: TextChar;
  from: number;
  isWide: boolean;
}

function placed({ chars, direction }: TextLine): PlacedChar[] {
  return chars.map(char => {
    const { from, to } = spanOf(char.quad, direction);
    return { char, from, isWide: to - from > NO_WIDTH };
  });
}

const startsAt = (chars: PlacedChar[], from: number) => chars.some(char => char.isWide && Math.abs(char.from - from) < NO_WIDTH);

/** Where they begin no other glyph begins, unlike after a ligature. */
function uncovered(chars: PlacedChar[]): PlacedChar[] {
  const narrow = chars.filter(({ char, isWide }) => !isWide && WORD.test(char.c));
  return narrow.filter(({ from }) => !startsAt(chars, from));
}

/** In Hebrew and Arabic, MuPDF may have dropped the letter of a vowel sign. */
export function mayLackLetters(line: TextLine): boolean {
  return (RIGHT_TO_LEFT.test(line.text) && /\p{M}/u.test(line.text)) || uncovered(placed(line)).length > 0;
}

const areNear = (a: TextLine['bbox'], b: TextLine['bbox'], distance: number) =>
  [0, 1].every(axis => Math.max(a[axis]!, b[axis]!) - Math.min(a[axis + 2]!, b[axis + 2]!) < distance);

/** `drawn` holds the page's lines without regard to what the file says of them. */
export function withTrueWidths(line: TextLine, drawn: TextLine[]): TextLine {
  const read = placed(line);
  const letters = uncovered(read);
  if (!letters.length) return line;
  const glyphs = drawn
    .filter(({ bbox }) => areNear(bbox, line.bbox, NEAR * line.chars[0]!.size))
    .flatMap(other => placed({ ...other, direction: line.direction }))
    .filter(({ char, from, isWide }) => isWide && char.c.trim() && !startsAt(read, from));
  const quads = new Map<TextChar, TextChar['quad']>();
  for (const { char } of letters) {
    const distance = ({ origin: [x, y] }: TextChar) => Math.hypot(x - char.origin[0], y - char.origin[1]);
    const at = glyphs.findIndex(glyph => distance(glyph.char) < NEAR * char.size);
    if (at >= 0) quads.set(char, glyphs.splice(at, 1)[0]!.char.quad);
  }
  const chars = line.chars.map(char => ({ ...char, quad: quads.get(char) ?? char.quad }));
  return { ...line, chars, bbox: extentOf(chars) };
}
