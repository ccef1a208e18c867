import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { programFolder } from '../../main/programFolder';

/** The numbers of the font's glyphs, as a page shows them from the left: "می دیگر یک ک گ می مس". */
const WORDS = [[248, 485], [596, 485], [399], [375], [376, 598], [212, 401, 598, 181], [596, 485]];
const WIDTHS = '/W[181[414]212[404]248[1017]375[722 776]399[722]401[459]485[456]596[687]598[343]]';
/** The final yeh and keheh and the medial gaf are left out, as in files of TeX; and the final seen, which looks nearly like that yeh. */
const TOLD = new Map([
  [399, 'گ'],
  [375, 'ک'],
  [598, 'ی'],
  [212, 'ر'],
  [181, 'د'],
  [485, 'م'],
]);

test('Persian letters are known in the shapes that a file doesn’t tell', async () => {
  const program = (await readFile(`${programFolder}/resources/fonts/NotoNaskhArabic-Regular.ttf`)).toString('latin1');
  const hex = (code: number) => code.toString(16).padStart(4, '0');
  const first = pageObject(1);
  const map = [...TOLD].map(([code, letter]) => `<${hex(code)}> <${hex(letter.charCodeAt(0))}>`);
  const system = '/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>';
  const descriptor = `<</Type/FontDescriptor/FontName/Naskh/Flags 4/Ascent 900/Descent -400/FontFile2 ${first + 2} 0 R>>`;
  const descendant = `<</Type/Font/Subtype/CIDFontType2/BaseFont/Naskh${system}/CIDToGIDMap/Identity${WIDTHS}/FontDescriptor ${descriptor}>>`;
  const shown = WORDS.map(word => `<${word.map(hex).join('')}>`).join(' -300 ');
  const engine = await startTestEngine();
  const { docId } = await engine.open(
    pdfOfPages([{ content: `BT /F2 12 Tf 40 700 Td [${shown}] TJ ET`, resources: `/Font<</F2 ${first} 0 R>>` }], {
      objects: [
        `<</Type/Font/Subtype/Type0/BaseFont/Naskh/Encoding/Identity-H/DescendantFonts[${descendant}]/ToUnicode ${first + 1} 0 R>>`,
        stream(
          `1 begincodespacerange <0000><ffff> endcodespacerange ${map.length} beginbfchar ${map.join(' ')} endbfchar endcmap`,
        ),
        stream(program),
      ],
    }),
  );
  expect((await engine.call('core.text', { docId, pageId: 1 })).text.trim()).toBe('می دیگر یک ک گ می م\ufffd');
});
