/*
 * Checks that wordFont turns wide-lettered, unreadable and PostScript names into Word's families,
 * and that hasSmallCaps tells small capitals from Simplified Chinese.
 */
import { expect, test } from 'vitest';
import { hasSmallCaps, wordFont } from './wordFonts';

test.each([
  ['ＭＳ明朝', 'MS Mincho'],
  ['ＭＳ Ｐゴシック', 'MS PGothic'],
  ['\ufffd\ufffdx', 'Times New Roman'],
  ['ArialMT', 'Arial'],
])('a font that is called "%s" is %s in Word', (baseName, font) => {
  // The third name holds U+FFFD, so nothing is read from it and serif: true decides.
  expect(wordFont({ baseName, serif: true, fixedPitch: false, ascent: 900, descent: -200 }).font).toBe(font);
});

test('fonts of small capitals are known by their names, and those of Simplified Chinese are none', () => {
  const names = ['CMCSC10', 'Fact-SemiExpandedBold-SC700', 'EquityCapsA-Bold', 'NotoSansSC-Regular', 'NotoSansCJKsc-Light'];
  expect(names.map(baseName => hasSmallCaps({ baseName }))).toEqual([true, true, true, false, false]);
});
