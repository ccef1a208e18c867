import { beforeAll, describe, expect, test } from 'vitest';
import { compareText } from '../../../test/corpus/content/compareText';
import { roundTrip } from '../../../test/corpus/content/roundTrip';
import { documentOf, form, readContent, rounded } from '../../../test/support/fixtures/contentFixture';
import { stream } from '../../../test/support/fixtures/pdfFile';
import { startMuPDFInNode } from '../../mupdf/node';

beforeAll(startMuPDFInNode);

const composite = (encoding: string) =>
  `<</Type/Font/Subtype/Type0/BaseFont/Helvetica/Encoding/${encoding}/ToUnicode 10 0 R/DescendantFonts[<</Type/Font/Subtype/CIDFontType2
    /BaseFont/Helvetica/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/FontDescriptor<</FontName/Helvetica/Flags 32>>
    /DW 700/W[32[300 450]]/W2[33[-800 200 700]]>>]>>`;
const standard = (name: string, encoding = '') => `<</Type/Font/Subtype/Type1/BaseFont/${name}${encoding}>>`;
const sketch = {
  fonts: `/H${composite('Identity-H')}/V${composite('Identity-V')}/Own${standard('Times-Roman')}/Sym${standard('Symbol')}
    /Mac${standard('Helvetica', '/Encoding/MacRomanEncoding')}/Odd${standard('Helvetica', '/Encoding<</Differences[1/logicalnot/brokenbar]>>')}`,
  resources: '/XObject<</X 11 0 R>>/Properties<</Named<</ActualText<FEFF03A9>>>>>',
  objects: [
    stream('1 beginbfrange <0020> <007e> <0020> endbfrange'),
    form('BT (in a form) Tj ET', '/BBox[0 0 99 99]/Matrix[0 1 -1 0 9 9]'),
  ],
};

test('a run tells where each glyph lies', () => {
  const { runs, details } = readContent('2 0 0 3 0 0 cm BT /F1 10 Tf 5 6 Td 1 Tc 50 Tz 2 Ts [(A) -1000 (B)] TJ ET');
  expect(rounded(runs)).toMatchObject([
    {
      ...{ text: 'AB', fontKey: '4', fontResName: 'F1', size: 10, userSize: 30, userScale: [2, 3], editable: true },
      ...{ textMatrix: [1, 0, 0, 1, 5, 6], charSpacing: 1, hScale: 50, rise: 2, bbox: [10, 17.79, 34.34, 45.54] },
      glyphs: [
        { code: 65, unicode: 'A', byteLength: 1, origin: [10, 24], bbox: [10, 17.79, 16.67, 45.54], advance: 3.835 },
        { code: 66, origin: [27.67, 24], textMatrix: [1, 0, 0, 1, 13.835, 6] },
      ],
    },
  ]);
  expect(rounded([details[0]!.before.tm[4], details[0]!.after.tm[4], details[0]!.after.lm[4]])).toEqual([5, 17.67, 5]);
});

test('the state before " is that before its own spacing and line move', () => {
  const [detail] = readContent('BT /F1 10 Tf 12 TL 3 4 (a) " ET').details;
  expect(detail).toMatchObject({
    before: { wordSpacing: 0, tm: [1, 0, 0, 1, 0, 0] },
    object: { wordSpacing: 3, charSpacing: 4, textMatrix: [1, 0, 0, 1, 0, -12] },
  });
});

test('numbers alone make a run without glyphs, and a font that shows nothing is listed too', () => {
  const { runs, model } = readContent('BT /Own 1 Tf /F1 10 Tf 3 4 Td [-500] TJ ET', sketch);
  expect(runs).toMatchObject([{ glyphs: [], text: '', bbox: [3, 4, 3, 4] }]);
  expect([...model.fonts.values()].map(font => font.baseName)).toEqual(['Times-Roman', 'Helvetica']);
});

test('actual text comes from the innermost marked content that has one', () => {
  const content = `BT /F1 9 Tf /A <</ActualText (one)>> BDC /B BMC (a) Tj /C /Named BDC (b) Tj EMC
    /D <</ActualText ()>> BDC (c) Tj EMC EMC (d) Tj EMC (e) Tj ET`;
  expect(readContent(content, sketch).runs.map(run => [run.markedContent.join(''), run.actualText, run.actualTextSpan])).toEqual([
    ['AB', 'one', 'p0/s0/marked2'],
    ['ABC', 'Ω', 'p0/s0/marked5'],
    ['ABD', '', 'p0/s0/marked8'],
    ['A', 'one', 'p0/s0/marked2'],
    ['', undefined, undefined],
  ]);
});

describe('beside MuPDF', () => {
  const hexOf = (first: number, last: number) =>
    Buffer.from(Array.from({ length: last - first + 1 }, (_, at) => first + at)).toString('hex');

  test.each([
    ['line moves', `BT /F1 12 Tf 50 700 Td (a) Tj 5 -14 TD (b) Tj T* (c) Tj (d) ' 2 1 (e f) " 9 TL T* (g) Tj ET`],
    ['spacing', 'BT /F1 12 Tf 2 Tc 7 Tw 80 Tz 3 Ts 50 700 Td [(a b) 250 (c) -33.3 (d)] TJ (e) Tj ET'],
    ['matrices', '.8 .6 -.6 .8 300 50 cm BT /F1 -2 Tf 9 1 2 9 30 40 Tm (ab) Tj 1 2 Td (c) Tj ET BT (d) Tj ET'],
    ['the text position outlasting Q', 'BT /F1 12 Tf 50 50 Td q 5 Tc 20 20 Td (ab) Tj Q (cd) Tj ET'],
    ['every render mode', [0, 1, 2, 3, 4, 5, 6, 7].map(mode => `q BT /F1 12 Tf ${mode} Tr 9 ${mode}0 Td (ab) Tj ET Q`).join(' ')],
    ['a form that inherits the font', '/F1 12 Tf 2 Tc 1 0 0 1 200 200 cm /X Do'],
    ['two-byte codes, without word spacing', 'BT /H 12 Tf 9 Tw 50 50 Td <002100200041> Tj <0042> Tj ET'],
    ['vertical writing', 'BT /V 12 Tf 1 Tc 50 500 Td [<00210041> 300 <0042>] TJ <0021> Tj ET'],
    ['the widths of WinAnsiEncoding', `BT /F1 4 Tf <${hexOf(32, 126)}> Tj <9f${hexOf(174, 255)}> Tj ET`],
    ['the widths of MacRomanEncoding', `BT /Mac 4 Tf <${hexOf(128, 172)}> Tj <${hexOf(222, 239)}${hexOf(241, 255)}> Tj ET`],
    [
      'the widths of StandardEncoding',
      `BT /Own 4 Tf <${hexOf(32, 126)}${hexOf(161, 175)}b1b4b6bdbfc1c8cad0e1e3e8ebf1f5f8fb> Tj (x) Tj ET`,
    ],
    ['the Symbol font', 'BT /Sym 12 Tf 9 9 Td (ab Wp\xa5) Tj ET'],
    [
      'an inline image between texts',
      'BT /F1 9 Tf (a) Tj ET q 9 0 0 9 50 50 cm BI /W 4/H 1/CS/G ID  EI \nEI Q BT 9 9 Td (b) Tj ET',
    ],
  ])('%s', (_, content) => {
    const open = () => documentOf(content, { ...sketch, entries: '/Rotate 90/CropBox[-10 -20 590 780]' });
    expect(readContent(content, sketch).runs.length).toBeGreaterThan(0);
    expect(compareText(open(), 0)).toEqual(new Map());
    expect(roundTrip(open(), open(), 0)).toBe('same pixels');
  });
});

describe('codes without text', () => {
  const texts = (content: string) => readContent(`BT /Odd 10 Tf ${content} ET`, sketch).runs.map(run => run.text);

  test('take their characters and boxes from the extracted text, and stay refused', () => {
    const content = 'BT /Odd 10 Tf 50 50 Td (f\x01te) Tj ( next) Tj ET';
    const { runs, model } = readContent(content, sketch);
    const [unread] = readContent(content, sketch, { fallback: false }).runs;
    expect(unread!.text).toBe('fte');
    expect(runs).toMatchObject([
      { text: 'f¬te', editable: false, editability: { move: false }, renderBBox: unread!.renderBBox },
      { text: ' next', editable: true },
    ]);
    expect(runs[0]!.bbox).not.toEqual(unread!.bbox);
    expect(runs[0]!.pageBBox[1]).toBeCloseTo(800 - runs[0]!.bbox[3]);
    expect(model.warnings).toEqual(['Unsupported font codes use MuPDF structured-text fallback; these runs are not editable']);
  });

  test('keep their places where the file states their text, which the library gives places of its own', () => {
    const content = 'BT /Odd 10 Tf 50 50 Td /Span<</ActualText(abc)>>BDC (f\x01te) Tj EMC ET';
    const placesOf = (fallback: boolean) =>
      readContent(content, sketch, { fallback }).runs.flatMap(run => run.glyphs.map(({ origin }) => origin));
    expect(placesOf(true)).toEqual(placesOf(false));
  });

  test("beyond the page's edge take no character of another glyph", () => {
    expect(texts('50 -90 Td (\x01) Tj 0 200 Td (\x02) Tj')).toEqual(['¬', '¦']);
  });

  test('take none from elsewhere where the library tells of nothing', () => {
    expect(texts('50 50 Td /Span<</ActualText()>>BDC (\x01) Tj EMC 90 0 Td (\x02) Tj')).toEqual(['', '¦']);
  });

  test('printed over themselves take no character of another glyph', () => {
    expect(texts('50 50 Td (\x01) Tj .2 0 Td (\x01) Tj 20 0 Td (\x02) Tj')).toEqual(['¬', '¬', '¦']);
  });

  test('leave the sign below them, as the stroke of "≠" does', () => {
    expect(texts('/F1 10 Tf 50 50 Td (=) Tj 0 0 Td /Odd 10 Tf (\x01) Tj')).toEqual(['=', '¬']);
  });

  test('on a page without size stay without text, and the page is still read', () => {
    const { runs } = readContent('BT /Odd 10 Tf (f\x01te) Tj ET', { ...sketch, entries: '/UserUnit 0' });
    expect(runs).toMatchObject([{ text: 'fte', editable: false }]);
  });

  test('at a huge coordinate are found all the same', () => {
    expect(texts('50 50 Td (\x01) Tj 900000000 900000000 Td (\x02) Tj')).toEqual(['¬', '¦']);
  });
});
