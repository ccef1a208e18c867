/*
 * Builds small pieces of PDF syntax as strings, lets the font map readers parse them and compares
 * the results with plain values. The readers of character maps and width tables return maps, which
 * are turned into objects so that a whole result is compared at once, surplus entries included. A
 * last group of ranges far too large checks that reading them stops at a bound.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { objectOf } from '../../../test/support/fixtures/contentFixture';
import { stream } from '../../../test/support/fixtures/pdfFile';
import { startMuPDFInNode } from '../../mupdf/node';
import { latinBytes } from '../base/latinText';
import { cidVertical, cidWidths } from './cidMetrics';
import { cidMap, codeSpaces, toUnicodeMap } from './cmaps';
import { glyphs, glyphUnicode } from './glyphNames';
import { decodePDFText, logicalUnicode } from './pdfText';
import { differences, simpleEncoding, simpleMap } from './simpleEncodings';
import { encodedGlyphs, standardMetrics } from './standardFonts';

// Tables of `test.each` are evaluated while tests are collected, before this hook runs. So their
// rows hold strings or functions, and objects are only made inside the tests.
beforeAll(startMuPDFInNode);

const cmap = (text: string) => objectOf(stream(text)).ref;
/**
 * The count stays 1 however many entries follow, since the reader looks for the keywords alone.
 * The space at the end lets sections be joined.
 */
const chars = (entries: string) => `1 beginbfchar ${entries} endbfchar `;
const ranges = (entries: string) => `1 beginbfrange ${entries} endbfrange `;

// In the carry, 00FF plus 1 is 0100, still four digits. The short list has two texts for three
// codes, so code 3 gets none, while code 4 takes only the first of its two. Ranges are read after
// single codes, so code 1 is A, and of the two single entries for code 2 the later one stays.
// Among the nonsense, `<>` has no value as a code, a range from 5 down to 3 has a negative count,
// and the last section never ends.
test.each<[string, string, Record<number, string>]>([
  [
    'single codes',
    chars('<0003> <0020> <04><FEFF0041> <05> <> <06> <e9> <07> <D83DDE00>'),
    { 3: ' ', 4: 'A', 5: '', 6: 'é', 7: '😀' },
  ],
  ['half a character', chars('<01> <D835>'), { 1: '\ufffd' }],
  ['spaces inside a string', chars('<01> <0066 0069> <02> <0041>'), { 1: 'fi', 2: 'A' }],
  ['a carry', ranges('<20> <22> <00FF>'), { 32: 'ÿ', 33: 'Ā', 34: 'ā' }],
  ['a long first text', ranges('<01> <02> <0066006600660069>'), { 1: 'fffi', 2: 'fffj' }],
  ['a short list', ranges('<01> <03> [<0041> <0042>] <04> <04> [<0043> <0044>]'), { 1: 'A', 2: 'B', 4: 'C' }],
  ['ranges over single codes', ranges('<01> <01> <0041>') + chars('<01> <0042> <02> <0043> <02> <0044>'), { 1: 'A', 2: 'D' }],
  [
    'comments and nonsense',
    chars('% <01> <0041>\n<02> /name <> <0041>') + ranges('<05> <03> <0041>') + '1 beginbfchar <09> <41>',
    {},
  ],
  [
    'an empty section',
    `0 beginbfchar\nendbfchar ${ranges('<01> <02> <0041>')}${chars('<03> <0043>')}`,
    { 1: 'A', 2: 'B', 3: 'C' },
  ],
])('ToUnicode: %s', (_, text, expected) => {
  expect(Object.fromEntries(toUnicodeMap(cmap(text)))).toEqual(expected);
});

test('code spaces', () => {
  // The second pair has three digits, which make no whole bytes, and the ends of the third differ
  // in length. Both are dropped.
  expect(codeSpaces(cmap('3 begincodespacerange <00> <80> <123> <456> <00> <ffff> <8140><9FFC> endcodespacerange'))).toEqual([
    { length: 1, first: 0, last: 0x80 },
    { length: 2, first: 0x8140, last: 0x9ffc },
  ]);
  expect(codeSpaces(objectOf('/Identity-H').ref)).toEqual([{ length: 2, first: 0, last: 0xffff }]);
});

test('CIDs', () => {
  // Code 0x11 is named twice: the single entry says 8, but the range is read later and gives 100 +
  // 1.
  const map = cidMap(cmap('1 begincidrange <10> <12> 100 endcidrange 2 begincidchar <01> 7 <11> 8 endcidchar'));
  expect(Object.fromEntries(map)).toEqual({ 1: 7, 16: 100, 17: 101, 18: 102 });
});

test('width tables are read until something else comes', () => {
  // The entry at `/odd` ends the widths, so CID 20 gets none. In W2, seven numbers make two groups
  // of three with one left over, and the entry for CID 9 lacks two of its numbers.
  const { ref } = objectOf('<</W[1 11 0 R 10 11 250 /odd 20[9]]/W2[1[-900 1 2 -800 3 4 5] 7 8 -700 5 6 9 9 1]>>', '[500 600]');
  const span = { advance: -700, x: 5, y: 6 };
  expect(Object.fromEntries(cidWidths(ref))).toEqual({ 1: 500, 2: 600, 10: 250, 11: 250 });
  expect(Object.fromEntries(cidVertical(ref))).toEqual({
    1: { advance: -900, x: 1, y: 2 },
    2: { advance: -800, x: 3, y: 4 },
    7: span,
    8: span,
  });
});

describe('hostile ranges', () => {
  // Ranges that adjoin without overlapping, two thousand million codes in all, so that clipping
  // each single range isn't enough.
  const many = (entry: (first: number, last: number) => string) =>
    Array.from({ length: 20_000 }, (_, index) => entry(index * 100_000, index * 100_000 + 99_999)).join(' ');
  const hexRange = (first: number, last: number) => `<${first.toString(16)}> <${last.toString(16)}>`;

  test('one is bounded', () => {
    // One more than for the widths: here the distance is clipped to 65,536 before 1 is added,
    // there the count itself.
    expect(toUnicodeMap(cmap(ranges('<00> <ffffffff> <0000>'))).size).toBe(65_537);
    expect(cidWidths(objectOf('<</W[0 2000000000 5]>>').ref).size).toBe(65_536);
  });

  test('long texts count for more', () => {
    // The text is cut to 1024 digits, which are 256 characters and weigh 64 writes. 262,144 / 64 =
    // 4096.
    expect(toUnicodeMap(cmap(ranges(`<0000> <ffff> <${'0041'.repeat(100_000)}>`))).size).toBe(4096);
  });

  test.each([
    ['ToUnicode', () => toUnicodeMap(cmap(ranges(many((first, last) => `${hexRange(first, last)} <0000>`))))],
    ['CIDs', () => cidMap(cmap(`1 begincidrange ${many((first, last) => `${hexRange(first, last)} 0`)} endcidrange`))],
    ['widths', () => cidWidths(objectOf(`<</W[${many((first, last) => `${first} ${last} 5`)}]>>`).ref)],
    ['the same one again and again', () => toUnicodeMap(cmap(ranges(many(() => '<0000> <ffff> <0000>'))))],
  ])('so is their number: %s', (_, read) => {
    // Four times 65,536, the writes that a map takes. The repeated range would pass by its size
    // anyway; without the limit on writes it would take far too long.
    expect(read().size).toBeLessThanOrEqual(2 ** 18);
  });
});

describe('glyph names', () => {
  // The names without a text include a code point above 10FFFF, three digits where four are
  // needed, and `constructor`, which a lookup in a plain object would find by inheritance.
  test.each([
    ['uni20AC', '€'],
    ['uni00410042', 'AB'],
    ['u1F600', '😀'],
    ['Adieresis.sc', 'Ä'],
    ['f_f_i', 'ffi'],
    ['fl', 'fl'],
    ['7', '7'],
    ...['.notdef', 'u110000', 'uni004', 'g123', 'ecircumflex', 'constructor'].map(name => [name, '']),
  ])('%s is %j', (name, text) => {
    expect(glyphUnicode(name)).toBe(text);
  });

  test('the table agrees with the encodings of the standard fonts', () => {
    const encoded = [...encodedGlyphs('WinAnsiEncoding'), ...encodedGlyphs('Symbol')];
    // A glyph counts as agreeing only if name and text both match, so a wrong text would turn up
    // in the list below as well.
    const others = [...glyphs].filter(([name, text]) => !encoded.some(glyph => glyph.name === name && glyph.text === text));
    expect(glyphs.size).toBe(141);
    expect(others.flat().join(' ')).toBe(
      'Lslash Ł lslash ł dotlessi ı fi fi fl fl ffi ffi ffl ffl Abreve Ă abreve ă Amacron Ā amacron ā',
    );
  });
});

test.each<[string, Record<number, string | undefined>]>([
  ['WinAnsiEncoding', { 39: "'", 128: '€', 129: undefined, 233: 'é' }],
  ['MacRomanEncoding', { 10: '\n', 142: 'é', 222: 'ﬁ' }],
  [
    'PDFDocEncoding',
    { 23: undefined, 24: '˘', 31: '˜', 127: undefined, 128: '•', 158: 'ž', 159: undefined, 160: '€', 173: '\xad' },
  ],
  ['Symbol', { 32: ' ', 97: 'α' }],
  ['ZapfDingbats', { 52: '✔' }],
  ['AnythingElse', { 31: undefined, 39: "'", 126: '~', 233: undefined }],
])('the encoding %s', (encoding, expected) => {
  const { unicode } = simpleMap(encoding);
  // Integer keys are listed in ascending order by both `Object.keys` and `Object.values`, so codes
  // and texts stay paired.
  expect(Object.keys(expected).map(code => unicode.get(Number(code)))).toEqual(Object.values(expected));
});

test('ZapfDingbats names its signs by numbers, which tell no letters', () => {
  const entry = objectOf('<</Differences[110/a73 52/a20]>>').ref;
  const { unicode } = simpleEncoding('ZapfDingbats', entry, standardMetrics('ZapfDingbats'));
  expect([unicode.get(110), unicode.get(52)]).toEqual(['■', '✔']);
});

test('Differences name codes one after the other', () => {
  const [unicode, names] = [new Map([[98, 'b']]), new Map()];
  // Counting starts at 0 until a number comes. The string takes no code, so B follows A at 66. The
  // name g7 tells no text and replaces the b that was there with an empty one.
  differences(objectOf('<</Differences[/space 65/A(odd)/B 97/alpha/g7]>>').ref, unicode, names);
  expect(Object.fromEntries(unicode)).toEqual({ 0: ' ', 65: 'A', 66: 'B', 97: 'α', 98: '' });
  expect(names.get(98)).toBe('g7');
});

// The first bytes choose the encoding. Without a mark, it is PDFDocEncoding. A single byte left at
// the end is dropped in the big-endian row, but becomes a replacement character in the
// little-endian one.
test.each([
  ['\x93\xa0\x7f\x01\xe9', 'ﬁ€\ufffd\x01é'],
  ['\xfe\xff\x00A\xd8\x00\x00', 'A\ud800'],
  ['\xff\xfeA\x00\x00', 'A\ufffd'],
  ['\xef\xbb\xbf\xc3\xa9\xff', 'é\ufffd'],
])('the text string %j', (bytes, text) => {
  expect(decodePDFText(latinBytes(bytes))).toBe(text);
});

test('only Arabic presentation forms are taken apart', () => {
  // Unicode's compatibility normalization would also turn the second text into "fi2".
  expect(['\ufef5', 'ﬁ²'].map(logicalUnicode)).toEqual(['\u0644\u0622', 'ﬁ²']);
});
