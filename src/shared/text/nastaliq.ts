// The letters of Nastaliq, in which Urdu is usually set, climb from the end of a word to its start: no two need stand at one height.
import type { PlacedLetter } from './placedLetters';

const ARABIC = /\p{Script=Arabic}/u;
/** Shares of the letters' size. */
const NO_WIDTH = 0.01;
const TOUCHING = 0.45;
const [LOWEST_STEP, HIGHEST_STEP] = [0.02, 0.8];
const [FEWEST_STEPS, LEAST_SHARE] = [3, 0.2];

export const mayClimb = (text: string) => ARABIC.test(text);

/** True for letters that stand side by side, whatever their heights. */
export const touches = (a: PlacedLetter, b: PlacedLetter) =>
  Math.max(a.start, b.start) - Math.min(a.end, b.end) < TOUCHING * Math.max(a.size, b.size) &&
  Math.abs(a.baseline - b.baseline) < HIGHEST_STEP * Math.max(a.size, b.size);

/** Told by the steps between letters that are drawn one after the other: fonts have any names. */
export function climbs(drawn: Iterable<PlacedLetter>): boolean {
  let [steps, neighbours] = [0, 0];
  let last: PlacedLetter | undefined;
  for (const letter of drawn) {
    if (!mayClimb(letter.text) || letter.end - letter.start < NO_WIDTH * letter.size) continue;
    if (last && touches(last, letter)) {
      neighbours++;
      if (Math.abs(letter.baseline - last.baseline) > LOWEST_STEP * letter.size) steps++;
    }
    last = letter;
  }
  return steps >= FEWEST_STEPS && steps > LEAST_SHARE * neighbours;
}
