import { readFileSync } from 'node:fs';
import { beforeAll, expect, test } from 'vitest';
import { documentOf, readContent } from '../../../../test/support/fixtures/contentFixture';
import { startMuPDFInNode } from '../../../mupdf/node';
import { withCharacterMap } from '../shaping/writeFont';
import { registerSystemFonts } from './catalogue';
import { chooseFont } from './chooseFont';

const SOME_GLYPH = 40;
const latin = new Uint8Array(readFileSync('resources/fonts/LiberationSans-Regular.ttf'));
const withLetters = (letters: string) =>
  withCharacterMap(latin, new Map(Array.from(letters, sign => [sign.codePointAt(0)!, SOME_GLYPH])), {
    bold: false,
    italic: false,
  })!;
const chinese = withLetters('漢\ufffd');

beforeAll(async () => {
  await startMuPDFInNode();
  const faces = ['Bold', 'Regular'].flatMap(style =>
    ['Han Sans', 'Han Serif'].map(family => ({ family, style, bytes: chinese })),
  );
  const naskh = new Uint8Array(readFileSync('resources/fonts/NotoNaskhArabic-Regular.ttf'));
  registerSystemFonts([
    ...faces,
    { family: 'Liberation Sans', style: 'Regular', bytes: latin },
    { family: 'Noto Naskh Arabic', style: 'Regular', bytes: naskh },
    { family: 'Unjoined', style: 'Regular', bytes: withLetters('\u0628\u0645\u0646') },
  ]);
});

test.each([
  { family: 'SimHei', bold: false, chosen: 'Han Sans' },
  { family: 'SimHei', bold: true, chosen: 'Han Sans' },
  { family: 'SimSun', bold: false, chosen: 'Han Serif' },
])('Chinese in $family, bold $bold, gets that weight of $chosen', async ({ family, bold, chosen }) => {
  expect(await chooseFont(documentOf(''), undefined, '漢', { family, bold, italic: false })).toMatchObject({
    family: chosen,
    bold,
  });
});

test('Arabic is written in no font that lost the shapes in which its letters join', async () => {
  const wish = { family: 'Unjoined', bold: false, italic: false };
  expect((await chooseFont(documentOf(''), undefined, '\u0645\u0646', wish)).family).toBe('Noto Naskh Arabic');
});

test('Arial is of no fixed pitch, whatever its document says', async () => {
  const sketch = { fonts: '/F9<</Type/Font/Subtype/TrueType/BaseFont/ArialMT/FontDescriptor<</Flags 33>>>>' };
  const { model } = readContent('BT /F9 10 Tf (a) Tj ET', sketch);
  const [info] = [...model.fonts.values()];
  expect(info!.fixedPitch).toBe(true);
  expect((await chooseFont(documentOf(''), info, 'b', { bold: false, italic: false })).family).toBe('Liberation Sans');
});

test("letters that the document doesn't name are written in no font, though one of this computer draws their sign", async () => {
  const wish = { family: 'Han Sans', bold: false, italic: false };
  await expect(chooseFont(documentOf(''), undefined, '\ufffd\ufffd5', wish)).rejects.toThrow('no name in the file');
});
