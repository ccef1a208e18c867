import type { PDFPage } from 'mupdf';
import { beforeAll, expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import { startMuPDFInNode } from '../../mupdf/node';
import { interpretPage } from '../content/interpretPage';
import { detectParagraphs } from '../paragraphs/detectParagraphs';
import { seenLines } from '../paragraphs/seenLines';
import { pageLines } from './pageLines';

beforeAll(startMuPDFInNode);

const hex = (text: string) => Buffer.from(text, 'utf16le').swap16().toString('hex');

/** Codes below `A` have a width of 5 points, the others none. The font doesn't name `?` and `@`. */
const NAMED = {
  0: 'े',
  3: 'ा',
  9: 'म',
  ';': 'ज',
  F: '्म',
  1: 'א',
  2: 'ב',
  4: 'ل',
  5: 'ا',
  6: 'ม',
  7: '็',
  8: 'ค',
  ',': ',',
  A: 'ָ',
  C: 'َ',
  D: 'ّ',
  E: 'ا',
  '+': 'ក',
  '#': 'س',
  '%': 'م',
  '-': 'น',
  G: '่',
  H: '้',
  I: 'ิ',
  K: 'ុ',
  L: 'ុំ',
};
const toUnicode = `1 begincodespacerange <00> <ff> endcodespacerange ${Object.keys(NAMED).length} beginbfchar
${Object.entries(NAMED)
  .map(([code, text]) => `<${Buffer.from(code).toString('hex')}> <${hex(text)}>`)
  .join('\n')} endbfchar`;

/** Each glyph stands at its place, in points. */
const at = (x: number, code: string, rise = 0) => `1 0 0 1 ${50 + x} ${50 + rise} Tm (${code}) Tj`;
const reads = (text: string, ...glyphs: string[]) => `/Span<</ActualText<feff${hex(text)}>>>BDC ${glyphs.join(' ')} EMC`;

const widths = Array(95).fill(500).fill(0, 32).join(' ');
const font = `<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode ${pageObject(1)} 0 R>>`;

/** `object` is the one behind the map of the font's letters. */
function read(shown: string, { fonts = '', resources = '', object = 'null', catalog = '' } = {}) {
  const page = { content: `BT /F2 10 Tf ${shown} ET`, entries: `/Resources<</Font<</F2 ${font}${fonts}>>${resources}>>` };
  const file = pdfOfPages([page], { objects: [stream(toUnicode), object], catalog });
  const pdf = mupdf.Document.openDocument(file, 'application/pdf').asPDF()!;
  const content = () => interpretPage(pdf, 0);
  return {
    content,
    copied: destroyAfter(pdf.loadPage(0) as PDFPage, page => pageLines(page, { lines: () => seenLines(content) })),
  };
}

// prettier-ignore
test.each([
  { why: 'a sign over the letter beside its own', text: 'אָב', drawn: [at(0, '2'), reads('אָ', at(4, 'A'), at(5, '1'))] },
  { why: 'signs at their own height, and glyphs without names', text: 'صَّيَّا', drawn: [at(0, '5'), reads('يَّ', at(9, '@', 4), at(8, 'D', 3), at(5, '?')), reads('صَّ', at(12, '@', 4), at(11, 'D', 3), at(10, '?'))] },
  { why: 'a sign over the comma behind its letter', text: 'אָ,', drawn: [at(0, ','), at(5, '1'), at(4, 'A')] },
  { why: 'a lam and its alef with signs of their own', text: 'لَا ب', drawn: [reads('ب', at(0, '?')), at(10, 'E'), reads('لَ', at(12, 'C'), at(10, '4'))] },
  { why: 'an Indic syllable whose vowel stands on both sides', text: 'ट्टो म', drawn: [reads('ट्टो', at(0, '0'), at(5, '?'), at(10, '3')), at(18, '9')] },
  { why: 'a hook over an Indic letter, from a second font', text: 'मर्जज', drawn: [at(0, '9'), reads('र्ज', at(5, ';'), '/F3 10 Tf', at(9.5, '?'), '/F2 10 Tf'), at(10, ';')] },
  { why: 'the lower half of a syllable, drawn by itself where the next begins', text: 'ज्मज', drawn: [at(0, ';'), at(5.1, 'F'), at(5, ';')] },
  { why: 'a Thai tone mark, drawn by itself', text: 'นิ้คม', drawn: [at(0, '-I'), at(4.8, 'H'), at(5, '86')] },
  { why: 'a Thai tone mark at its own height', text: 'นิ่ค', drawn: [at(0, '-I'), at(4.8, 'G', 4), at(5, '8')] },
  { why: 'a Khmer sign that the font names again with the next one', text: 'កុំ ក', drawn: [at(0, '+'), at(5, 'K'), at(5, 'L'), at(8, '+')] },
  { why: 'Nastaliq, whose letters climb', text: 'لس سملس', drawn: [at(0, '#'), at(5, '4', 3), at(10, '%', 6), at(15, '#', 9), at(20, ' '), at(25, '#'), at(30, '4', 3)] },
])('$why: copied as the paragraph editor shows it', ({ text, drawn }) => {
  const { copied, content } = read(drawn.join(' '));
  const shown = [copied, detectParagraphs(content())].map(all => all.map(one => one.text.normalize('NFC')));
  expect(shown).toEqual([[text.normalize('NFC')], [text.normalize('NFC')]]);
});

test('text of a hidden layer that lies at the same place is not copied', () => {
  const layer = `${pageObject(1) + 1} 0 R`;
  const hidden = `/OC /Draft BDC ${at(0, '2')} ${at(5, '2')} EMC`;
  const { copied } = read(`${hidden} ${at(0, '4')} ${at(5, '1')} ${at(5, 'A')}`, {
    resources: `/Properties<</Draft ${layer}>>`,
    object: '<</Type/OCG/Name(Draft)>>',
    catalog: `/OCProperties<</OCGs[${layer}]/D<</OFF[${layer}]>>>>`,
  });
  expect(copied.map(({ text }) => text)).toEqual(['אָل']);
});

test('beside vowel signs, a Thai sign that stands where the next letter begins takes nothing from that', () => {
  const thai = [at(0, '6', 40), at(5, '7', 40), at(5, '8', 40)].join(' ');
  expect(read(`${at(0, '1')} ${at(0, 'A')} ${thai}`).copied.map(({ text }) => text)).toContain('ม็ค');
});

test('beside vowel signs, words stay whole whose font states a hundredth of its size', () => {
  const glyph = `${pageObject(1) + 1} 0 R`;
  const drawn = `/F3<</Type/Font/Subtype/Type3/FontBBox[0 0 50 70]/FontMatrix[1 0 0 -1 0 0]/FirstChar 97/LastChar 97/Widths[50]/Encoding<</Differences[97/a]>>/CharProcs<</a ${glyph}>>>>`;
  const words = [at(0, 'aaa', 40), at(15.5, 'aaaa', 40), at(38.5, 'aa', 40)].join(' ');
  const { copied } = read(`${at(0, '1')} ${at(0, 'A')} /F3 .1 Tf ${words}`, {
    fonts: drawn,
    object: stream('50 0 0 0 40 70 d1 0 0 40 70 re f'),
  });
  expect(copied.map(({ text }) => text)).toContain('aaaaaaa aa');
});
