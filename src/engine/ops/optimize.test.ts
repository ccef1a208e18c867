import { readFileSync } from 'node:fs';
import { expect, onTestFinished, test, vi } from 'vitest';
import { pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { BALANCED, photo, withImage } from '../../../test/support/fixtures/sizeFixture';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { MEMORY_CHECKPOINT } from '../../shared/limits';
import type { ReduceSettings } from '../../shared/reduceSettings';
import { addFontSafe } from '../resources/undoSafe';

const engine = await startTestEngine();

async function reduced(file: Uint8Array, changed: Partial<ReduceSettings> = {}) {
  const { docId } = await engine.open(file);
  const settings = { ...BALANCED, ...changed };
  return { docId, settings, ...(await engine.call('optimize.reduce', { docId, settings, baselineSize: file.length })) };
}

const MASK = '/SMask 7 0 R';
const JPEG = (quality: number) => ({ data: photo('jpeg', quality), entries: '/Filter/DCTDecode' });

test.each([
  { why: 'a photo at 300 dpi', image: {}, becomes: 'jpeg DeviceRGB 150' },
  { why: 'one at the threshold keeps its pixels', image: { drawnAt: [200] }, becomes: 'jpeg DeviceRGB 300' },
  { why: 'the largest drawing counts', image: { drawnAt: [600, 250] }, becomes: 'jpeg DeviceRGB 180' },
  { why: 'a page with larger units shows it larger', image: { unit: 2 }, becomes: 'jpeg DeviceRGB 300' },
  { why: 'lossless stays lossless', image: {}, settings: { convertLossless: false }, becomes: 'raw DeviceRGB 150' },
  { why: 'made grey', image: {}, settings: { grayscale: true }, becomes: 'jpeg DeviceGray 150' },
  { why: 'a soft mask keeps it from JPEG', image: { entries: MASK }, becomes: 'raw DeviceRGB 150' },
  { why: 'a masked JPEG that would grow', image: { ...JPEG(50), entries: `/Filter/DCTDecode${MASK}`, drawnAt: [201] } },
  { why: 'a JPEG that would not shrink', image: { ...JPEG(50), drawnAt: [100] } },
  { why: 'a JPEG that is cut off', image: { ...JPEG(100), data: photo('jpeg', 100).slice(0, 40_000) } },
  { why: 'an indexed colour space given by reference', image: { space: '8 0 R' } },
  { why: 'inks', image: { space: '/DeviceCMYK', data: photo('raw').repeat(2) } },
  { why: 'transparency in the data', image: { entries: '/SMaskInData 1' } },
  { why: 'a colour key', image: { entries: '/Mask[0 0 0 0 0 0]' } },
])('$why: $becomes', async ({ image, settings, becomes }) => {
  const { imagesFound, replacements } = await reduced(withImage(image), settings);
  expect(imagesFound).toBe(1);
  expect(replacements.map(({ encoding, colorSpace, width }) => `${encoding} ${colorSpace} ${width}`)[0]).toBe(becomes);
});

test('the next save has the size that was promised, and the picture stands as it stood', async () => {
  const { docId, settings, replacements, afterSize } = await reduced(withImage({}));
  const draw = async () => (await engine.call('core.render', { docId, pageId: 1, scale: 0.2 })).pixels!;
  const before = await draw();
  expect((await engine.call('optimize.apply', { docId, settings, replacements })).imagesReplaced).toBe(1);
  expect((await engine.call('core.save', { docId })).bytes.byteLength).toBe(afterSize);
  expect(Math.max(...(await draw()).map((sample, at) => Math.abs(sample - before[at]!)))).toBeLessThan(24);
});

test('a file that only its writing makes smaller is unsaved until then, without a step', async () => {
  const file = pdfOfPages([{ text: 'Page', content: '% padding'.repeat(5000) }]);
  const { docId, settings, kept, replacements } = await reduced(file);
  const applied = await engine.call('optimize.apply', { docId, settings, replacements });
  expect([kept, applied]).toMatchObject([false, { canBeUndone: false, dirty: true, journal: { steps: [] } }]);
  const { revision } = await engine.call('core.save', { docId });
  expect(await engine.call('core.markSaved', { docId, revision })).toMatchObject({ dirty: false });
});

test('it is told when the undo history had to start afresh', async () => {
  const { docId, settings, replacements } = await reduced(withImage({}));
  vi.spyOn(engine.context, 'memory').mockReturnValue(MEMORY_CHECKPOINT + 1);
  onTestFinished(() => void vi.restoreAllMocks());
  const applied = await engine.call('optimize.apply', { docId, settings, replacements });
  expect(applied).toMatchObject({ canBeUndone: false, historyDropped: true });
});

test('a file that would not be smaller is kept; settings that make no sense are refused', async () => {
  const { docId, settings } = await reduced(withImage({}));
  expect(await engine.call('optimize.reduce', { docId, settings, baselineSize: 100 })).toMatchObject({
    kept: true,
    afterSize: 100,
    replacements: [],
  });
  await expect(reduced(withImage({}), { targetDpi: NaN })).rejects.toThrow('Choose a target resolution');
  await expect(reduced(withImage({}), { thresholdDpi: 100 })).rejects.toThrow('The threshold must be');
});

test("the form's fonts stay whole, a font of ours that was cut is not used again, and Undo makes it whole", async () => {
  const { docId } = await engine.open(pdfOfPages([{ content: 'BT /Form 9 Tf <0024> Tj /Ours 9 Tf <0024> Tj ET' }]));
  const { pdf } = engine.context.get(docId);
  const add = (name: string) => addFontSafe(pdf, new mupdf.Font(name, readFileSync(`resources/fonts/${name}-Regular.ttf`)), name);
  engine.context.mutate(docId, 'Add fonts', 'all', () => {
    pdf
      .findPage(0)
      .get('Resources')
      .put('Font', { Form: add('LiberationSans'), Ours: add('Carlito') });
    pdf
      .getTrailer()
      .get('Root')
      .put('AcroForm', { Fields: [], DR: { Font: { Form: add('LiberationSans') } } });
  });
  const fontOf = (name: string) => pdf.findPage(0).get('Resources', 'Font', name);
  const lengths = () =>
    ['Form', 'Ours'].map(name => fontOf(name).get('DescendantFonts', 0, 'FontDescriptor', 'FontFile2').readStream().length);
  const whole = lengths();

  await engine.call('optimize.apply', { docId, settings: BALANCED, replacements: [] });
  expect(lengths().map((length, index) => length < whole[index]!)).toEqual([false, true]);
  engine.context.mutate(docId, 'Write more', 'all', () =>
    expect(add('Carlito').asIndirect()).not.toBe(fontOf('Ours').asIndirect()),
  );
  await engine.call('core.gotoHistory', { docId, position: 1 });
  expect(lengths()).toEqual(whole);
});

const LETTER = 'BT /Whole 30 Tf 5 5 Td <0030> Tj ET';
const withLetter = (entries: string) => stream(LETTER, `/BBox[0 0 50 50]/Resources<</Font 6 0 R>>${entries}`);
const FORM = withLetter('/Subtype/Form');
const annotation = (entries: string) => ({ entries: `/Annots[<</Subtype/Stamp/Rect[0 0 50 50]${entries}>>]` });

// Object 6 is the list of fonts, and the row's objects follow it.
test.each([
  { where: 'in a comment that shows', page: annotation('/AP<</N 7 0 R>>'), objects: [FORM], isCut: true },
  { where: 'in a hidden comment', page: annotation('/F 2/AP<</N 7 0 R>>'), objects: [FORM] },
  { where: 'in a state that is not chosen', page: annotation('/AS/Off/AP<</N<</Yes 7 0 R>>>>'), objects: [FORM] },
  { where: 'in a pattern', page: { resources: '/Pattern<</P 7 0 R>>' }, objects: [withLetter('/PatternType 1')] },
  {
    where: 'in a form in a soft mask',
    page: { resources: '/ExtGState<</G<</SMask<</S/Alpha/G 8 0 R>>>>>>' },
    objects: [FORM, stream('/Inner Do', '/Subtype/Form/BBox[0 0 50 50]/Resources<</XObject<</Inner 7 0 R>>>>')],
  },
])('a font that also draws a letter $where keeps it', async ({ page, objects, isCut = false }) => {
  const content = 'BT /Whole 9 Tf <0024> Tj ET';
  const { docId } = await engine.open(pdfOfPages([{ ...page, content }], { objects: ['<<>>', ...objects] }));
  const { pdf } = engine.context.get(docId);
  const program = readFileSync('resources/fonts/LiberationSans-Regular.ttf');
  const fonts = pdf.newIndirect(6);
  engine.context.mutate(docId, 'Add font', 'all', () => {
    fonts.put('Whole', addFontSafe(pdf, new mupdf.Font('Whole', program), 'Whole'));
    pdf.findPage(0).get('Resources').put('Font', fonts);
  });
  await engine.call('optimize.apply', { docId, settings: BALANCED, replacements: [] });
  const left = fonts.get('Whole', 'DescendantFonts', 0, 'FontDescriptor', 'FontFile2').readStream();
  expect(left.length < program.length).toBe(isCut);
});
