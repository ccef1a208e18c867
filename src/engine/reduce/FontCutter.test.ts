import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { buildFont, viewOf } from '../../shared/text/buildFont';
import { latinText } from '../base/latinText';
import { streamBytes } from '../base/pdfObjects';
import { readTables } from '../../shared/text/readFont';
import { cutProgram } from './FontCutter';

/** MuPDF's own Helvetica, whose outlines are of the PostScript kind, with the tables that make a file of it. */
function postScriptFont(): Uint8Array {
  const font = new mupdf.PDFDocument().addFont(new mupdf.Font('Helvetica'));
  const outlines = streamBytes(font.get('DescendantFonts', 0, 'FontDescriptor', 'FontFile3'));
  const [, digits = ''] = /(?:\x1d|\x1c)([^]{2}|[^]{4})\x11/.exec(latinText(outlines.subarray(0, 2000))) ?? [];
  const glyphs = viewOf(outlines).getUint16(parseInt(Buffer.from(digits, 'latin1').toString('hex'), 16));
  const other = readTables(readFileSync('resources/fonts/LiberationSans-Regular.ttf'))!;
  const lines = other.get('hhea')!.slice();
  viewOf(lines).setUint16(34, 1);
  return buildFont('OTTO', [
    { tag: 'CFF ', data: outlines },
    { tag: 'head', data: other.get('head')! },
    { tag: 'hhea', data: lines },
    { tag: 'hmtx', data: new Uint8Array(2 + 2 * glyphs) },
    { tag: 'maxp', data: Uint8Array.of(0, 0, 0x50, 0, glyphs >> 8, glyphs & 255) },
  ]);
}

function isDrawn(program: Uint8Array, glyph: number): boolean {
  const pdf = new mupdf.PDFDocument();
  const font = pdf.addFont(new mupdf.Font('Cut', program));
  const content = `BT /F 20 Tf 5 5 Td <${glyph.toString(16).padStart(4, '0')}> Tj ET`;
  pdf.insertPage(0, pdf.addPage([0, 0, 30, 30], 0, { Font: { F: font } }, content));
  return pdf
    .loadPage(0)
    .toPixmap(mupdf.Matrix.identity, mupdf.ColorSpace.DeviceGray)
    .getPixels()
    .some(grey => grey < 99);
}

test('of a font of the PostScript kind only the wanted glyphs are left, under their ids', async () => {
  const engine = await startTestEngine();
  const program = postScriptFont();
  expect(cutProgram(program, [36])).toBeUndefined();
  await engine.open(numberedPages(1), { unsaved: true }); // as after a crash: such work may hold whole fonts
  const cut = cutProgram(program, [36])!;
  expect([36, 37].map(glyph => [isDrawn(program, glyph), isDrawn(cut, glyph)])).toEqual([
    [true, true],
    [true, false],
  ]);
  expect(cut.length).toBeLessThan(program.length / 5);
});
