/*
 * Runs ranges of page labels through formatting, compacting and cleaning, and compares whole
 * results.
 */
import { expect, test } from 'vitest';
import { compactSpecs, formatSpec, labelStrings, normaliseRanges, specsFor, type LabelRange, type LabelStyle } from './labels';

const range = (start: number, style: LabelStyle, first = 1, prefix = ''): LabelRange => ({ start, style, prefix, first });

// 2600 is the last value written in letters: 2600 / 26 gives 100 of them, the most allowed. Beyond
// that, digits stand in.
test.each<[LabelStyle, number, string]>([
  ['D', 12, 'p12'],
  ['', 12, 'p'],
  ['r', 99, 'pxcix'],
  ['R', 1994, 'pMCMXCIV'],
  ['r', 4000, 'p4000'],
  ['a', 26, 'pz'],
  ['A', 28, 'pBB'],
  ['a', 2600, `p${'z'.repeat(100)}`],
  ['a', 2_000_000_000, 'p2000000000'],
])('style "%s" writes %i', (style, value, text) => {
  expect(formatSpec({ style, prefix: 'p', value })).toBe(text);
});

test('pages before the first range have their page numbers', () => {
  expect(labelStrings([range(3, 'r')], 5)).toEqual(['1', '2', '3', 'i', 'ii']);
});

test('the labels of single pages become the fewest ranges', () => {
  // The range at 4 stays because its number jumps from 2 to 5. The one added at 6 vanishes, since
  // numbers don't count without a style.
  const ranges = [range(0, 'r'), range(2, 'D'), range(4, 'D', 5), range(5, '', 1, 'Map')];
  expect(compactSpecs(specsFor([...ranges, range(6, '', 9, 'Map')], 8))).toEqual(ranges);
});

test('ranges are cleaned for writing', () => {
  // With nine pages, 9 is past the last index and 0.5 is no index. Of the two at 0 the later wins,
  // its unknown style emptied and its -3 raised to 1.
  const given = [range(2, 'a', 2.9), range(9, 'D'), range(0.5, 'D'), range(0, 'D'), range(0, 'Q' as LabelStyle, -3)];
  expect(normaliseRanges(given, 9)).toEqual([range(0, ''), range(2, 'a', 2)]);
});
