// The half-space of Persian, which keeps the parts of a word together without joining their letters.
import type { PlacedLetter } from './placedLetters';

export const HALF_SPACE = '\u200c';
/** Of the letters' size. */
const SAME_EDGE = 0.05;

type Placed = Omit<PlacedLetter, 'baseline'>;

/** TeX draws it as a blank, and goes back over it: the blank lies on the letter before it, one of the `letters`. */
export function isHalfSpace(blank: Placed, letters: (Placed | undefined)[]): boolean {
  const liesOn = (letter?: Placed) =>
    letter !== undefined &&
    /\p{Script=Arabic}/u.test(letter.text) &&
    letter.end > letter.start &&
    Math.abs(letter.start - blank.start) < SAME_EDGE * blank.size;
  return letters.some(liesOn);
}
