/*
 * Checks withDrawnLetters on one hand-made line of Persian letters, given without a letter that is
 * among the drawn ones.
 */
import { expect, test } from 'vitest';
import type { TextChar, TextLine } from '../shared/operations/core';
import { withDrawnLetters } from './drawnLetters';
import { extentOf } from './linePlaces';

/** Each letter is 5 points wide, from its place on. */
function lineOf(letters: [c: string, place: number][]): TextLine {
  const chars = letters.map(([c, x]): TextChar => ({
    c,
    origin: [x, 10],
    quad: [x, 0, x + 5, 0, x, 10, x + 5, 10],
    font: 'Courier',
    size: 10,
    bidi: 1,
  }));
  return { text: letters.map(([c]) => c).join(''), bbox: extentOf(chars), direction: [1, 0], chars };
}

test('a letter that was dropped beside a half-space comes back, and the half-space stays', () => {
  const given = lineOf([
    ['و', 20],
    ['\u200c', 10],
    ['ب', 0],
  ]);
  const drawn = lineOf([
    ['و', 20],
    ['ه', 15],
    [' ', 10],
    ['ب', 0],
  ]);
  expect(withDrawnLetters([[given]], [drawn])[0]![0]!.text).toBe('وه\u200cب');
});
