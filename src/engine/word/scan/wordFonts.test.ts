import { expect, test } from 'vitest';
import { wordFont } from './wordFonts';

test.each([
  ['ＭＳ明朝', 'MS Mincho'],
  ['ＭＳ Ｐゴシック', 'MS PGothic'],
  ['\ufffd\ufffdx', 'Times New Roman'],
  ['ArialMT', 'Arial'],
])('a font that is called "%s" is %s in Word', (baseName, font) => {
  expect(wordFont({ baseName, serif: true, fixedPitch: false, ascent: 900, descent: -200 }).font).toBe(font);
});
