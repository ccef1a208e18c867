// Turns what is seen on a line into what is read: the bidirectional rules undone.
import createBidi from 'bidi-js';

export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
const LETTER = /\p{L}/u;
const DIGIT = /^\p{N}/u;
const OPENING = /^[([{<«‹]$/;
const CLOSING = /^[)\]}>»›]$/;

let bidi: ReturnType<typeof createBidi> | undefined;

export function mirrored(char: string): string {
  return (bidi ??= createBidi()).getMirroredCharacter(char) ?? char;
}

/** Some files name a bracket by its shape on the page, others by what it is: an opening one comes first. */
export function showsMirrored(texts: string[]): boolean {
  const bracket = texts.find(text => OPENING.test(text) || CLOSING.test(text));
  return bracket !== undefined && CLOSING.test(bracket);
}

/** `texts` stand from the left to the right. Answers their places in reading order. An odd level runs from right to left. */
export function readFromSight(texts: string[], isRightToLeft: boolean): { at: number; level: number }[] {
  bidi ??= createBidi();
  const classed = withLatinRuns(texts);
  const order = texts.map((_, at) => at);
  if (isRightToLeft) order.reverse();
  const inOrder = order.map(at => classed[at]!);
  const isMirrored = isRightToLeft && showsMirrored(inOrder);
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
    if (beginsNumber || (readsOn && DIGIT.test(text))) asLatin(at);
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
