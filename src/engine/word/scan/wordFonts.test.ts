import { expect, test } from 'vitest';
import { wordFont } from './wordFonts';

test.each([
  ['\ufffdl\ufffdr\ufffd\ufffd\ufffd\ufffd', 'MS Mincho'],
  ['\ufffdl\ufffdr \ufffdo\ufffdS\ufffdV\ufffdb\ufffdN', 'MS PGothic'],
  ['\ufffd\ufffdx', 'Times New Roman'],
  ['ArialMT', 'Arial'],
])('a font that is called "%s" is %s in Word', (baseName, font) => {
  expect(wordFont({ baseName, serif: true, fixedPitch: false, ascent: 900, descent: -200 }).font).toBe(font);
});
