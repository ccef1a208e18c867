import { deflateSync } from 'node:zlib';
import { beforeAll, describe, expect, test } from 'vitest';
import { objectOf, rounded } from '../../../test/support/fixtures/contentFixture';
import { stream } from '../../../test/support/fixtures/pdfFile';
import { mupdf } from '../../mupdf/library';
import { startMuPDFInNode } from '../../mupdf/node';
import { latinBytes, latinText } from '../base/latinText';
import { getFontProgram } from './describeFont';
import { encodeText, measureCodes } from './encodeText';
import { cachedFont, invalidateFontCache, resolveFont } from './resolveFont';

beforeAll(startMuPDFInNode);

/** The font is object 10; the others follow. */
function fontOf(entries: string, ...others: string[]) {
  const { doc, ref } = objectOf(`<</Type/Font${entries}>>`, ...others);
  const font = resolveFont(doc, ref, 'F1');
  const textsOf = (bytes: string) => font.decode(latinBytes(bytes)).map(decoded => decoded.unicode);
  return { doc, ref, font, info: font.info, textsOf };
}
const toUnicode = (entries: string) => stream(`1 beginbfchar ${entries} endbfchar`);
const type0 = (encoding: string, descendant = '') =>
  `/Subtype/Type0/Encoding ${encoding}/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/Inner${descendant}>>]`;

describe('describing', () => {
  test('an embedded font', () => {
    const descriptor = '/FontDescriptor<</Flags 66/Ascent 900/Descent -250/FontFile3 11 0 R>>';
    const program = stream(deflateSync('program').toString('latin1'), '/Subtype/OpenType/Filter/FlateDecode');
    const { doc, info } = fontOf(`/BaseFont/ABCDEF+Arial-BoldMT${type0('/Identity-V', descriptor)}`, program);
    expect(info).toEqual({
      ...{ key: '10', objNum: 10, resNames: ['F1'], baseName: 'Arial-BoldMT', subset: true, subtype: 'Type0' },
      ...{ cidSubtype: 'CIDFontType2', embedded: true, fontFile: { kind: 'FontFile3', subtype: 'OpenType', objNum: 11 } },
      ...{ bold: true, italic: true, serif: true, fixedPitch: false, ascent: 900, descent: -250 },
      ...{ wmode: 1, encoding: 'Identity-V', hasToUnicode: false },
    });
    expect(latinText(getFontProgram(doc, info)!)).toBe('program');
    expect(getFontProgram(doc, { ...info, fontFile: { kind: 'FontFile', objNum: 10 } })).toBeNull();
    expect(getFontProgram(doc, fontOf('/BaseFont/Courier').info)).toBeNull();
  });

  test.each([
    ['/BaseFont/ABCDE+Arial', { baseName: 'ABCDE+Arial', subset: false, ascent: 800, descent: -200, embedded: false }],
    ['/BaseFont/Courier-Oblique', { standard14: 'Courier-Oblique', fixedPitch: true, italic: true, ascent: 629, descent: -157 }],
    ['/BaseFont/TimesNew/FontDescriptor<</Flags 262145>>', { serif: true, bold: true, fixedPitch: true }],
    ['/FontDescriptor<</CapHeight 700/FontBBox[0 -300 9 950]>>', { ascent: 700, descent: -300 }],
    ['/FontDescriptor<</Ascent 0/Descent 0/FontBBox[0 -300 9 950]>>', { ascent: 950, descent: -300 }],
    ['/FontDescriptor<</Ascent 700/Descent 0>>', { ascent: 700, descent: 0 }],
    ['/FontDescriptor<</Ascent 700/Descent 211>>', { ascent: 700, descent: -211 }],
    ['/Subtype/Type3/FontMatrix[.5 0 0 .25 0 0]/FontBBox[0 -1 2 3]', { ascent: 750, descent: -250 }],
    ['/Subtype/Type3/FontMatrix[.5 0 0 -.25 0 0]/FontBBox[0 -3 2 1]', { ascent: 750, descent: -250 }],
    ['/Subtype/Type3/FontMatrix[.5 0 0 -.25 0 0]/FontDescriptor<</CapHeight 3>>', { ascent: 750 }],
    ['/Subtype/Type3/FontMatrix[.5 0 0 -.25 0 0]/FontDescriptor<</CapHeight -3>>', { ascent: 750 }],
    ['/Encoding<</BaseEncoding/MacRomanEncoding>>', { encoding: 'MacRomanEncoding' }],
    [type0('/Identity-H'), { baseName: 'Inner', wmode: 0 }],
    ['/BaseFont/ABCDEF+#82l#82r#96#BE#92#A9', { baseName: 'ＭＳ明朝', subset: true }],
    ['/BaseFont/#CB#CE#CC#E5', { baseName: '宋体' }],
  ])('%s', (entries, expected) => {
    expect(fontOf(entries).info).toMatchObject(expected);
  });

  test('a font that is missing reads as ASCII', () => {
    const font = resolveFont(objectOf('null').doc, mupdf.PDFObject.Null, 'F9');
    expect(font.info).toMatchObject({
      key: 'F9',
      objNum: null,
      baseName: 'Unknown',
      subtype: 'Type1',
      encoding: 'StandardEncoding',
    });
    expect([font.decode(latinBytes('a'))[0]!.unicode, font.width(97)]).toEqual(['a', 500]);
  });

  test('a font is resolved once, under all its names, until the cache is emptied', () => {
    const { doc, ref, font } = fontOf('/BaseFont/Courier');
    expect(['F2', 'F1'].map(name => resolveFont(doc, ref, name) === font)).toEqual([true, true]);
    expect(font.info.resNames).toEqual(['F1', 'F2']);
    invalidateFontCache(doc);
    expect(resolveFont(doc, ref, 'F1')).not.toBe(font);
    expect(cachedFont(doc, font.info)).toBe(font); // for a page that was read before
    const unknown = { ...font.info, key: '999' };
    expect(() => measureCodes(doc, unknown, [], 10)).toThrow('Font 999 was not resolved');
    expect(encodeText(doc, unknown, 'a😀')).toEqual({ codes: [], bytes: new Uint8Array(), missing: ['a', '😀'] });
  });
});

describe('decoding', () => {
  const SYMBOLIC = '/Subtype/TrueType/FontDescriptor<</Flags 4>>';

  test.each([
    ['a standard font', '/BaseFont/Helvetica', ['’', 'A'], true],
    ['Differences', '/BaseFont/Helvetica/Encoding<</Differences[39/quotesingle]>>', ["'", 'A'], true],
    ['the names of TeX', '/Encoding<</Differences[39/ff 65/ecircumflex]>>', ['ff', 'ê'], true],
    [
      'glyphs that are only numbered',
      `/Encoding<</Differences[0${[...Array(66).keys()].map(code => `/${code}`).join('')}]>>`,
      ['\ufffd', '\ufffd'],
      false,
    ],
    ['Symbol, whatever its flags', `/BaseFont/Symbol${SYMBOLIC}`, ['∋', 'Α'], true],
    ['a symbolic font without a map', SYMBOLIC, ['', ''], false],
    ['a symbolic font with an encoding', `${SYMBOLIC}/Encoding/WinAnsiEncoding`, ["'", 'A'], true],
    ['an unknown encoding', '/Encoding/MacExpertEncoding', ["'", 'A'], false],
    ['ToUnicode before the encoding', `${SYMBOLIC}/ToUnicode 11 0 R`, ['\u0644\u0622', 'A'], true],
    ['a map that cannot be unpacked', '/ToUnicode 12 0 R', ["'", 'A'], true],
    ['Type3', '/Subtype/Type3/ToUnicode 11 0 R', ['\u0644\u0622', 'A'], false],
    ['Identity without a map', type0('/Identity-H'), [''], true],
  ])('%s', (_, entries, texts, editable) => {
    const { font, textsOf } = fontOf(entries, toUnicode('<27> <FEF5>'), stream('x', '/Filter/BrotliDecode'));
    expect([textsOf("'A"), font.editable]).toEqual([texts, editable]);
  });

  test('a CMap of which the file only tells the name, and one that builds on it', () => {
    for (const name of ['90ms-RKSJ-H', '90ms-RKSJ-V']) {
      const { font, info } = fontOf(type0(`/${name}`, '/CIDSystemInfo<</Ordering(Japan1)>>/W[231 389 500]'));
      const codes = font.decode(latinBytes('A\x8a\xbf\xb1\x8e\x9a'));
      const read = codes.map(({ unicode, code, byteLength }) => [unicode, byteLength, font.width(code)]);
      expect(read).toEqual([['A', 1, 500], ['漢', 2, 1000], ['ｱ', 1, 500], ['字', 2, 1000]]); // prettier-ignore
      expect([font.editable, info.wmode]).toEqual([true, Number(name.endsWith('V'))]);
    }
  });

  test('an embedded CMap: the longest code is read, the shortest written', () => {
    const cmap = `/CMapName /Own def /WMode 1 def 2 begincodespacerange <00> <90> <8140> <9FFC> endcodespacerange
      1 begincidchar <8141> 5 endcidchar`;
    const { font, info } = fontOf(type0('11 0 R', '/W[5[333]]'), stream(cmap));
    expect(font.decode(latinBytes('A\x81\x41\xff\x81')).map(({ code, cid, byteLength }) => [code, cid, byteLength])).toEqual([
      [65, 65, 1],
      [0x8141, 5, 2],
      [255, 255, 1],
      [0x81, 0x81, 1],
    ]);
    expect([65, 0x8141, 255].map(code => latinText(font.codeBytes(code)))).toEqual(['A', '\x81\x41', '\x00\xff']);
    expect([info.encoding, info.wmode, font.editable, font.width(0x8141)]).toEqual(['Own', 1, true, 333]);
    expect(['/Identity-H usecmap', '/Other usecmap'].map(text => fontOf(type0('11 0 R'), stream(text)).font.editable)).toEqual([
      true,
      false,
    ]);
  });

  test('a code is one to one when it alone means one character', () => {
    const { font } = fontOf(
      '/ToUnicode 11 0 R',
      toUnicode('<01><0041> <02><0041> <03><00660069> <04><> <05><FEF5> <06><D83DDE00>'),
    );
    expect([1, 2, 3, 4, 5, 6, 7].filter(font.oneToOne)).toEqual([6]);
    expect(fontOf('').font.oneToOne(1)).toBe(true);
  });
});

describe('measuring', () => {
  test.each<[string, Record<number, number>]>([
    ['/BaseFont/Helvetica', { 39: 222, 65: 667, 208: 1000, 1: 278 }],
    ['/BaseFont/Helvetica/Encoding<</Differences[39/quotesingle]>>', { 39: 191 }],
    ['/BaseFont/Helvetica/FirstChar 65/Widths[10/odd]', { 39: 0, 65: 10, 66: 0, 67: 0 }],
    ['/BaseFont/Other/FirstChar 65/Widths[10]/FontDescriptor<</MissingWidth 250>>', { 65: 10, 66: 250 }],
    ['/BaseFont/Other/FontDescriptor<</MissingWidth 250>>', { 65: 250 }],
    ['/Subtype/Type3/FontMatrix[.5 0 0 .25 0 0]/Widths[3]', { 0: 1500 }],
    [type0('/Identity-H', '/W[1[500 600]10 20 250]'), { 1: 500, 2: 600, 3: 1000, 20: 250 }],
  ])('%s', (entries, widths) => {
    expect(Object.keys(widths).map(Number).map(fontOf(entries).font.width)).toEqual(Object.values(widths));
  });

  test('vertical metrics have defaults', () => {
    expect(fontOf(type0('/Identity-V', '/DW 600')).font.vertical(1)).toEqual({ advance: -1000, x: 300, y: 880 });
    expect(fontOf(type0('/Identity-V', '/DW2[700 -900]')).font.vertical(1)).toEqual({ advance: -900, x: 500, y: 700 });
  });

  test.each([
    ['word spacing counts for the byte 32', '/BaseFont/Courier', 8.5],
    ['but not for a two-byte code', type0('/Identity-H'), 11],
    ['vertical text is not scaled', type0('/Identity-V'), 22],
  ])('%s', (_, entries, advance) => {
    const { doc, info } = fontOf(entries);
    expect(rounded(measureCodes(doc, info, [65, 32], 10, { charSpacing: 1, wordSpacing: 3, hScale: 50 }))).toBe(advance);
  });
});

describe('encoding text', () => {
  const encoded = (text: string, entries: string, ...others: string[]) => {
    const { doc, info } = fontOf(entries, ...others);
    const { codes, bytes, missing } = encodeText(doc, info, text);
    return [codes, latinText(bytes), missing];
  };

  test('prefers ligatures and first codes, and names what is missing', () => {
    const map = toUnicode('<0001><0066> <0002><0069> <0103><006600660069> <0004><0066> <0005><FEF5>');
    expect(encoded('ffi😀f\u0644\u0622', `${type0('/Identity-H')}/ToUnicode 11 0 R`, map)).toEqual([
      [0x103, 1, 5],
      '\x01\x03\0\x01\0\x05',
      ['😀'],
    ]);
  });

  test('uses the encoding of a font without a map; of a subset only what has a width', () => {
    expect(encoded('a€ж', '/Encoding/WinAnsiEncoding')).toEqual([[97, 128], 'a\x80', ['ж']]);
    expect(encoded('ab', '/BaseFont/ABCDEF+X/Encoding/WinAnsiEncoding/FirstChar 97/Widths[5]')).toEqual([[97], 'a', ['b']]);
  });

  test('never writes a code that does not fit into the byte of a simple font', () => {
    expect(encoded('x', '/ToUnicode 11 0 R', toUnicode('<0141><0078>'))).toEqual([[], '', ['x']]);
  });
});
