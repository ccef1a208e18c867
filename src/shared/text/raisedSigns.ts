// Writes the figures that a page raises as signs of their own: "10⁵" in plain figures is another number.
import type { TextChar } from '../operations/core';

const RAISED = new Map([...'0⁰1¹2²3³4⁴5⁵6⁶7⁷8⁸9⁹+⁺/⁄'].flatMap((c, at, signs) => (at % 2 ? [] : [[c, signs[at + 1]!] as const])));
/** A hyphen or a dash of any kind. */
const MINUS = '⁻';

/** Every unit keeps its place. */
export const withRaisedSigns = (chars: readonly TextChar[]) =>
  chars.map(({ c, isRaised }) => (isRaised ? (RAISED.get(c) ?? MINUS) : c)).join('');
