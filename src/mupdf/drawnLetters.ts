// Where a file states the text of Hebrew or Arabic glyphs (its /ActualText), as browsers do, MuPDF drops some of the letters, and
// puts others at the place of their vowel sign. What is drawn tells both.
import type { TextChar, TextLine } from '../shared/operations/core';
import { extentOf } from './linePlaces';
import { RIGHT_TO_LEFT } from './readFromSight';

/** It only stretches a word, and a file may well say that it isn't read. */
const STRETCH = '\u0640';
const MARK = /^\p{M}/u;
/** Such as the half-space of Persian. It is drawn as a blank. */
const JOINER = /^[\u200c\u200d]$/;
const UNKNOWN = /[\ufffd\p{Co}\p{Cc}]/u;
/** Of the letters' size: marks may be drawn above or below their line. */
const SAME_HEIGHT = 0.2;

/** Letters of a line, from one place to another, that are read otherwise. */
interface Change {
  from: number;
  to: number;
  chars: TextChar[];
}

/** `drawn` holds the page's lines without regard to what the file says of them. Lines without such letters stay as they are. */
export function withDrawnLetters(given: TextLine[][], drawn: TextLine[]): TextLine[][] {
  const blocks = withRowsAsDrawn(given, drawn);
  const placeOf = placesOfGlyphs(blocks.flat(), drawn);
  const alike = new Map<TextLine, Set<number>>();
  for (const { line, at } of placeOf.values()) alike.set(line, (alike.get(line) ?? new Set()).add(at));
  const changes = new Map<TextLine, Change[]>();
  for (const { chars } of drawn) {
    for (let start = 0, end = 0; start < chars.length; start = end + 1) {
      for (end = start; end < chars.length && !placeOf.has(chars[end]!);) end++;
      const [before, after] = [placeOf.get(chars[start - 1]!), placeOf.get(chars[end]!)];
      const line = before?.line ?? after?.line;
      if (start === end || !line || !RIGHT_TO_LEFT.test(line.text)) continue;
      const isOpen = (at: number) => at >= 0 && at < line.chars.length && !alike.get(line)!.has(at);
      let [from, to] = before ? [before.at + 1, before.at + 1] : [after!.at, after!.at];
      if (before) while (isOpen(to)) to++;
      else while (isOpen(from - 1)) from--;
      const read = asDrawn(line.chars.slice(from, to), chars.slice(start, end));
      changes.set(line, [...(changes.get(line) ?? []), { from, to, chars: read }]);
    }
  }
  return blocks.map(lines => lines.map(line => changed(line, changes.get(line))));
}

/** Where MuPDF has dropped letters of a row, and the fonts name all that is drawn there, it needs no other statement. */
function withRowsAsDrawn(blocks: TextLine[][], drawn: TextLine[]): TextLine[][] {
  const asDrawn = new Map<TextLine, TextLine[]>();
  const rowOf = (line: TextLine, lines: TextLine[]) => lines.filter(other => sharesBaseline(line, other));
  for (const line of blocks.flat()) {
    if (asDrawn.has(line) || !RIGHT_TO_LEFT.test(line.text) || !/\p{M}/u.test(line.text)) continue;
    const row = rowOf(line, blocks.flat());
    const others = rowOf(line, drawn);
    if (!namesMore(others, row)) continue;
    for (const part of row) asDrawn.set(part, []);
    for (const part of others) asDrawn.get(row.find(({ bbox }) => overlap(bbox, part.bbox)) ?? line)!.push(part);
  }
  return asDrawn.size ? blocks.map(lines => lines.flatMap(line => asDrawn.get(line) ?? line)) : blocks;
}

const overlap = (a: TextLine['bbox'], b: TextLine['bbox']) => a[0] <= b[2] && b[0] <= a[2];

function sharesBaseline(a: TextLine, b: TextLine): boolean {
  const [first, second] = [a.chars[0], b.chars[0]];
  if (!first || !second || a.direction.join() !== b.direction.join()) return false;
  const [dx, dy] = a.direction;
  const [x, y] = [second.origin[0] - first.origin[0], second.origin[1] - first.origin[1]];
  return Math.abs(y * dx - x * dy) < SAME_HEIGHT * first.size;
}

/** Whether `drawn` has all letters of `read` and more, vowel signs aside, and none that is unknown. */
function namesMore(drawn: TextLine[], read: TextLine[]): boolean {
  const lettersOf = (lines: TextLine[]) =>
    lines.flatMap(({ chars }) => chars.flatMap(({ c }) => (c.trim() && !MARK.test(c) ? c : [])));
  const named = lettersOf(drawn);
  if (named.some(c => UNKNOWN.test(c))) return false;
  const left = new Map<string, number>();
  for (const c of named) left.set(c, (left.get(c) ?? 0) + 1);
  const stated = lettersOf(read);
  if (stated.length >= named.length) return false;
  return stated.every(c => {
    const count = left.get(c) ?? 0;
    left.set(c, count - 1);
    return count > 0;
  });
}

interface Place {
  line: TextLine;
  at: number;
}

/** By glyph, where the same letter stands at the same place in `lines`. */
function placesOfGlyphs(lines: TextLine[], drawn: TextLine[]): Map<TextChar, Place> {
  const nameOf = ({ c, quad }: TextChar) => `${c} ${quad[4]} ${quad[5]} ${quad[6]}`;
  const byName = new Map<string, Place[]>();
  for (const line of lines) {
    line.chars.forEach((char, at) => {
      const name = nameOf(char);
      const same = byName.get(name);
      if (same) same.push({ line, at });
      else byName.set(name, [{ line, at }]);
    });
  }
  const places = new Map<TextChar, Place>();
  for (const glyph of drawn.flatMap(({ chars }) => chars)) {
    const place = byName.get(nameOf(glyph))?.shift();
    if (place) places.set(glyph, place);
  }
  return places;
}

/** The letters of `read` at the places of `glyphs`, with those that were dropped. One glyph may stand for several letters. */
function asDrawn(read: TextChar[], glyphs: TextChar[]): TextChar[] {
  if (read.length > glyphs.length) return withPlacesOfGlyphs(read, glyphs);
  const others = [...read];
  const stated = glyphs.map(({ c }) => {
    const at = others.findIndex(char => char.c === c || (!c.trim() && JOINER.test(char.c)));
    return at >= 0 ? others.splice(at, 1)[0]!.c : undefined;
  });
  const letters = glyphs.flatMap((glyph, at) => {
    const c = stated[at] ?? others.shift()?.c;
    return c ? { ...glyph, c } : isLetter(glyph) ? glyph : [];
  });
  // Fonts draw the marks of one letter in an order of their own.
  letters.forEach((letter, at) => {
    const last = letters[at - 1];
    if (last && MARK.test(last.c) && (last.c + letter.c).normalize('NFD').startsWith(letter.c))
      letters.splice(at - 1, 2, letter, last);
  });
  return letters;
}

/** One glyph may be drawn for several vowel signs, which are listed before their letter. Each is put at the left edge of that. */
function withPlacesOfGlyphs(read: TextChar[], glyphs: TextChar[]): TextChar[] {
  const letters = read.filter(({ c }) => !MARK.test(c));
  const own = glyphs.filter(({ c }) => !MARK.test(c) && !UNKNOWN.test(c));
  if (!letters.length || MARK.test(read.at(-1)!.c) || letters.map(({ c }) => c).join() !== own.map(({ c }) => c).join())
    return read;
  let marks: TextChar[] = [];
  return read.flatMap(char => {
    if (MARK.test(char.c)) {
      marks.unshift(char);
      return [];
    }
    const letter = own.shift()!;
    const [x, y, , , left, bottom] = letter.quad;
    const onEdge = marks.map(mark => ({ ...mark, quad: [x, y, x, y, left, bottom, left, bottom] as TextChar['quad'] }));
    marks = [];
    return [letter, ...onEdge];
  });
}

/** A font may name a letter with the vowel sign that it has elsewhere. */
const isLetter = ({ c }: TextChar) => RIGHT_TO_LEFT.test(c) && !MARK.test(c) && c !== STRETCH && c.normalize('NFKC') === c;

function changed(line: TextLine, changes: Change[] = []): TextLine {
  if (!changes.length) return line;
  const chars = [...line.chars];
  for (const { from, to, chars: read } of changes.toSorted((a, b) => b.from - a.from)) chars.splice(from, to - from, ...read);
  return { ...line, text: chars.map(({ c }) => c).join(''), chars, bbox: extentOf(chars) };
}
