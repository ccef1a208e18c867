// Brings a page's lines into the order in which people read them. MuPDF turns the letters of each run of Hebrew or Arabic, but
// not the runs among themselves, and turns the letters of a ligature too. Where a line was drawn in reading order already, it
// doesn't. So what counts here is each glyph's place.
import type { TextChar, TextLine } from '../../../shared/operations/core';
import { HALF_SPACE } from '../../../shared/text/halfSpace';
import { gapsBefore } from '../../../shared/text/wordGaps';
import { blankBetween, extentOf, placed, sharesRow, spanOf, WIDEST_GAP, type Span } from '../places/linePlaces';
import { bracketsLean, mirrored, readFromSight, RIGHT_TO_LEFT, sureBracketsLean, withOverlapsInOrder } from './readFromSight';

/** The letters of one glyph, as they are read, and the marks upon it. */
interface Glyph extends Span {
  chars: TextChar[];
}

interface Row {
  line: TextLine;
}

const LETTER = /\p{L}/u;
/** Or a letter that the file doesn't tell. */
const ARABIC = /[\p{Script=Arabic}\ufffd]/u;
const MARK = /^\p{M}/u;
const WRITTEN = /^[\p{L}\p{N}\ufffd]/u;
/** A single letter may be set into a word from another font. */
const FEWEST_LAID_OVER = 2;
/** With their vowel signs. */
const LAM = /^ل\p{M}*$/u;
const ALEF = /^[اأإآ]\p{M}*$/u;
const JOINER = /^[\u200c\u200d]$/;
/** Shares of the letters' size. */
const NO_WIDTH = 0.01;
/** A vowel sign stands so near to the left edge of its letter, since browsers may round places to pixels, or hangs over it. */
const SAME_EDGE = 0.05;
/** A sign that was drawn apart from its word, over a letter as narrow as an alef. */
const BESIDE_EDGE = 0.12;
const OVERHANG = 0.4;
/** The share of a blank that may be seen beside the letters over it. */
const SEEN = 0.25;

/**
 * `blocks` holds the lines of each block of text. Lines without such letters stay as they are. Where the half-spaces are known, no other
 * blank is one.
 */
export function inReadingOrder(blocks: TextLine[][], knowsHalfSpaces = false): TextLine[] {
  const isMeant = ({ text, isWhole }: TextLine) => !isWhole && RIGHT_TO_LEFT.test(text);
  if (!blocks.some(block => block.some(isMeant))) return blocks.flat();
  const leanOfPage = lettersLean(blocks.flat());
  const looseAlefs = fontsWithLooseAlefs(blocks.flat().filter(isMeant));
  const ofCells = blocks.map(block => block.flatMap(line => (isMeant(line) ? cellsOf(line, leanOfPage > 0) : line)));
  const read = joinedRows(ofCells, isMeant).flatMap((block): (TextLine | ReadLine)[] => {
    const rows = block.map(line => ({ line, glyphs: isMeant(line) ? glyphsInPlace(line, looseAlefs, knowsHalfSpaces) : [] }));
    const leans = rows.map(({ line, glyphs }) => (isMeant(line) ? endsLean(glyphs) : 0));
    const leanOfBlock = leans.reduce((sum, lean) => sum + lean, 0);
    return rows.map(({ line, glyphs }, at) =>
      glyphs.length ? readLine(line, glyphs, (leans[at] || leanOfBlock || leanOfPage) > 0) : line,
    );
  });
  // A line may hold only one bracket of a pair.
  const leanOfBrackets = read.reduce((sum, line) => sum + ('lean' in line ? line.lean : 0), 0);
  return read.map(line => ('lean' in line ? withBrackets(line, (line.lean || leanOfBrackets || line.likelyLean) < 0) : line));
}

/** Above 0 where most letters run from right to left. */
function lettersLean(lines: TextLine[]): number {
  const letters = lines.flatMap(({ text }) => text.match(/\p{L}/gu) ?? []);
  return letters.reduce((lean, letter) => lean + (RIGHT_TO_LEFT.test(letter) ? 1 : -1), 0);
}

/**
 * MuPDF lists the cells of a table's row as one line. Blanks that a program draws fill the gaps between its words, and not those
 * between cells.
 */
function cellsOf(line: TextLine, isRightToLeft: boolean): TextLine[] {
  if (!line.text.trim().includes(' ')) return [line];
  const fromLeft = line.chars.map(char => ({ char, ...spanOf(char.quad, line.direction) })).sort((a, b) => a.from - b.from);
  const cells: Set<TextChar>[] = [];
  let last = fromLeft[0]!;
  for (const next of fromLeft) {
    const isWide = next.from - last.to > WIDEST_GAP * next.char.size;
    if (!cells.length || (isWide && next.char.c !== ' ' && last.char.c !== ' ')) cells.push(new Set());
    cells.at(-1)!.add(next.char);
    if (next.to >= last.to) last = next;
  }
  if (cells.length < 2) return [line];
  if (isRightToLeft) cells.reverse();
  return cells.map(cell => {
    const chars = line.chars.filter(char => cell.has(char));
    return { ...line, text: chars.map(({ c }) => c).join(''), chars, bbox: extentOf(chars) };
  });
}

/** 1 for a line that begins and ends with such letters, -1 for one that does so with others. Else both readings are possible. */
function endsLean(glyphs: Glyph[]): number {
  const texts = glyphs.map(textOf).filter(text => LETTER.test(text));
  if (!texts.length) return 0;
  const [first, last] = [texts[0] ?? '', texts.at(-1) ?? ''].map(text => RIGHT_TO_LEFT.test(text));
  return first === last ? (first ? 1 : -1) : 0;
}

/**
 * MuPDF begins a new line, or a new block, where the pen leaps back, as it does between words drawn from the right. Where
 * the blanks of a row come from another font than its letters, it lists them first, each as a line.
 */
function joinedRows(blocks: TextLine[][], isMeant: (line: TextLine) => boolean): TextLine[][] {
  const joined: Row[][] = [];
  const rows = new Set<Row>();
  const meant = new Set<Row>();
  for (const block of blocks) {
    const own: Row[] = [];
    joined.push(own);
    for (const line of block) {
      const parts = new Set<Row>();
      let whole = line;
      for (let open = isMeant(line) ? rows : meant; !line.isWhole; open = rows) {
        const isBeside = (other: TextLine) => !other.isWhole && sharesRow(other, whole) && !liesOver(other, line);
        const beside = [...open].filter(row => !parts.has(row) && isBeside(row.line));
        if (!beside.length) break;
        for (const part of beside) parts.add(part);
        whole = beside.reduce((row, part) => oneLine(part.line, row), whole);
      }
      // A correction draws single words of a line before or after all others.
      const place = [...parts]
        .filter(part => meant.has(part))
        .reduce<Row>((a, b) => (b.line.chars.length > a.line.chars.length ? b : a), { line });
      for (const part of parts) if (part !== place) [rows, meant].forEach(all => all.delete(part));
      place.line = whole;
      if (!rows.has(place)) own.push(place);
      rows.add(place);
      if (isMeant(whole)) meant.add(place);
    }
  }
  return joined.map(own => own.filter(row => rows.has(row)).map(({ line }) => line)).filter(own => own.length);
}

/** As a watermark does. Their letters would come one by one from either, and no search would find the words. */
function liesOver(a: TextLine, b: TextLine): boolean {
  const [few, many] = [a, b]
    .map(({ chars }) => chars.filter(({ c }) => WRITTEN.test(c)))
    .sort((one, other) => one.length - other.length);
  if (few!.length < FEWEST_LAID_OVER) return false;
  const spans = many!.map(({ quad }) => spanOf(quad, a.direction));
  const covered = few!.filter(({ quad }) => {
    const { from, to } = spanOf(quad, a.direction);
    return spans.some(span => span.from < (from + to) / 2 && (from + to) / 2 < span.to);
  });
  return covered.length > few!.length / 3;
}

function oneLine(a: TextLine, b: TextLine): TextLine {
  const chars = [...a.chars, ...b.chars];
  return { text: a.text + b.text, bbox: extentOf(chars), direction: a.direction, chars };
}

const textOf = ({ chars }: Glyph) => chars.map(({ c }) => c).join('');

/** From the left to the right, with blanks where they are seen. */
function glyphsInPlace({ chars, direction }: TextLine, looseAlefs: Set<string>, knowsHalfSpaces: boolean): Glyph[] {
  const byEdge = withoutCoveredBlanks(
    glyphsOf(chars, direction, looseAlefs).sort((a, b) => a.from - b.from),
    knowsHalfSpaces,
  );
  const glyphs = withOverlapsInOrder(byEdge, glyph => ({
    text: textOf(glyph),
    start: glyph.from,
    end: glyph.to,
    size: glyph.chars[0]!.size,
  }));
  const gaps = gapsBefore(glyphs.map(({ from, to, chars: [char] }) => ({ ...placed(char!, direction), start: from, end: to })));
  return glyphs.flatMap((glyph, at) => {
    if (gaps[at] === 'none') return [glyph];
    const before = glyphs[at - 1]!;
    const blank = blankBetween(before.chars[0]!, glyph.chars[0]!, gaps[at]!);
    return [{ from: before.to, to: glyph.from, chars: [blank] }, glyph];
  });
}

/**
 * Office programs draw some blanks over the letters beside them. Where no letter is moved aside for one, nobody sees it: it stands behind
 * a word, or is the half-space of Persian within one.
 */
function withoutCoveredBlanks(fromLeft: Glyph[], knowsHalfSpaces: boolean): Glyph[] {
  const letters = fromLeft.filter(glyph => textOf(glyph) !== ' ');
  return fromLeft.filter(blank => {
    const [char] = blank.chars as [TextChar];
    if (textOf(blank) !== ' ' || char.isInvisible || !isCovered(blank, letters)) return true;
    if (knowsHalfSpaces) return false;
    const isNear = (edge: number, other: number) => Math.abs(edge - other) < SAME_EDGE * char.size;
    const letter = letters.find(({ from, chars }) => isNear(from, blank.from) && ARABIC.test(chars[0]!.c));
    const goesOn = letter && letters.some(next => next !== letter && isNear(next.to, letter.from) && LETTER.test(textOf(next)));
    if (goesOn) letter.chars.push({ ...char, c: HALF_SPACE });
    return false;
  });
}

function isCovered({ from, to, chars: [char] }: Glyph, letters: Glyph[]): boolean {
  if (to - from <= NO_WIDTH * char!.size) return false;
  let [seen, reach] = [0, from];
  for (const letter of letters) {
    if (letter.from >= to) break;
    seen += Math.max(0, letter.from - reach);
    reach = Math.max(reach, letter.to);
  }
  return seen + Math.max(0, to - reach) <= SEEN * (to - from);
}

/** Those that draw a lam and its alef as two glyphs, the alef without a width at the lam's left edge. */
function fontsWithLooseAlefs(lines: TextLine[]): Set<string> {
  const fonts = new Set<string>();
  for (const { chars, direction } of lines) {
    const letters = chars.filter(char => !MARK.test(char.c));
    letters.forEach(({ c, quad }, at) => {
      const [alef, next] = [letters[at + 1], letters[at + 2]];
      if (!LAM.test(c) || !alef || !ALEF.test(alef.c) || LAM.test(next?.c ?? '')) return;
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
  const joiners: Glyph[] = [];
  let waiting: { char: TextChar; from: number }[] = [];
  const isOver = (at: number, from: number, glyph: Glyph) => {
    const { c, size } = chars[at]!;
    if (!MARK.test(c) || from > glyph.to - NO_WIDTH * size) return false;
    if (from > glyph.from - NO_WIDTH * size) return true;
    if (!LETTER.test(textOf(glyph)) || from < glyph.from - OVERHANG * size) return false;
    const next = chars.find((char, place) => place > at && !MARK.test(char.c));
    return !(next && Math.abs(spanOf(next.quad, direction).from - from) < SAME_EDGE * size);
  };
  const isOfLigature = ({ c, size }: TextChar, from: number, glyph: Glyph) =>
    Math.abs(glyph.to - from) < NO_WIDTH * size && (!MARK.test(c) || LETTER.test(textOf(glyph)));
  const isAlefOf = ({ c, size, font }: TextChar, from: number, glyph: Glyph) =>
    ALEF.test(c) && looseAlefs.has(font) && LAM.test(textOf(glyph)) && Math.abs(from - glyph.from) < NO_WIDTH * size;
  for (const [at, char] of chars.entries()) {
    const { from, to } = spanOf(char.quad, direction);
    const near = NO_WIDTH * char.size;
    const last = glyphs.at(-1);
    if (JOINER.test(char.c)) joiners.push({ from, to: from, chars: [char] });
    else if (to - from > near) {
      // Between two lams, only the font tells whose the alef is.
      if (last && LAM.test(textOf(last)) && (!LAM.test(char.c) || looseAlefs.has(char.font))) {
        const isOfLam = (stray: (typeof waiting)[0]) => ALEF.test(stray.char.c) && Math.abs(stray.from - last.from) < near;
        last.chars.push(...waiting.filter(isOfLam).map(stray => stray.char));
        waiting = waiting.filter(stray => !isOfLam(stray));
      }
      // Turned with their run, the letters without a width come before their glyph, the last one first.
      const own = waiting.filter(
        ({ char: { c }, from: place }) =>
          Math.abs(place - to) < near || (MARK.test(c) && Math.abs(place - from) < SAME_EDGE * char.size),
      );
      for (const stray of waiting)
        if (!own.includes(stray)) glyphs.push({ from: stray.from, to: stray.from, chars: [stray.char] });
      glyphs.push({ from, to, chars: [char, ...own.reverse().map(({ char: letter }) => letter)] });
      waiting = [];
    } else if (last && (isOfLigature(char, from, last) || isOver(at, from, last))) {
      last.chars.push(char);
    } else if (last && isAlefOf(char, from, last)) {
      last.chars.splice(1, 0, char);
    } else waiting.push({ char, from });
  }
  return withStraysJoined([...glyphs, ...joiners, ...waiting.map(({ char, from }) => ({ from, to: from, chars: [char] }))]);
}

/** A mark or a joiner, such as the half-space of Persian, begins at the left edge of the letter that it follows. */
function withStraysJoined(glyphs: Glyph[]): Glyph[] {
  const isStray = ({ chars }: Glyph) => chars.every(({ c }) => MARK.test(c) || JOINER.test(c));
  const strays = glyphs.filter(isStray);
  if (!strays.length) return glyphs;
  const joined = new Set<Glyph>();
  const letters = glyphs.filter(glyph => !strays.includes(glyph) && LETTER.test(textOf(glyph)));
  for (const stray of strays) {
    const [{ c, size }] = stray.chars as [TextChar];
    const isNear = ({ from }: Glyph) => Math.abs(from - stray.from) < (MARK.test(c) ? BESIDE_EDGE : SAME_EDGE) * size;
    const letter =
      letters
        .filter(isNear)
        .reduce<Glyph | undefined>(
          (best, other) => (best && Math.abs(best.from - stray.from) <= Math.abs(other.from - stray.from) ? best : other),
          undefined,
        ) ?? (MARK.test(c) ? letters.find(({ from, to }) => from < stray.from && stray.from < to) : undefined);
    // The font may name a ligature with its vowel sign, and draw that apart.
    letter?.chars.push(...stray.chars.filter(({ c }) => !letter.chars.some(char => char.c === c)));
    if (letter) joined.add(stray);
  }
  return glyphs.filter(glyph => !joined.has(glyph));
}

interface ReadLine {
  line: TextLine;
  /** In reading order. */
  glyphs: { glyph: Glyph; level: number }[];
  /** That of its brackets: what is sure, and what is likely where no other line tells. */
  lean: number;
  likelyLean: number;
}

function readLine(line: TextLine, inPlace: Glyph[], isRightToLeft: boolean): ReadLine {
  const glyphs = readFromSight(inPlace.map(textOf), isRightToLeft).map(({ at, level }) => ({ glyph: inPlace[at]!, level }));
  const turned = glyphs.filter(({ level }) => level % 2).map(({ glyph }) => textOf(glyph));
  return { line, glyphs, lean: sureBracketsLean(turned), likelyLean: bracketsLean(turned) };
}

function withBrackets({ line, glyphs }: ReadLine, isMirrored: boolean): TextLine {
  const chars = glyphs.flatMap(({ glyph, level }) =>
    glyph.chars.map(char => ({ ...char, c: isMirrored && level % 2 ? mirrored(char.c) : char.c, bidi: level })),
  );
  return { ...line, text: chars.map(({ c }) => c).join(''), chars, bbox: extentOf(chars) };
}
