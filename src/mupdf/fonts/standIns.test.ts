// Fonts that a file only names, in scripts for which MuPDF has no letters.
import { readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { DESCRIPTOR, missingFont } from '../../../test/support/fixtures/missingFont';
import { pageObject, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { draw } from '../drawing/draw';
import { mupdf } from '../library';
import { startMuPDFInNode } from '../node';
import { lacksLetters } from './standIns';

beforeAll(startMuPDFInNode);

const SIZE = 40;
/**
 * The path is relative, so the tests must run from the folder that holds resources.
 */
const shipped = (name: string) => new mupdf.Font(name, readFileSync(`resources/fonts/${name}.ttf`));

/** As letters that stand in are as wide as the file says, it tells the widths of those that ours have. */
interface Sample {
  letters: string[];
  font: string;
}
const widthsOf = ({ letters, font }: Sample) =>
  letters.map(letter => {
    const program = shipped(font);
    // advanceGlyph answers a part of the em, and a PDF tells widths in thousandths: 0.6 becomes
    // 600.
    return Math.round(1000 * program.advanceGlyph(program.encodeCharacter(letter.codePointAt(0)!)));
  });

function byNumber(sample: Sample): Uint8Array {
  const { objects, shown } = missingFont(pageObject(1), sample.letters, widthsOf(sample));
  return page(shown, objects);
}

function byName(sample: Sample): Uint8Array {
  // ש, U+05E9, becomes /uni05E9. The names begin at code 65, so four letters are shown as "ABCD".
  const names = sample.letters
    .map(letter => `/uni${letter.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`)
    .join('');
  // Flag 4 marks a symbolic font, 32 one that isn't, whose letters its Encoding tells. The
  // replacement does nothing if the descriptor lacks that exact text.
  const font = `<</Type/Font/Subtype/TrueType/BaseFont/Missing/Encoding<</Differences[65${names}]>>${DESCRIPTOR.replace('Flags 4', 'Flags 32')}/FirstChar 65/LastChar ${64 + sample.letters.length}/Widths[${widthsOf(sample).join(' ')}]>>`;
  return page(`(${sample.letters.map((_, index) => String.fromCharCode(65 + index)).join('')})`, [font]);
}

/**
 * The font is looked up as pageObject(1), so it must be the first of the objects.
 */
const page = (shown: string, objects: string[]) =>
  pdfOfPages(
    [{ size: [300, 80], content: `BT /T ${SIZE} Tf 20 30 Td ${shown} Tj ET`, resources: `/Font<</T ${pageObject(1)} 0 R>>` }],
    { objects },
  );

/** The darkness of each pixel as our font draws the letters. */
function drawnDirectly({ letters, font }: Sample): number[] {
  const program = shipped(font);
  const pixmap = new mupdf.Pixmap(mupdf.ColorSpace.DeviceRGB, [0, 0, 300, 80], true);
  pixmap.clear(255);
  const device = new mupdf.DrawDevice(mupdf.Matrix.identity, pixmap);
  const text = new mupdf.Text();
  let x = 20;
  for (const [index, width] of widthsOf({ letters, font }).entries()) {
    const codePoint = letters[index]!.codePointAt(0)!;
    // A PDF measures from the bottom and a pixmap from the top: the baseline at 30 of 80 is 50
    // here, and -SIZE turns the letters over.
    text.showGlyph(program, [SIZE, 0, 0, -SIZE, x, 50], program.encodeCharacter(codePoint), codePoint);
    x += (SIZE * width) / 1000;
  }
  device.fillText(text, mupdf.Matrix.identity, mupdf.ColorSpace.DeviceGray, [0], 1);
  device.close();
  return darkness(pixmap.getPixels());
}

/**
 * Counts on four bytes a pixel, hence the pixmap with alpha above. The text is black on white, so
 * the first channel is enough.
 */
const darkness = (pixels: Uint8ClampedArray) => Array.from({ length: pixels.length / 4 }, (_, at) => 255 - pixels[4 * at]!);

// Letters are listed from left to right, as they are drawn, so the Hebrew word stands here in
// reverse.
test.each([
  { script: 'Arabic', file: byNumber, font: 'NotoNaskhArabic-Regular', letters: [...'ﻪﺼﻧ٤ﻻ'] },
  { script: 'Hebrew', file: byName, font: 'NotoSansHebrew-Regular', letters: [...'םולש'] },
  { script: 'Thai', file: byNumber, font: 'NotoSansThai-Regular', letters: [...'สวัสดี'] },
  { script: 'Devanagari', file: byName, font: 'NotoSansDevanagari-Regular', letters: [...'नमक'] },
])('$script letters of a missing font are drawn', ({ file, ...sample }) => {
  const shown = mupdf.Document.openDocument(file(sample), 'application/pdf').loadPage(0);
  const drawn = darkness(draw(shown, mupdf.Matrix.identity).pixels);
  const expected = drawnDirectly(sample);
  const ink = expected.reduce((sum, value) => sum + value, 0);
  expect(ink).toBeGreaterThan(10_000);
  // A page left blank would give 1, and letters wholly beside their places 2.
  expect(expected.reduce((sum, value, at) => sum + Math.abs(value - drawn[at]!), 0) / ink).toBeLessThan(0.1);
});

test.each([
  { why: 'all can be drawn', letters: [...'שלום'], lacks: false },
  { why: 'no font here has one of them', letters: [...'שლ'], lacks: true },
  { why: 'no font here has any', letters: [...'ქართ'], lacks: true },
])('a page tells whether it lacks letters: $why', ({ letters, lacks }) => {
  const sample = { letters, font: 'NotoSansHebrew-Regular' };
  const shown = mupdf.Document.openDocument(byNumber(sample), 'application/pdf').loadPage(0);
  draw(shown, mupdf.Matrix.identity);
  expect(lacksLetters(shown)).toBe(lacks);
});

test('a map that tells codes beyond all fonts, and numbers that are no characters, leaves the library sound', () => {
  const wrong = '3 beginbfrange <00012340><00012380><05d0> <00013000><fffffff0><05d0> <0001><0002><7fffffff> endbfrange';
  const { objects, shown } = missingFont(pageObject(1), [...'שלום'], undefined, wrong);
  const damaged = mupdf.Document.openDocument(page(shown, objects), 'application/pdf').loadPage(0);
  expect(darkness(draw(damaged, mupdf.Matrix.identity).pixels).some(value => value > 200)).toBe(true);
  expect(lacksLetters(damaged)).toBe(false);
});
