/*
 * Feeds arabicShapes codes with their text and width, and a table of widths by shape, then
 * compares the shapes chosen.
 */
import { expect, test } from 'vitest';
import { arabicShapes } from './arabicForms';

/**
 * Signs and digits alternate, a digit being the width in hundreds: ﺑ3 becomes 300.
 */
const WIDTHS = new Map(
  [...'ﺏ9ﺐ9ﺑ3ﺒ3ﺍ2ﺎ3ﻻ6ﻼ6'].reduce<[string, number][]>(
    (pairs, sign, at, all) => (at % 2 ? pairs : [...pairs, [sign, 100 * Number(all[at + 1])]]),
    [],
  ),
);

// prettier-ignore
test.each<{ why: string; told: [code: number, text: string, width: number][]; drawn: string }>([
  { why: 'all shapes of a letter', told: [[5, 'ب', 940], [6, 'ب', 960], [7, 'ب', 300], [8, 'ب', 330]], drawn: 'ﺏﺐﺑﺒ' },
  { why: 'the narrow ones, among others', told: [[5, 'ب', 900], [7, 'ب', 300], [9, 'ا', 200]], drawn: 'ﺏﺑﺍ' },
  { why: 'a pair that has a glyph of its own', told: [[5, 'لا', 600], [6, 'لا', 600]], drawn: 'ﻻﻼ' },
  { why: 'a shape that the file tells stays, and the bare letter is another', told: [[4, 'ب', 900], [5, 'ﺏ', 900], [8, 'ا', 200], [9, 'ا', 200]], drawn: 'ﺐ ﺍﺎ' },
])('$why', ({ told, drawn }) => {
  const shapes = arabicShapes(told.map(([code, text, width]) => ({ code, text, width })), shape => WIDTHS.get(shape));
  // A code without an answer shows as a blank, as code 5 in the last case, told as ﺏ already.
  expect(told.map(([code]) => shapes.get(code) ?? ' ').join('')).toBe(drawn);
});
