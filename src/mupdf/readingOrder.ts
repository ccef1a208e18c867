// Brings a page's lines into the order in which people read them. MuPDF turns the letters of each run of Hebrew or Arabic, but
// not the runs among themselves, and turns the letters of a ligature too. Where a line was drawn in reading order already, it
// doesn't. So what counts here is each glyph's place.
import type { TextChar, TextLine } from '../shared/operations/core';
import { gapsBefore } from '../shared/text/wordGaps';
import { blankBetween, extentOf, placed, sharesRow, spanOf, type Span } from './linePlaces';
import { mirrored, readFromSight, RIGHT_TO_LEFT, showsMirrored } from './readFromSight';

/** The letters of one glyph, as they are read, and the marks upon it. */
interface Glyph extends Span {
  chars: TextChar[];
}

const LETTER = /\p{L}/u;
const MARK = /^\p{M}/u;
const ALEF = /^[اأإآ]$/;
/** Shares of the letters' size. */
const NO_WIDTH = 0.01;

/** `blocks` holds the lines of each block of text. Lines without such letters stay as they are. */
export function inReadingOrder(blocks: TextLine[][]): TextLine[] {
  const isMeant = ({ text }: TextLine) => RIGHT_TO_LEFT.test(text);
  if (!blocks.some(block => block.some(isMeant))) return blocks.flat();
  const leanOfPage = lettersLean(blocks.flat());
  const looseAlefs = fontsWithLooseAlefs(blocks.flat().filter(isMeant));
  return joinedRows(blocks, isMeant).flatMap(block => {
    const rows = block.map(line => ({ line, glyphs: isMeant(line) ? glyphsInPlace(line, looseAlefs) : [] }));
    const leans = rows.map(({ line, glyphs }) => (isMeant(line) ? endsLean(glyphs) : 0));
    const leanOfBlock = leans.reduce((sum, lean) => sum + lean, 0);
    return rows.map(({ line, glyphs }, at) =>
      glyphs.length ? readLine(line, glyphs, (leans[at] || leanOfBlock || leanOfPage) > 0) : line,
    );
  });
}

/** Above 0 where most letters run from right to left. */
function lettersLean(lines: TextLine[]): number {
  const letters = lines.flatMap(({ text }) => text.match(/\p{L}/gu) ?? []);
  return letters.reduce((lean, letter) => lean + (RIGHT_TO_LEFT.test(letter) ? 1 : -1), 0);
}

/** 1 for a line that begins and ends with such letters, -1 for one that does so with others. Else both readings are possible. */
function endsLean(glyphs: Glyph[]): number {
  const texts = glyphs.map(textOf).filter(text => LETTER.test(text));
  const [first, last] = [texts[0] ?? '', texts.at(-1) ?? ''].map(text => RIGHT_TO_LEFT.test(text));
  return first === last ? (first ? 1 : -1) : 0;
}

/** MuPDF begins a new line, or a new block, where the pen leaps back, as it does between words drawn from the right. */
function joinedRows(blocks: TextLine[][], isMeant: (line: TextLine) => boolean): TextLine[][] {
  const joined: TextLine[][] = [];
  for (const block of blocks) {
    const rows: TextLine[] = [];
    for (const line of block) {
      const place = rows.length ? rows : joined.at(-1);
      const last = place?.at(-1);
      if (last && (isMeant(last) || isMeant(line)) && sharesRow(last, line)) place![place!.length - 1] = oneLine(last, line);
      else rows.push(line);
    }
    if (rows.length) joined.push(rows);
  }
  return joined;
}

function oneLine(a: TextLine, b: TextLine): TextLine {
  const chars = [...a.chars, ...b.chars];
  return { text: a.text + b.text, bbox: extentOf(chars), direction: a.direction, chars };
}

const textOf = ({ chars }: Glyph) => chars.map(({ c }) => c).join('');

/** From the left to the right, with blanks where they are seen. */
function glyphsInPlace({ chars, direction }: TextLine, looseAlefs: Set<string>): Glyph[] {
  const glyphs = glyphsOf(chars, direction, looseAlefs).sort((a, b) => a.from - b.from);
  const gaps = gapsBefore(glyphs.map(({ from, to, chars: [char] }) => ({ ...placed(char!, direction), start: from, end: to })));
  return glyphs.flatMap((glyph, at) => {
    if (gaps[at] === 'none') return [glyph];
    const before = glyphs[at - 1]!;
    const blank = blankBetween(before.chars[0]!, glyph.chars[0]!, gaps[at]!);
    return [{ from: before.to, to: glyph.from, chars: [blank] }, glyph];
  });
}

/** Those that draw a lam and its alef as two glyphs, the alef without a width at the lam's left edge. */
function fontsWithLooseAlefs(lines: TextLine[]): Set<string> {
  const fonts = new Set<string>();
  for (const { chars, direction } of lines) {
    chars.forEach(({ c, quad }, at) => {
      const [alef, next] = [chars[at + 1], chars[at + 2]];
      if (c !== 'ل' || !alef || !ALEF.test(alef.c) || next?.c === 'ل') return;
      const { from, to } = spanOf(alef.quad, direction);
      const near = NO_WIDTH * alef.size;
      if (to - from < near && Math.abs(from - spanOf(quad, direction).from) < near) fonts.add(alef.font);
    });
  }
  return fonts;
}

/** A ligature's first letter has the glyph's width, and its others none, on the glyph's right edge. */
function glyphsOf(chars: TextChar[], direction: TextLine['direction'], looseAlefs: Set<string>): Glyph[] {
  const glyphs: Glyph[] = [];
  let waiting: { char: TextChar; from: number }[] = [];
  for (const char of chars) {
    const { from, to } = spanOf(char.quad, direction);
    const near = NO_WIDTH * char.size;
    const last = glyphs.at(-1);
    if (to - from > near) {
      // Between two lams, only the font tells whose the alef is.
      if (last && textOf(last) === 'ل' && (char.c !== 'ل' || looseAlefs.has(char.font))) {
        const isOfLam = (stray: (typeof waiting)[0]) => ALEF.test(stray.char.c) && Math.abs(stray.from - last.from) < near;
        last.chars.push(...waiting.filter(isOfLam).map(stray => stray.char));
        waiting = waiting.filter(stray => !isOfLam(stray));
      }
      // Turned with their run, the letters without a width come before their glyph, the last one first.
      const own = waiting.filter(
        ({ char: { c }, from: at }) => Math.abs(at - to) < near || (MARK.test(c) && Math.abs(at - from) < near),
      );
      for (const stray of waiting)
        if (!own.includes(stray)) glyphs.push({ from: stray.from, to: stray.from, chars: [stray.char] });
      glyphs.push({ from, to, chars: [char, ...own.reverse().map(({ char: letter }) => letter)] });
      waiting = [];
    } else if (last && (Math.abs(last.to - from) < near || (MARK.test(char.c) && from > last.from - near && from < last.to))) {
      last.chars.push(char);
    } else waiting.push({ char, from });
  }
  return [...glyphs, ...waiting.map(({ char, from }) => ({ from, to: from, chars: [char] }))];
}

function readLine(line: TextLine, glyphs: Glyph[], isRightToLeft: boolean): TextLine {
  const read = readFromSight(glyphs.map(textOf), isRightToLeft).map(({ at, level }) => ({ glyph: glyphs[at]!, level }));
  const isMirrored = showsMirrored(read.filter(({ level }) => level % 2).map(({ glyph }) => textOf(glyph)));
  const chars = read.flatMap(({ glyph, level }) =>
    glyph.chars.map(char => ({ ...char, c: isMirrored && level % 2 ? mirrored(char.c) : char.c, bidi: level })),
  );
  return { ...line, text: chars.map(({ c }) => c).join(''), chars, bbox: extentOf(chars) };
}
