// Turns what is seen on a line into what is read: the bidirectional rules undone.
import createBidi from 'bidi-js';

export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
const LETTER = /\p{L}/u;
const DIGIT = /^\p{N}/u;
const OPENING = /^[([{<«‹]$/;
const CLOSING = /^[)\]}>»›]$/;
/** Other signs may enclose figures, or be wider than their place. The tail of ے runs back under the letters before it. */
const OVERLAPS = /^(?![\u06d2\u06d3])[\p{L}\p{Zs}\ufffd]/u;
/** A share of the letters' size. */
const NO_WIDTH = 0.01;

let bidi: ReturnType<typeof createBidi> | undefined;

export function mirrored(char: string): string {
  return (bidi ??= createBidi()).getMirroredCharacter(char) ?? char;
}

/**
 * Some files name a bracket by its shape on the page, others by what it is: an opening one comes first. Answers how many pairs of the
 * texts, which come in reading order, tell the latter, less those that tell the former.
 */
export function bracketsLean(texts: string[]): number {
  const signs = texts.filter(text => OPENING.test(text) || CLOSING.test(text));
  let lean = 0;
  for (let at = 1; at < signs.length; at++) {
    if (signs[at] !== mirrored(signs[at - 1]!)) continue;
    lean += OPENING.test(signs[at - 1]!) ? 1 : -1;
    at++;
  }
  return lean;
}

/** The same, but 0 for "1) (a)": one has none to pair with, and which one that is depends on the names. */
export function sureBracketsLean(texts: string[]): number {
  const signs = texts.filter(text => OPENING.test(text) || CLOSING.test(text));
  const isOpen = signs.length % 2 > 0 && signs.every((sign, at) => !at || sign === mirrored(signs[at - 1]!));
  return isOpen ? 0 : bracketsLean(signs);
}

/** `texts` stand from the left to the right. Answers their places in reading order. An odd level runs from right to left. */
export function readFromSight(texts: string[], isRightToLeft: boolean): { at: number; level: number }[] {
  bidi ??= createBidi();
  const classed = withLatinRuns(texts);
  const order = texts.map((_, at) => at);
  if (isRightToLeft) order.reverse();
  const inOrder = order.map(at => classed[at]!);
  const isMirrored = isRightToLeft && bracketsLean(inOrder) < 0;
  const { levels } = bidi.getEmbeddingLevels(
    (isMirrored ? inOrder.map(mirrored) : inOrder).join(''),
    isRightToLeft ? 'rtl' : 'ltr',
  );
  let offset = 0;
  let read = order.map(at => {
    const level = levels[offset]!;
    offset += texts[at]!.length;
    return { at, level };
  });
  // From the outermost level inwards.
  for (let level = isRightToLeft ? 2 : 1; read.some(piece => piece.level >= level); level++) read = turnedFrom(read, level);
  return read;
}

/** `texts` come as they are read, from the right. Answers their places from the left to the right. */
export function seenFromRight(texts: string[]): number[] {
  bidi ??= createBidi();
  const line = texts.join('');
  const owners = texts.flatMap((text, at) => Array.from({ length: text.length }, () => at));
  const units = bidi.getReorderedIndices(line, bidi.getEmbeddingLevels(line, 'rtl'));
  return [...new Set(units.map(unit => owners[unit]!))];
}

/**
 * `signs` come by their left edges. But an alef may stand over the end of the reh before it, and a blank over its letter: of two whose
 * middles stand the other way round, the right one by its edge is the left one.
 */
export function withOverlapsInOrder<Sign>(
  signs: Sign[],
  placeOf: (sign: Sign) => { text: string; start: number; end: number; size: number },
): Sign[] {
  const places = signs.map(sign => {
    const { text, start, end, size } = placeOf(sign);
    return end - start > NO_WIDTH * size && OVERLAPS.test(text) ? start + end : NaN;
  });
  for (let last = 1; last < signs.length; last++) {
    for (let at = last; at > 0 && places[at]! < places[at - 1]!; at--) {
      [signs[at - 1], signs[at]] = [signs[at]!, signs[at - 1]!];
      [places[at - 1], places[at]] = [places[at]!, places[at - 1]!];
    }
  }
  return signs;
}

/** Only names are joined so, of which a line's end may hide one. */
export function isBesideLatin(texts: string[], at: number): boolean {
  const isWord = (text: string) => text.trim() !== '';
  const neighbours = [texts.slice(0, at).findLast(isWord), texts.slice(at + 1).find(isWord)];
  return neighbours.some(text => text !== undefined && LETTER.test(text) && !RIGHT_TO_LEFT.test(text));
}

/**
 * A number reads on from the Latin word before it, as in a date, and so does what stands in brackets behind one. And a number
 * reads on from its own "+": that stands there only where whoever wrote it has told the direction with a mark.
 */
function withLatinRuns(texts: string[]): string[] {
  const classed = [...texts];
  const asLatin = (at: number) => (classed[at] = 'a'.repeat(texts[at]!.length));
  let readsOn = false;
  texts.forEach((text, at) => {
    const beginsNumber = text === '+' && DIGIT.test(texts[at + 1] ?? '') && !DIGIT.test(texts[at - 1] ?? '');
    if (LETTER.test(text) || beginsNumber) readsOn = !RIGHT_TO_LEFT.test(text);
    if (beginsNumber || (readsOn && DIGIT.test(text)) || (text === '&' && isBesideLatin(texts, at))) asLatin(at);
    if (!readsOn || !OPENING.test(text)) return;
    const end = texts.findIndex((other, place) => place > at && (RIGHT_TO_LEFT.test(other) || other === mirrored(text)));
    if (end > at && !RIGHT_TO_LEFT.test(texts[end]!)) [at, end].forEach(asLatin);
  });
  return classed;
}

function turnedFrom<Piece extends { level: number }>(pieces: Piece[], level: number): Piece[] {
  const turned: Piece[] = [];
  let run: Piece[] = [];
  for (const piece of pieces) {
    if (piece.level >= level) run.unshift(piece);
    else {
      turned.push(...run, piece);
      run = [];
    }
  }
  return [...turned, ...run];
}
