import { expect, test } from 'vitest';
import { matchLetters } from './matchLetters';

// prettier-ignore
test.each([
  ['a new word borrows no letters from the next', ['many smart'], 'many small smart', 'many.....smart'],
  ['a letter more leaves the others', ['a cat', 'sat'], 'a coat\nsat', 'ac.atsat'],
  ['each retyped word keeps its own ends', ['one two', 'three'], 'ore tro three', 'o.et.othree'],
  ['two changes far apart', ['the first of all', 'the lines'], 'a first of all the limes', '.firstofalltheli.es'],
  ['ideographs count one by one', ['東京都'], '東の京都', '東.京都'],
])('%s', (_, lines, text, kept) => {
  const old = lines.join('').replace(/\s/g, '');
  expect(Array.from(matchLetters(lines, text), place => old[place] ?? '.').join('')).toBe(kept);
});
