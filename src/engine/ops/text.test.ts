import { readFileSync } from 'node:fs';
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { form, IMAGE, openPdf, rounded } from '../../../test/support/fixtures/contentFixture';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { letter, linesAt, TextPage, textPage } from '../../../test/support/fixtures/textFixture';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { save } from '../../mupdf/saving/save';
import { MEMORY_CHECKPOINT } from '../../shared/limits';
import type { NewTextBox } from '../../shared/operations/text';
import { SOFT_END } from '../../shared/text/softEnds';
import { latinText } from '../base/latinText';
import { annotationsOf, get, rectOf } from '../base/pdfObjects';
import { interpretPage } from '../content/interpretPage';
import { flattenObjects } from '../content/model';
import { isLetter, textRuns } from '../paragraphs/runs';
import { withCharacterMap } from '../text/shaping/writeFont';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startTestEngine();
});

async function open(bytes: Uint8Array | ArrayBuffer): Promise<TextPage> {
  const { docId, pages } = await engine.open(bytes);
  return new TextPage(engine, { docId, pageId: pages[0]!.id });
}
const saved = async ({ page }: TextPage) => new Uint8Array((await engine.call('core.save', { docId: page.docId })).bytes);
const modelOf = ({ page }: TextPage) => interpretPage(engine.context.get(page.docId).pdf, 0);
const runsOf = (page: TextPage) => textRuns(modelOf(page)).filter(run => run.text.trim());
const redLetters = (page: TextPage) =>
  runsOf(page)
    .flatMap(run => (run.fill[0] === 1 ? run.text : []))
    .join('');
const lettersOf = (page: TextPage) => runsOf(page).flatMap(run => run.glyphs.filter(isLetter));
const linesOf = async (page: TextPage) => (await page.paragraphs())[0]!.lines;
const BOX: NewTextBox = { bbox: [50, 400, 230, 420], autoWidth: true };
/** Text that says how it reads can't be corrected in place. */
const saying = (text: string, content: string) => `/Span<</ActualText(${text})>>BDC ${content} EMC `;
const fontFile = (name: string) => new Uint8Array(readFileSync(`resources/fonts/${name}.ttf`));

/**
 * A TrueType subset as objects from this number on. Its codes from "a" on draw these characters of Liberation Sans. A space stands
 * for an empty glyph. They read as the characters from `reads` on.
 */
function subset(name: string, drawn: string, first = 10, reads = 'a'): string[] {
  const program = fontFile('LiberationSans-Regular');
  const font = new mupdf.Font('Sans', program);
  const gids = Array.from(drawn, character => font.encodeCharacter(character));
  const widths = gids.map(gid => Math.round(1000 * font.advanceGlyph(gid)));
  const at = (place: number) => `${first + place} 0 R`;
  return [
    `<</Type/Font/Subtype/Type0/BaseFont/${name}/Encoding/Identity-H/ToUnicode ${at(1)}/DescendantFonts[${at(2)}]>>`,
    stream(`1 beginbfrange <0061> <007a> <${reads.charCodeAt(0).toString(16).padStart(4, '0')}> endbfrange`),
    `<</Type/Font/Subtype/CIDFontType2/BaseFont/${name}/W[97[${widths.join(' ')}]]/CIDToGIDMap ${at(3)}/FontDescriptor<</FontFile2 ${at(4)}>>>>`,
    stream('\0\0'.repeat(97) + gids.map(gid => String.fromCharCode(gid >> 8, gid & 255)).join('')),
    stream(latinText(program)),
  ];
}
const wide = (text: string) => Array.from(text, character => `\0${character}`).join('');
const subsetPage = (drawn: string, text: string) =>
  textPage(linesAt(50, 100, wide(text)).replace('F1', 'F2'), { fonts: '/F2 10 0 R', objects: subset('ABCDEF+Sans', drawn) });

describe('a correction', () => {
  test('of a date stays in its font and moves no other letter', async () => {
    const page = await open(letter());
    const before = lettersOf(page);
    const result = await page.retype('Signed on 12 March 2024 in Bern,\nby both of the parties\nnamed below.');
    expect(result).toMatchObject({ tier: 1, notices: [], paragraphId: (await page.paragraphs())[0]!.id });
    expect(rounded(lettersOf(page).map(glyph => glyph.origin))).toEqual(rounded(before.map(glyph => glyph.origin)));
    expect((await textsInSecondReader(await saved(page)))[0]).toContain('March 2024 in');
  });

  test('of the time behind a label leaves it where a short tab leads to', async () => {
    const page = await open(textPage(linesAt(50, 100, 'Time:)-600(6:30 to 8:30')));
    const before = lettersOf(page);
    await page.retype('Time: 7:30 to 8:30');
    expect(rounded(lettersOf(page).map(glyph => glyph.origin))).toEqual(rounded(before.map(glyph => glyph.origin)));
  });

  test('of a figure keeps the blank behind it, however wide that behind the number of the item is', async () => {
    const page = await open(textPage(linesAt(50, 100, '4.)-400( Tasks 20 )100(points')));
    const before = lettersOf(page);
    await page.retype('4. Tasks 25 points');
    expect(rounded(lettersOf(page).map(glyph => glyph.origin))).toEqual(rounded(before.map(glyph => glyph.origin)));
  });

  // prettier-ignore
  test.each([
    ['at the start of a word keeps the gap before it', linesAt(50, 100, 'the)-300(ned)-300(of'), 'the end of'],
    ['that closes a gap', linesAt(50, 100, 'in)-300(to'), 'into'],
    ['that opens one', linesAt(50, 100, 'into'), 'in to'],
    ['that lengthens a label', linesAt(50, 100, 'Total '), 'Total due'],
    ['behind the blank that ends a line', linesAt(50, 100, 'the total '), 'the total  due', 'the total due'],
    ['that lengthens a word amid the line', linesAt(50, 100, 'a cat sat'), 'a cart sat'],
    ['that lengthens a centred line', linesAt(288.9, 100, '1234'), '12345'],
    ['of outlined text', `1 Tr ${linesAt(50, 100, 'a cat')}`, 'a coat'],
    ['that removes a word, but not both blanks around it', linesAt(50, 100, 'one two three'), 'one  three', 'one three'],
    ['that removes the words between two others', linesAt(50, 100, 'one two three four'), 'one four'],
  ])('%s stays in its font', async (_, content, text, read = text) => {
    const page = await open(textPage(content));
    expect(await page.retype(text)).toMatchObject({ tier: 1, notices: [] });
    expect((await page.paragraphs())[0]!.text).toBe(read);
    expect(modelOf(page).fonts.size).toBe(1);
  });

  test.each([
    ['abc', []],
    ['abd', ['The font Sans does not have these letters. They use Liberation Sans.']],
  ])('to %s, in a subset that names d and does not hold it', async (text, notices) => {
    const page = await open(subsetPage('abc ', 'aba'));
    const request = await page.request(text, { paragraphId: (await page.paragraphs())[0]!.id });
    expect(await engine.call('text.fonts', request)).toMatchObject({ kept: true, notices });
    expect(await engine.call('text.commit', request)).toMatchObject({ tier: 1, notices });
    expect((await page.paragraphs())[0]!.text).toBe(text);
  });

  test.each([
    { name: 'F1', face: 'LiberationSans-Regular', family: 'Liberation Sans', bold: false },
    { name: 'F1', face: 'LiberationSerif-Regular', family: 'Liberation Serif', bold: false },
    { name: 'F1', face: 'LiberationSerif-Bold', family: 'Liberation Serif', bold: true },
    { name: 'Plantin', face: 'LiberationSerif-Regular', family: 'Liberation Serif', bold: false },
    { name: 'Plantin', face: 'LiberationSans-Regular', family: 'Liberation Sans', bold: false },
  ])('takes $family for $name, whose letters look like it ($face)', async ({ name, face, family, bold }) => {
    const program = fontFile(face);
    const font = new mupdf.Font('F1', program);
    const codes = Array.from('hand', letter => font.encodeCharacter(letter).toString(16).padStart(4, '0'));
    const objects = [
      `<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+${name}/Encoding/Identity-H/ToUnicode 11 0 R/DescendantFonts[12 0 R]>>`,
      stream(
        `4 beginbfchar ${codes.map((code, at) => `<${code}> <00${'hand'.charCodeAt(at).toString(16)}>`).join(' ')} endbfchar`,
      ),
      `<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+${name}/DW 500/CIDToGIDMap/Identity/FontDescriptor<</FontFile2 13 0 R>>>>`,
      stream(latinText(program)),
    ];
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td <${codes.join('')}> Tj ET`, { fonts: '/F2 10 0 R', objects }));
    const subject = name === 'F1' ? "This document's own font" : `The font ${name}`;
    const notices = [`${subject} does not have these letters. They use ${family}.`];
    expect(await page.retype('hands')).toMatchObject({ tier: 1, notices });
    expect([...modelOf(page).fonts.values()].at(-1)!.bold).toBe(bold);
  });

  test.each([
    ['another subset on this page', 'GHIJKL+Sans10', true],
    ['another subset on the next page', 'GHIJKL+Sans10', false],
    ['the same family, cut for another size', 'GHIJKL+Sans12', false],
  ])("takes a word that its font can't write from %s", async (_, name, isOnPage) => {
    const drawn = linesAt(50, 300, wide('fed')).replace('F1', 'F3');
    const fonts = `/F2 10 0 R${isOnPage ? '/F3 15 0 R' : ''}`;
    const objects = [...subset('ABCDEF+Sans10', 'abc '), ...subset(name, 'abcdef', 15)];
    const content = linesAt(50, 100, wide('aba')).replace('F1', 'F2') + (isOnPage ? drawn : '');
    const pdf = openPdf(textPage(content, { fonts, objects, entries: '/Kept 15 0 R' }));
    if (!isOnPage) pdf.insertPage(-1, pdf.addPage([0, 0, 600, 800], 0, { Font: { F3: pdf.findPage(0).get('Kept') } }, drawn));
    const page = await open(save(pdf));
    expect(await page.retype('abd')).toMatchObject({ tier: 1, notices: [] });
    const changed = runsOf(page).filter(run => run.userSize === 10 && run.bbox[3] > 600);
    expect(changed.map(run => run.text).join('')).toBe('abd');
    expect(new Set(changed.map(run => modelOf(page).fonts.get(run.fontKey)!.baseName))).toEqual(new Set([name.slice(7)]));
  });

  test('takes no letter from a font that only a printer has numbered alike', async () => {
    const objects = [...subset('ABCDEF+TT275t00', 'abc '), ...subset('GHIJKL+TT276t00', 'uvwxyz', 15)];
    const content = (linesAt(50, 100, wide('aba')) + linesAt(50, 300, wide('fed')).replace('F1', 'F3')).replace('F1', 'F2');
    const page = await open(textPage(content, { fonts: '/F2 10 0 R/F3 15 0 R', objects }));
    await page.retype('abd');
    const changed = runsOf(page).filter(run => run.bbox[3] > 600);
    expect(changed.map(run => modelOf(page).fonts.get(run.fontKey)!.baseName)).not.toContain('TT276t00');
  });

  test("of letters from several parts of a browser's font stays in it, and other readers read the word in its order", async () => {
    const objects = [...subset('ABCDEF+Sans', 'ab '), ...subset('GHIJKL+Sans', '  cd', 15)];
    const letters = Array.from('acbdca', letter => `/${letter < 'c' ? 'F2' : 'F3'} 10 Tf (\0${letter}) Tj`).join(' ');
    const page = await open(textPage(`BT 50 700 Td ${letters} ET`, { fonts: '/F2 10 0 R/F3 15 0 R', objects }));
    const { fontKey } = runsOf(page)[0]!;
    expect(await page.retype([{ text: 'abcdda', style: { fontKey } }])).toMatchObject({ tier: 1, notices: [] });
    expect(await textsInSecondReader(await saved(page))).toEqual(['abcdda']);
  });

  test('in the font of a word further ahead is read in its place elsewhere', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>';
    const page = await open(textPage('BT /F1 10 Tf 50 700 Td (To ) Tj /F2 10 Tf (Ann) Tj ET', { fonts }));
    const { fontKey } = runsOf(page)[0]!;
    expect(await page.retype([{ text: 'To Ann' }, { text: ' Lee', style: { fontKey, bold: false } }])).toMatchObject({ tier: 1 });
    expect(await textsInSecondReader(await saved(page))).toEqual(['To Ann Lee']);
  });

  test('of a year is drawn in its order where a word processor has rounded half of its letters', async () => {
    const page = await open(textPage('BT /F1 10 Tf 50 700 Td (on 4 May 1) Tj -0.02 Tc (943) Tj ET'));
    await page.retype([{ text: 'on 4 May 1934', style: {} }]);
    expect(
      runsOf(page)
        .map(({ text }) => text)
        .join(''),
    ).toBe('on 4 May 1934');
  });

  test('spaced like a word further ahead is drawn in its order, too', async () => {
    const page = await open(textPage('BT /F1 10 Tf 50 700 Td 0.2 Tc (Lane ) Tj 0.05 Tc (number ) Tj 0 Tc (17) Tj ET'));
    await page.retype([{ text: 'Lane number 17' }, { text: '/2', style: { charSpacing: 0.2 } }]);
    expect(
      runsOf(page)
        .map(({ text }) => text)
        .join(''),
    ).toBe('Lane number 17/2');
  });

  test('sets its letters as far apart as the others of a spaced-out word', async () => {
    const page = await open(textPage(linesAt(50, 100, 'o)-120(o)-120(o)-120(o')));
    await page.retype('oooooo');
    const places = lettersOf(page).map(({ origin }) => origin[0]);
    const steps = places.slice(1).map((x, index) => Math.round(100 * (x - places[index]!)));
    expect([steps.length, new Set(steps).size]).toEqual([5, 1]);
  });

  test('puts a new word before the next blank also where each letter is drawn by itself', async () => {
    const letters = Array.from('one two', letter => `(${letter}) Tj 6 0 Td`).join(' ');
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td ${letters} ET`, { fonts }));
    await page.retype('one more two');
    expect((await page.paragraphs())[0]!.text).toBe('one more two');
  });

  test('leaves no wider blank behind a new word where only sentences have one', async () => {
    const page = await open(textPage(linesAt(50, 100, 'It is so. )-600(Then go on')));
    await page.retype('It is so. And Then go on');
    const [d, t] = lettersOf(page).filter(({ unicode }) => 'dT'.includes(unicode));
    expect(t!.origin[0] - d!.origin[0]).toBeCloseTo(5.56 + 2.78, 1);
  });

  test('leaves the other letters of a line whole in a Chinese font that is not embedded, and writes new ones in it', async () => {
    const descendant =
      '<</Type/Font/Subtype/CIDFontType2/BaseFont/SimSun/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)>>/W[814 907 500]/FontDescriptor<</FontName/SimSun>>>>';
    const font = `<</Type/Font/Subtype/Type0/BaseFont/SimSun/Encoding/GBK-EUC-H/DescendantFonts[${descendant}]>>`;
    const line = 'BT /F2 10 Tf 50 700 Td <b9b2 33 31 d2b3 41 42 bac5> Tj ET';
    const page = await open(textPage(line, { fonts: '/F2 10 0 R', objects: [font] }));
    expect((await page.paragraphs())[0]!.text).toBe('共31页AB号');
    expect(await page.retype('共1张AC号')).toMatchObject({ tier: 1, notices: [] });
    expect((await engine.call('core.text', page.page)).text.trim()).toBe('共1张AC号');
    expect(modelOf(page).fonts.size).toBe(1);
  });

  test('fills a Chinese line by setting its letters apart, and draws them together again', async () => {
    const descendant =
      '<</Type/Font/Subtype/CIDFontType2/BaseFont/SimSun/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)>>/W[814 907 500]>>';
    const font = `<</Type/Font/Subtype/Type0/BaseFont/SimSun/Encoding/GBK-EUC-H/DescendantFonts[${descendant}]>>`;
    const letters = (from: number, count: number) =>
      Array.from({ length: count }, (_, index) => `b0${(0xa1 + from + index).toString(16)}`).join('');
    const lines = [0, 20, 40].map((from, index) => `<${letters(from, index < 2 ? 20 : 9)}> Tj T*`);
    const page = await open(
      textPage(`BT /F2 10 Tf 12 TL 50 700 Td ${lines.join(' ')} ET`, { fonts: '/F2 10 0 R', objects: [font] }),
    );
    const { text } = (await page.paragraphs())[0]!;
    const placesOf = () => rounded(lettersOf(page).map(({ origin }) => origin[0]));
    const before = placesOf();
    await page.retype(`${text.slice(0, 4)}7${text.slice(4)}`);
    const [first, second] = await linesOf(page);
    expect([first!.bbox[2], second!.bbox[2]].map(Math.round)).toEqual([250, 250]);
    const places = placesOf();
    expect(places[19]! - places[9]!).toBeLessThan(105);
    await page.retype(text);
    expect(placesOf()).toEqual(before);
  });

  test('above a row to sign on leaves that as long as it is', async () => {
    const page = await open(textPage(linesAt(50, 100, 'I will not ask for more money,', 'nor sign. Name _________________')));
    await page.retype((await page.paragraphs())[0]!.text.replace('more money', 'any of their hard-earned money'));
    expect((await page.paragraphs()).flatMap(({ text }) => text.match(/_+/g) ?? [])).toEqual(['_'.repeat(17)]);
  });

  test('keeps the strokes through the signs of a formula in their places', async () => {
    const fonts =
      '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>/F3<</Type/Font/Subtype/Type1/BaseFont/Courier/FirstChar 47/Widths[0]>>';
    const signs = '(of i) Tj 30 0 Td (=) Tj /F3 10 Tf 0 0 Td (/) Tj /F2 10 Tf 15 0 Td (j) Tj';
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td ${signs} ET`, { fonts }));
    await page.retype('for all of i =/ j');
    const places = lettersOf(page).slice(-3);
    expect(rounded(places.map(({ origin }) => origin[0] - places[0]!.origin[0]))).toEqual([0, 0, 15]);
  });

  test('says when its words move away from a sign that stays, and only then', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const content = '93 700 8 6 re f BT /F2 10 Tf 50 700 Td (one two) Tj 52 0 Td (three four) Tj ET';
    const overlapAfter = async (text: string) => (await (await open(textPage(content, { fonts }))).retype(text)).overlap;
    expect(await overlapAfter('one two three more four')).toBe(false);
    expect(await overlapAfter('one more two three four')).toBe(true);
    // Set anew, the words know of no gap.
    const anew = await open(textPage(saying('one two three four', content.slice(15)) + content.slice(0, 15), { fonts }));
    expect(await anew.retype('one more two three four')).toMatchObject({ tier: 2, overlap: true });
    expect(await anew.retype('one two')).toMatchObject({ tier: 2, overlap: false });
  });

  test('says when the lower half of a sign that TeX draws in two stays without the upper one, and only then', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const content = 'BT /F2 10 Tf 50 700 Td (one two < three) Tj 48 -4 Td (~) Tj ET';
    const overlapAfter = async (text: string) => (await (await open(textPage(content, { fonts }))).retype(text)).overlap;
    expect(await overlapAfter('one two < throw')).toBe(false);
    expect(await overlapAfter('one more two < three')).toBe(true);
  });

  test.each([
    ['a longer name', 'Soup', 'Soup of the day'],
    ['another price', '14.50', '9.75'],
    ['a word more before them', '13:08', '13:08 late'],
  ])('leaves what typed blanks lead to in its place, and tells them again: %s', async (_, old, text) => {
    const line = `Soup  8/13  13:08${' '.repeat(30)}14.50`;
    const page = await open(textPage(linesAt(50, 100, line)));
    const priceAt = () =>
      lettersOf(page).findLast(({ unicode }, at, all) => /\d/.test(unicode) && all[at - 1]!.origin[0] < all[at]!.origin[0] - 20)!
        .origin[0];
    const before = priceAt();
    expect(await page.retype(line.replace(old, text))).toMatchObject({ tier: 1, notices: [] });
    expect(priceAt()).toBeCloseTo(before, 1);
    expect((await linesOf(page))[0]!.text).toMatch(/13:08( late)? {5,}[\d.]+$/);
  });

  test('keeps a header in one line whose parts typed blanks set apart, though it fills the page', async () => {
    const header = ['Case: 20-1507', 'Document: 00117684624', 'Filed: 12/22/2020', 'Entry ID: 6390389'].join(' '.repeat(7));
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(linesAt(33, 20, header).replace('F1', 'F2'), { fonts }));
    expect(await page.retype(header.replace('ID', 'No. ID'))).toMatchObject({ tier: 1, lineCount: 1 });
  });

  test('keeps a label flush right among others, also where it begins as one of them does by chance', async () => {
    const labels = ['Tart of the day', 'Bread', 'Olives', 'Cheese plate', 'Fish'];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const flushRight = labels.map((label, at) => linesAt(200 - 6 * label.length, 100 + 30 * at, label)).join('');
    const page = await open(
      textPage((flushRight + linesAt(170, 250, 'and sauce of the house')).replaceAll('F1', 'F2'), { fonts }),
    );
    const { id } = (await page.paragraphs()).find(({ text }) => text === 'Bread')!;
    await page.commit('Breads', { paragraphId: id });
    const { bbox } = (await page.paragraphs()).find(({ text }) => text === 'Breads')!;
    expect(bbox[2]).toBeCloseTo(200, 0);
  });

  test('makes a cell no wider than leaves it clear of the next, and loosens it again', async () => {
    const row = (down: number) =>
      (linesAt(50, down, 'Removal of the old slates') + linesAt(222, down, '120')).replaceAll('F1', 'F2');
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(row(100) + row(120) + row(140), { fonts }));
    await page.retype('Removal of all the old slates');
    expect((await linesOf(page))[0]!.bbox[2]).toBeLessThan(217.5);
    await page.retype('Removal of the old slates');
    expect((await linesOf(page))[0]!.bbox[2]).toBeCloseTo(200, 0);
  });

  test('lengthens an amount away from the border that it stands at, in a table of one row', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const cell = `${linesAt(50, 100, '0.00 EUR').replace('F1', 'F2')} 10 690 92 25 re S`;
    const page = await open(textPage(cell, { fonts }));
    const [, , end] = (await linesOf(page))[0]!.bbox;
    expect(await page.retype('1250.00 EUR')).toMatchObject({ tier: 1, notices: [], lineCount: 1 });
    expect((await linesOf(page))[0]!.bbox[2]).toBeCloseTo(end, 1);
  });

  test("uses the letters of TeX's bitmap fonts, whose names only tell their codes", async () => {
    const differences = '/Encoding<</Differences[97/a97/a98]>>/CharProcs<</a97 10 0 R/a98 12 0 R>>';
    const font = `/F2<</Subtype/Type3/FontMatrix[.1 0 0 .1 0 0]/FontBBox[0 0 5 8]/FirstChar 97/LastChar 98/Widths[5 6]${differences}>>`;
    const [a, b] = [4, 2].map(width => stream(`5 0 0 0 5 8 d1 0 0 ${width} 8 re f`));
    const objects = [a!, font.slice(3), b!];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td (aaa) Tj ET', { fonts: '/F2 11 0 R', objects }));
    expect(await page.retype('aba')).toMatchObject({ tier: 1, notices: [] });
    expect(modelOf(page).fonts.size).toBe(1);
  });

  // prettier-ignore
  test.each([
    ['a longer text before it', 'Some words . . . . . . . . 7', 'Some more words', 'Some more words . . . . . 7'],
    ['a shorter one', 'Some words . . . . . . . . 7', 'So', 'So . . . . . . . . . . . 7'],
    ['a shorter one that the dots touch', 'Some words........7', 'Some', 'Some ............7'],
    ['a shorter one, where dots touch each other', 'Some words ........7', 'Some', 'Some .............7'],
  ])('fits the row of dots that leads to a page number to %s', async (_, before, text, line) => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td (${before}) Tj ET`, { fonts }));
    const dotsOf = () => lettersOf(page).filter(letter => letter.unicode === '.').map(({ origin: [x] }) => Math.round(x));
    const [dots, end] = [dotsOf(), lettersOf(page).at(-1)!.origin];
    await page.retype((await linesOf(page))[0]!.text.replace('Some words', text));
    expect((await linesOf(page)).map(({ text: read }) => read)).toEqual([line]);
    expect(dotsOf().slice(-5)).toEqual(dots.slice(-5));
    expect(rounded(lettersOf(page).at(-1)!.origin)).toEqual(rounded(end));
  });

  test('of a word that takes another font leaves the row of dots behind it in its own, and where it ends', async () => {
    const dots = 'b'.repeat(20);
    const objects = subset('ABCDEF+Sans', '-./01', 10, '-');
    const page = await open(textPage(linesAt(50, 100, wide(`de${dots}e`)).replace('F1', 'F2'), { fonts: '/F2 10 0 R', objects }));
    const lastDots = () =>
      rounded(
        lettersOf(page)
          .slice(-6, -1)
          .map(({ origin }) => origin),
      );
    const before = lastDots();
    await page.retype(`New${'.'.repeat(20)}1`);
    expect(lastDots()).toEqual(before);
  });

  test.each(['12', 'viii', '12 cups', '$ 12.50'])(
    'of the page number or price %s leaves its end and the words before the dots where they were',
    async number => {
      const page = await open(textPage(linesAt(50, 100, 'Some words . . . . . . . . . . . . . . 7')));
      const [before, [line]] = [lettersOf(page), await linesOf(page)];
      await page.retype(line!.text.replace('7', number));
      const [now, after] = [lettersOf(page), await linesOf(page)];
      expect(after.map(({ text }) => text.replace(/( \.)+ /, ' … '))).toEqual([`Some words … ${number}`]);
      expect(after[0]!.bbox[2]).toBeCloseTo(line!.bbox[2], 1);
      const places = [before, now].map(letters => rounded(letters.slice(0, 14).map(glyph => glyph.origin)));
      expect(places[1]).toEqual(places[0]);
    },
  );

  test.each([
    { why: 'a word more', from: 'tick', to: 'tick over', start: 'tick over here . .' },
    { why: 'words that come from the line above', from: 'a word', to: 'many a good word', start: 'next line and tick here . .' },
  ])('stays before a row of dots that ends a line amid its paragraph: $why', async ({ from, to, start }) => {
    const dots = ' .'.repeat(30);
    const lines = [
      'If there is a word to be said, go to the next line and',
      `tick here${dots} >`,
      'if so, write it down behind the dots.',
    ];
    const page = await open(textPage(linesAt(50, 100, ...lines)));
    const [paragraph] = await page.paragraphs();
    await page.retype(lines.join('\n').replace(from, to));
    const after = await linesOf(page);
    expect(after.map(({ text }) => text.slice(0, start.length))[1]).toBe(start);
    expect(after[1]!.bbox[2]).toBeCloseTo(paragraph!.lines[1]!.bbox[2], 1);
    expect(after[2]!.text).toBe(lines[2]);
  });

  test.each(['R$ 12,50', '12.50 EUR', '3 bonnen'])(
    'moves no entry of a list to another line where dots lead to %s',
    async price => {
      const entries = ['Coffee', 'Milk', 'Water', 'Tea'].map(name => name.padEnd(60 - price.length, '.') + price);
      const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
      const page = await open(textPage(linesAt(50, 100, ...entries).replaceAll('/F1', '/F2'), { fonts }));
      expect((await linesOf(page)).map(line => line.softEnd)).toEqual(Array(4).fill(undefined));
    },
  );

  test('lets a dish take the room of the unseen signs that some programs draw for tabs', async () => {
    const cmap =
      '1 begincodespacerange<00><FF>endcodespacerange 1 beginbfrange<20><7D><0020>endbfrange 1 beginbfchar<7E><200B>endbfchar';
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 10 0 R>>';
    const tabs = [130, 166, 202, 238].map(x => linesAt(x, 100, '~')).join('');
    const content = (linesAt(50, 100, 'Soup') + tabs + linesAt(274, 100, '3.50') + linesAt(50, 112, 'Bread')).replaceAll(
      '/F1',
      '/F2',
    );
    const page = await open(textPage(content, { fonts, objects: [stream(cmap)] }));
    const soup = (await page.paragraphs()).find(({ text }) => text.startsWith('Soup'))!;
    expect(await page.retype(soup.text.replace('Soup', 'Soup with bread and butter'))).toMatchObject({ notices: [] });
    const [first, second] = await linesOf(page);
    expect([first!.text.replaceAll('\u200b', ''), second!.text]).toEqual(['Soup with bread and butter', 'Bread']);
  });

  test('adds evenly to a row of dots that begins with an unseen one', async () => {
    const unseen = '/Span<</ActualText(.)>>BDC -2 Tw ( ) Tj EMC 0 Tw';
    const page = await open(textPage(`BT /F1 10 Tf 50 700 Td (Some words ) Tj ${unseen} (${'.'.repeat(20)}) Tj ET`));
    await page.retype((await linesOf(page))[0]!.text.replace(' words', ''));
    const dots = lettersOf(page).filter(letter => letter.unicode === '.');
    const steps = dots.slice(1).map(({ origin: [x] }, index) => (x - dots[index]!.origin[0]).toFixed(1));
    expect([dots.length > 25, ...new Set(steps)]).toEqual([true, '2.8']);
  });

  test('leaves the blanks of a line whose letters were set closer as narrow as they were', async () => {
    const closer = [...'Wash both hands often'].join(')40(');
    const page = await open(textPage(linesAt(50, 100, closer)));
    const startOf = (word: string) => lettersOf(page).find(({ unicode }) => unicode === word)!.origin[0];
    const before = startOf('b') - startOf('W');
    await page.retype('Wash both hands seldom');
    expect(startOf('b') - startOf('W')).toBeCloseTo(before, 3);
  });

  test('of the first word behind a typed indent leaves the blank that makes it', async () => {
    const lines = [' )-1500(Some words that begin a paragraph', 'and its second line, which ends it here'];
    const page = await open(textPage(linesAt(50, 100, ...lines)));
    const { text } = (await page.paragraphs())[0]!;
    await page.retype(text.replace('Some', 'Somber'));
    expect((await page.paragraphs()).map(paragraph => paragraph.text)).toEqual([text.replace('Some', 'Somber')]);
  });

  test("of the first word behind an item's number leaves the gap between them as wide as it was", async () => {
    const page = await open(textPage(linesAt(50, 100, '3.)-700(Some words behind it')));
    const drawn = () => lettersOf(page).filter(letter => letter.unicode !== ' ');
    const [, , before] = drawn();
    await page.retype('3. Other words behind it');
    expect(drawn()[2]).toMatchObject({ unicode: 'O', origin: before!.origin });
  });

  test('leaves the dots clear of a longer text also behind the tab after its number', async () => {
    const page = await open(textPage(linesAt(50, 100, '3.2)-1800(Some words . . . . . . . . 7')));
    const drawn = () => lettersOf(page).filter(letter => letter.unicode !== ' ');
    const before = drawn();
    const stop = before[3]!.origin[0] - before[0]!.origin[0];
    await page.retype([{ text: '3.2' }, { text: ' ', style: { stop } }, { text: 'Ten Some words . . . . . . . . 7' }]);
    const ends = [before, drawn()].map(letters => rounded(letters.slice(-4).map(glyph => glyph.origin)));
    expect(ends[1]).toEqual(ends[0]);
  });

  test.each([
    { why: 'from the first on', content: linesAt(50, 100, '214 )-2700(GHS )-4000(13-May') },
    { why: 'behind a tab', content: linesAt(50, 100, ' )-3600(214 )-2700(GHS )-4000(13-May') },
    { why: 'and one that is drawn later', content: linesAt(50, 100, '18 )-6000(28 )-2700(13-May') + linesAt(80, 100, '28') },
  ])('of a date in a row of cells leaves the others in their places, $why', async ({ content }) => {
    const page = await open(textPage(content));
    const before = lettersOf(page);
    const { stops = {}, text } = (await linesOf(page))[0]!;
    const styled = Array.from(text, (letter, at) => ({ text: letter, ...(stops[at] && { style: { stop: stops[at] } }) }));
    await page.retype(styled.with(text.indexOf('3-'), { text: '5' }));
    expect(rounded(lettersOf(page).map(glyph => glyph.origin))).toEqual(rounded(before.map(glyph => glyph.origin)));
  });

  test("in an item leaves its later lines below the item's text, however far that stands from the number", async () => {
    const lines = linesAt(50, 100, '\\(b\\)') + linesAt(80, 100, 'the second of all') + linesAt(80, 112, 'these cases');
    const page = await open(textPage(lines));
    await page.retype('(b) the second of all these new cases');
    const lefts = (await page.paragraphs()).flatMap(({ lines }) => lines.map(({ layoutBBox }) => Math.round(layoutBBox[0])));
    expect(lefts).toEqual([50, 80]);
  });

  test('that takes the room before the next paragraph says so, since the two would be read as one', async () => {
    const [first, next] = ['All that is written in here is of some length', 'Another paragraph of its own goes on below it'];
    const page = await open(textPage(linesAt(50, 100, first, first, 'ends here.') + linesAt(50, 148, next, next)));
    expect((await page.retype(`${first} ${first} ends here. ${first}`)).overlap).toBe(true);
  });

  test('that runs into the next paragraph stays apart from it, with its first line further in, until that is moved away', async () => {
    const text = [
      ['1. The tenant was served with it on the third', 'day of March, and she has answered it since.'],
      ['2. The landlord was told of that by his counsel', 'on the day after, and has not answered her.'],
    ];
    const page = await open(
      textPage(text.map(([first, next], at) => linesAt(80, 100 + 24 * at, first!) + linesAt(50, 112 + 24 * at, next!)).join('')),
    );
    const [, other] = await page.paragraphs();
    const more = 'and of all else that anybody there had to say of the whole matter at some length';
    expect(await page.retype(text[0]!.join(' ').replace('day', `${more} day`))).toMatchObject({ tier: 1, overlap: true });
    const grown = new TextPage(engine, (await open(await saved(page))).page);
    const [item, next] = await grown.paragraphs();
    expect([item!.text, next!.text]).toEqual([expect.stringContaining(`third ${more} day of March`), other!.text]);
    await engine.call('text.transform', { ...grown.page, paragraphIds: [next!.id], matrix: [1, 0, 0, 1, 0, 40] as never });
    expect(await grown.retype(item!.text.replace('third', 'very third'))).toMatchObject({ tier: 1, overlap: false, notices: [] });
    const lefts = (await linesOf(grown)).map(({ layoutBBox }) => Math.round(layoutBBox[0]));
    expect(lefts).toEqual([80, 50, 50, 50]);
  });

  test('in an item of one line goes on below its text', async () => {
    const page = await open(textPage(linesAt(50, 100, '\\(b\\) the second of all')));
    await page.retype(`(b) the second of all${' and of many more'.repeat(9)}`);
    const lines = (await page.paragraphs()).at(-1)!.lines;
    expect(lines.length).toBeGreaterThan(1);
    expect(lines[1]!.layoutBBox[0]).toBeGreaterThan(lines[0]!.layoutBBox[0] + 5);
  });

  test('that has run into the next paragraph keeps its font when it is corrected again, also where a ligature says how it reads', async () => {
    const ligature = '/Span<</ActualText(ff)>>BDC (x) Tj EMC';
    const first = `BT /F1 10 Tf 50 700 Td (The plainti) Tj ${ligature} (s were served with all of it.) Tj ET `;
    const page = await open(textPage(first + linesAt(50, 124, 'The landlord was told of that by his counsel.')));
    const text = `The plaintiffs were served with all of it${' and of much more'.repeat(20)}.`;
    expect(await page.retype(text)).toMatchObject({ tier: 1, overlap: true });
    expect(await page.retype(text.replace('served', 'served twice'))).toMatchObject({ tier: 1 });
  });

  test('in an item of one line goes on as longer ones of its kind do, or else at the margin where others do', async () => {
    const indented = (down: number, number: string) =>
      linesAt(80, down, `${number}. The tenant was served with it on the third`) + linesAt(50, down + 12, 'day of March.');
    const hanging = linesAt(80, 300, '\\(a\\)') + linesAt(110, 300, 'The landlord was told of all that on', 'the same day.');
    const text = (number: string) => `${number} She has paid${' and of many more'.repeat(9)}.`;
    const item = linesAt(80, 100, '\\(b\\)') + linesAt(110, 100, 'She has paid.');
    for (const [first, typed, left] of [
      [linesAt(80, 100, '1. She has paid.'), text('1.'), 50],
      [item, text('(b)'), 110],
    ] as const) {
      const page = await open(textPage(first + indented(200, '2') + indented(250, '3') + hanging));
      await page.retype(typed);
      expect((await linesOf(page)).map(({ layoutBBox }) => Math.round(layoutBBox[0])).slice(0, 2)).toEqual([80, left]);
    }
  });

  test("in an item's tightened first line leaves the text where the later lines begin", async () => {
    const body = ['aa bb cc dd ee fffff', 'aaaaaaaa bbbbbbb cce', 'bbbbbbb aaaaaaaa ddf', 'cc'];
    const lines =
      linesAt(50, 100, '\\(b\\)') +
      body.map((line, row) => linesAt(77, 100 + 12 * row, line) + linesAt(218, 100 + 12 * row, 'cell')).join('');
    const page = await open(
      textPage(lines.replaceAll('F1', 'F2'), { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }),
    );
    await page.retype(`(b) ${body.join(' ').replace('fffff', 'fffffff')}`);
    expect((await linesOf(page))[0]!.text.trim()).toBe('(b) aa bb cc dd ee fffffff');
    expect(lettersOf(page).find(letter => letter.unicode === 'a')!.origin[0]).toBeCloseTo(77, 1);
  });

  test('behind an accent that is drawn by itself, as TeX does, is drawn once', async () => {
    const page = await open(textPage(linesAt(50, 100, 'relev)-111(\\264)444(e')));
    expect((await linesOf(page))[0]!.text).toBe('relev\u00e9');
    await page.retype('relev\u00e9s');
    expect(lettersOf(page).filter(({ unicode }) => unicode === 's')).toHaveLength(1);
  });

  test('writes a new Thai word in the font of the others, with its signs as they stand over each other', async () => {
    // "d" and "e" are one sign, by itself and over another. The page doesn't draw "f".
    const told = '<61> <0e1a> <62> <0e31> <63> <0e19> <64> <0e48> <65> <0e48> <66> <0e34>';
    const widths = Array.from({ length: 95 }, (_, at) => ('bdef'.includes(String.fromCharCode(32 + at)) ? 0 : 600)).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Times-Roman/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream(`6 beginbfchar ${told} endbfchar`)];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td (abc ad ad abe) Tj ET', { fonts, objects }));
    const text = 'บัน บ่ บ่ บั่ นั่น บิน';
    expect(await page.retype(text)).toMatchObject({ tier: 1, notices: [] });
    expect((await linesOf(page))[0]!.text).toBe(text);
    expect(String.fromCharCode(...lettersOf(page).map(({ code }) => code))).toBe('abcadadabecbecafc');
  });

  test('writes Chinese letters as they were typed, also where Unicode has them twice, or far behind the others', async () => {
    const page = await open(textPage(linesAt(50, 100, 'ab')));
    const glyphs = [...'若來冷逸𠮷', ...'\uf974\uf92d\uf92e𨓜'].map(
      (letter, at) => [letter.codePointAt(0)!, 40 + (at % 5)] as const,
    );
    const bytes = withCharacterMap(fontFile('LiberationSans-Regular'), new Map(glyphs), { bold: false, italic: false })!;
    const { docId } = page.page;
    await engine.call('text.registerFonts', { docId, fonts: [{ family: 'House Song', style: 'Regular', bytes }] });
    await page.retype('ab 若來冷逸𠮷');
    const search = { docId, query: '若來冷逸𠮷', caseSensitive: false, wholeWord: false };
    expect(await engine.call('core.search', search)).toHaveLength(1);
    expect((await textsInSecondReader(await saved(page)))[0]).toBe('ab 若來冷逸𠮷');
  });

  test('draws the accent of a new letter over it where the page does so and the font lacks the whole letter', async () => {
    const widths = `/FirstChar 0/LastChar 255/Widths[${'500 '.repeat(256)}]`;
    const fonts = `/F2<</Type/Font/Subtype/Type1/BaseFont/CMR10/Encoding/WinAnsiEncoding${widths}>>`;
    const page = await open(textPage(linesAt(50, 100, 'relev\\264)500(e un').replace('F1', 'F2'), { fonts }));
    expect((await linesOf(page))[0]!.text).toBe('relev\u00e9 un');
    expect(await page.retype('relev\u00e9 n\u00fan')).toMatchObject({ tier: 1, notices: [] });
    expect((await linesOf(page))[0]!.text).toBe('relev\u00e9 n\u00fan');
    const accents = lettersOf(page).filter(({ unicode }) => unicode === '\u00b4');
    const letters = lettersOf(page)
      .filter(({ unicode }) => /[eu]/.test(unicode))
      .slice(-2);
    expect(accents.map(({ origin }) => Math.round(origin[0]))).toEqual(letters.map(({ origin }) => Math.round(origin[0])));
  });

  test('behind small capitals has the size of the text', async () => {
    const page = await open(textPage('BT /F1 8 Tf 50 700 Td (BLS) Tj /F1 10 Tf ( projects that all) Tj ET'));
    await page.retype([{ text: 'BLS', style: { size: 8 } }, { text: ' now projects that all' }]);
    expect(runsOf(page).flatMap(run => (run.userSize === 8 ? run.text.trim() : []))).toEqual(['BLS']);
  });

  test('behind a sign of a formula has the font of the text', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td (K) Tj /F1 10 Tf 10 0 Td (is a set) Tj ET', { fonts }));
    await page.retype('K now is a set');
    const fontOf = (fontKey: string) => modelOf(page).fonts.get(fontKey)!.baseName;
    expect(runsOf(page).flatMap(run => (fontOf(run.fontKey) === 'Courier' ? run.text.trim() : []))).toEqual(['K']);
  });

  test('takes only the new sign of a Chinese sentence, which has no blanks, from another font', async () => {
    const objects = [...subset('ABCDEF+Song', 'ab ', 10, '一'), ...subset('GHIJKL+Kai', 'abc', 15, '一')];
    const content = linesAt(50, 100, wide('aba')).replace('F1', 'F2') + linesAt(50, 300, wide('abc')).replace('F1', 'F3');
    const page = await open(textPage(content, { fonts: '/F2 10 0 R/F3 15 0 R', objects }));
    expect(await page.retype('一丂一')).toMatchObject({ tier: 1, notices: [] });
    const song = runsOf(page).filter(run => modelOf(page).fonts.get(run.fontKey)!.baseName === 'Song');
    expect(song.map(run => run.text).join('')).toBe('一一');
  });

  test('takes only the word with a foreign letter out of its font', async () => {
    const page = await open(textPage(linesAt(50, 100, 'a cat sat')));
    await page.retype('a caЖ sat');
    const own = runsOf(page).filter(run => modelOf(page).fonts.get(run.fontKey)!.baseName === 'Helvetica');
    expect(own.map(run => run.text.trim())).toEqual(['a', 'sat']);
  });

  test('puts a Chinese letter behind a number in the font of the others', async () => {
    const objects = [
      '<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>',
      stream('1 beginbfchar <61> <5e74> endbfchar'),
    ];
    const content = linesAt(50, 100, 'a').replace('F1', 'F2') + linesAt(56, 100, '2016');
    const page = await open(textPage(content, { fonts: '/F2 10 0 R', objects }));
    expect(await page.retype('年2016年')).toMatchObject({ tier: 1, notices: [] });
    const fontOf = ({ fontKey }: { fontKey: string }) => modelOf(page).fonts.get(fontKey)!.baseName;
    expect(runsOf(page).map(run => [run.text.trim(), fontOf(run)])).toEqual([
      ['年', 'Courier'],
      ['2016', 'Helvetica'],
      ['年', 'Courier'],
    ]);
  });

  test('of a figure in a Chinese date leaves the gaps around the figures, and makes none within them', async () => {
    const toUnicode = stream('3 beginbfchar <61> <5e74> <62> <6708> <63> <65e5> endbfchar');
    const objects = ['<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 11 0 R>>', toUnicode];
    const date = ['2025', 'a', '3', 'b', '12', 'c'].join(')-250(');
    const page = await open(textPage(linesAt(50, 100, date).replace('F1', 'F2'), { fonts: '/F2 10 0 R', objects }));
    const places = () => rounded(lettersOf(page).map(glyph => glyph.origin));
    const before = places();
    expect(await page.retype('2025年3月15日')).toMatchObject({ tier: 1, notices: [] });
    expect(places()).toEqual(before);
  });

  test('that takes a whole run away is told where the rest stands', async () => {
    const page = await open(textPage(linesAt(50, 100, 'one two') + linesAt(90, 100, 'three')));
    const { paragraphId } = await page.retype('one two');
    expect(await page.paragraphs()).toMatchObject([{ id: paragraphId, text: 'one two' }]);
  });

  test('that changes nothing makes no step, but a colour that other words have is a change', async () => {
    const page = await open(textPage('BT /F1 10 Tf 50 700 Td (black ) Tj 1 0 0 rg (red) Tj ET'));
    const { fontKey } = (await page.paragraphs())[0]!.dominantStyle;
    expect(await page.retype('black red')).toMatchObject({ tier: 1, changedPages: [], journal: { steps: [] } });
    await page.retype([{ text: 'black red', style: { fontKey, color: [1, 0, 0] } }]);
    expect(redLetters(page)).toBe('black red');
  });
});

describe('a correction in a paragraph of several lines', () => {
  /** Ragged, in letters of one width, with the next paragraph close below. */
  const RAGGED = [
    'the first line of this paragraph is full of words',
    'and the second one is so as well as can be, while',
    'the last has some room',
  ];
  const FLOWN = [
    'the first line of this paragraph is quite full of',
    'words and the second one is so as well as can be,',
    'while the last has some room',
  ];
  const ragged = (linesAt(50, 100, ...RAGGED) + linesAt(50, 148, 'Below')).replaceAll('F1', 'F2');
  /** Stretched to 200 points but for the last line. */
  const BLOCK = [
    'one two three four five six seven',
    'eight nine ten eleven twelve and',
    'so on and on until the very last',
    'end',
  ];
  const stretched = (off = 0, lines = BLOCK, top = 100, beyond: Record<number, number> = {}) =>
    lines
      .map((line, row) => {
        const spare = row === 3 ? 0 : 160 + row * off + (beyond[row] ?? 0) - widthOf(line);
        return linesAt(50, top + 12 * row, line.replaceAll(' ', ` )${(-100 * spare) / (line.split(' ').length - 1)}(`));
      })
      .join('');
  function widthOf(text: string): number {
    const font = new mupdf.Font('Helvetica');
    return 10 * [...text].reduce((sum, letter) => sum + font.advanceGlyph(font.encodeCharacter(letter)), 0);
  }
  const soft = (lines: string[]) => lines.join(SOFT_END);
  const edgesOf = async (page: TextPage) => (await linesOf(page)).map(({ bbox }) => Number(bbox[2].toFixed(1)));

  // prettier-ignore
  test.each([
    ['a word more runs on', soft(RAGGED).replace('is full', 'is quite full'), FLOWN],
    ['the same where the text comes in one piece', RAGGED.join(' ').replace('is full', 'is quite full'), FLOWN],
    ['and where old ends are line breaks', RAGGED.join('\n').replace('is full', 'is quite full'), FLOWN],
    ['a letter less leaves all ends alone', soft(RAGGED).replace('words', 'word'), [RAGGED[0]!.slice(0, -1), ...RAGGED.slice(1)]],
    ['a break that was typed stays', soft(RAGGED).replace('while', 'while\nit').replace('last has', 'last has'), [...RAGGED.slice(0, 2), 'it the last has some room']],
  ])('%s', async (_, text, lines) => {
    const page = await open(textPage(ragged, { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }));
    const request = await page.request(text, { paragraphId: (await page.paragraphs())[0]!.id });
    const plan = await engine.call('text.fonts', request);
    expect(plan.lines!.map(({ start, end }) => text.slice(start, end).replace(/\s+/g, ' '))).toEqual(lines);
    expect((await engine.call('text.commit', request)).notices).toHaveLength(lines.length > 3 ? 1 : 0);
    const drawn = (await page.paragraphs()).flatMap(paragraph => paragraph.lines).slice(0, lines.length);
    expect(drawn.map(line => line.text)).toEqual(lines);
    expect(rounded(drawn.map(line => line.layoutBaseline))).toEqual(rounded(plan.lines!.map(line => line.baseline)));
  });

  test('keeps an indent also where the text was retyped over the end of its line', async () => {
    const lines = (linesAt(62, 100, RAGGED[0]!.slice(4)) + linesAt(50, 112, ...RAGGED.slice(1))).replaceAll('F1', 'F2');
    const page = await open(textPage(lines, { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }));
    await page.retype(soft(RAGGED).slice(4).replace('words\u2028and the', 'words and a'));
    expect((await linesOf(page)).map(({ bbox }) => Math.round(bbox[0]))).toEqual([62, 50, 50]);
  });

  test('takes underlines and links along, also into the next line', async () => {
    const [underline, link] = ['296 698 48 .5 re f', '/Annots[<</Subtype/Link/Rect[296 697 344 709]>>]'];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(`${ragged}${underline}`, { fonts, entries: link }));
    await page.retype(soft(RAGGED).replace('is full', 'is quite full'));
    const annotations = annotationsOf(engine.context.get(page.page.docId).pdf.findPage(0));
    const paths = flattenObjects(modelOf(page).objects).filter(({ kind }) => kind === 'path');
    expect(rounded(paths.map(({ bbox }) => bbox))).toEqual([
      [332, 698, 344, 698.5],
      [50, 686, 80, 686.5],
    ]);
    expect(rounded(annotations.map(annotation => rectOf(get(annotation, 'Rect'))))).toEqual([
      [332, 697, 344, 709],
      [50, 685, 80, 697],
    ]);
    await page.retype(soft(FLOWN).replace(' of\u2028words and', ' and'));
    expect(annotationsOf(engine.context.get(page.page.docId).pdf.findPage(0))).toEqual([]);
  });

  test('that nobody sees leaves the strokes of a drawing alone that shows its letters', async () => {
    const dash = '61.12 703 3.33 .5 re f';
    const page = await open(textPage(linesAt(50, 100, '21-06').replace('BT', 'BT 3 Tr') + dash));
    const strokes = () => modelOf(page).objects.flatMap(({ kind, bbox }) => (kind === 'path' ? [bbox] : []));
    const before = strokes();
    await page.retype('2122-06');
    expect(strokes()).toEqual(before);
  });

  test("leaves a table's border whole that is drawn cell by cell, and as close as an underline", async () => {
    const border = (y: number) => Array.from({ length: 10 }, (_, at) => `${40 + 11.12 * at} ${y} 11.12 .5 re`).join(' ');
    const page = await open(
      textPage(`${linesAt(51.12, 100, 'one two')}${border(698)} ${border(709)} f`.replaceAll(' re', ' re f')),
    );
    const pieces = () => modelOf(page).objects.flatMap(({ kind, bbox }) => (kind === 'path' ? [bbox] : []));
    const before = pieces();
    await page.retype('one more two');
    expect(pieces()).toEqual(before);
  });

  test('leaves the line to write on that stands above it, beside other words', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const form = `${linesAt(50, 112, 'in full words')}${linesAt(50, 100, 'Name:')}82 698.5 46 .5 re f`.replaceAll('F1', 'F2');
    const page = await open(textPage(form, { fonts }));
    const rules = () => modelOf(page).objects.flatMap(({ kind, bbox }) => (kind === 'path' ? [bbox] : []));
    const before = rules();
    const text = (await page.paragraphs())[0]!.text;
    await page.retype(text.replace('full', 'quite full'));
    expect(rules()).toEqual(before);
  });

  test('takes the ground of some words along, and leaves that of a cell', async () => {
    const grounds = '1 1 0 rg 296 697 48 11 re f 45 660 310 60 re f 0 g ';
    const page = await open(textPage(`${grounds}${ragged}`, { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }));
    await page.retype(soft(RAGGED).replace('is full', 'is quite full'));
    const paths = flattenObjects(modelOf(page).objects).filter(({ kind }) => kind === 'path');
    expect(rounded(paths.map(({ bbox }) => bbox))).toEqual([
      [332, 697, 344, 708],
      [50, 685, 80, 696],
      [45, 660, 355, 720],
    ]);
  });

  test('leaves the grounds of a column of cells as wide as they were', async () => {
    const page = await open(
      textPage(`.9 g 48 697 46 12 re f 48 685 46 12 re f 0 g ${linesAt(50, 100, 'the labels', 'and names')}`),
    );
    await page.retype('the label\u2028and names');
    const paths = flattenObjects(modelOf(page).objects).filter(({ kind }) => kind === 'path');
    expect(rounded(paths.map(({ bbox }) => bbox))).toEqual([
      [48, 697, 94, 709],
      [48, 685, 94, 697],
    ]);
  });

  test('stays in its cell where the blank that ends a line reaches over the border', async () => {
    const lines = ['one two three four ', 'five six seven', 'eight'];
    const table =
      linesAt(50, 100, ...lines) + linesAt(50, 160, 'a heading that reaches over all columns') + '161 660 m 161 720 l S';
    const page = await open(
      textPage(table.replaceAll('F1', 'F2'), { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }),
    );
    await page.retype(soft(lines.map(line => line.trim())).replace('six', 'six and a half'));
    expect(Math.max(...(await linesOf(page)).map(({ ends }) => ends[1]))).toBeLessThan(161);
  });

  test('keeps a block flush', async () => {
    const page = await open(textPage(stretched()));
    const before = await edgesOf(page);
    await page.retype(soft(BLOCK).replace('three', 'three and so'));
    expect((await edgesOf(page)).slice(0, 3)).toEqual(before.slice(0, 3));
    expect((await linesOf(page)).map(line => line.text)).toEqual([
      'one two three and so four five six',
      'seven eight nine ten eleven twelve',
      'and so on and on until the very last',
      'end',
    ]);
  });

  test('keeps a block flush whose first line begins with a tab, which is drawn as a blank', async () => {
    const first = 'One two three four five six';
    const gap = (-100 * (130 - widthOf(first))) / 5;
    const indented = linesAt(50, 100, ` )-2722(${first.replaceAll(' ', ` )${gap}(`)}`);
    const page = await open(textPage(indented + stretched(0, ['', BLOCK[1]!, BLOCK[2]!, 'end of it all'])));
    const [before, lines] = [await edgesOf(page), (await linesOf(page)).map(({ text }) => text)];
    await page.retype(soft(lines).replace('three', 'three and so'));
    expect((await edgesOf(page)).slice(0, 3)).toEqual(before.slice(0, 3));
  });

  test('keeps a block flush whose lines end a little apart, as word processors leave them', async () => {
    const page = await open(textPage(stretched(0.7)));
    const [, second] = await edgesOf(page);
    await page.retype(soft(BLOCK).replace('three', 'the'));
    expect((await edgesOf(page))[0]).toBeCloseTo(second!, 0);
  });

  test('keeps a block flush where a comma hung out, so that the next correction finds it so', async () => {
    const lines = BLOCK.with(1, `${BLOCK[1]},`);
    const page = await open(textPage(stretched(0, lines, 100, { 1: 1.5 })));
    await page.retype(soft(lines).replace('three', 'three and so'));
    expect((await edgesOf(page)).slice(0, 3)).toEqual([210, 210, 210]);
  });

  test('keeps a block flush of which one line was too full, as those around it show', async () => {
    const page = await open(textPage(stretched(0, BLOCK, 100, { 0: 9 }) + stretched(0, BLOCK, 160)));
    await page.retype(soft(BLOCK).replace('ten ', ''), { paragraphId: (await page.paragraphs())[0]!.id });
    expect((await edgesOf(page))[1]).toBe(210);
  });

  test('stretches no last line that was full by chance', async () => {
    const lines = BLOCK.slice(0, 3).with(2, `${BLOCK[2]}.`);
    const page = await open(textPage(stretched(0, lines)));
    await page.retype(soft(lines).replace('very ', ''));
    expect((await edgesOf(page))[2]).toBeLessThan(190);
  });

  test('of the name on a certificate grows to both sides, past its other lines, and goes on from the middle below', async () => {
    const centred = (down: number, text: string) => linesAt(300 - 3 * text.length, down, text);
    const content = centred(100, 'This is to say that') + centred(140, 'Eva Li') + centred(180, 'has done all of it');
    const page = await open(
      textPage((content + linesAt(150, 400, 'Date')).replaceAll('F1', 'F2'), {
        fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>',
      }),
    );
    const name = async () => (await page.paragraphs()).find(({ text }) => text.startsWith('Eva'))!;
    const middles = async () => (await name()).lines.map(({ bbox }) => Math.round((bbox[0] + bbox[2]) / 2));
    const long = `Eva ${'Katharina '.repeat(6)}Li`;
    expect(await page.commit(long, { paragraphId: (await name()).id })).toMatchObject({ lineCount: 1, notices: [] });
    expect(await middles()).toEqual([300]);
    expect(
      await page.commit(long.replace('Li', `${'Katharina '.repeat(4)}Li`), { paragraphId: (await name()).id }),
    ).toMatchObject({
      lineCount: 2,
    });
    expect(await middles()).toEqual([300, 300]);
  });

  test('of which only the first tells how far it may go keeps its words there, as long as others go further', async () => {
    const [dish, other] = [
      ['Fillet of chicken with a salad', 'or a portion of chips'],
      ['Yam with fried plantain and some toast', 'and coffee'],
    ] as const;
    const page = await open(textPage(linesAt(50, 100, ...dish) + linesAt(50, 200, ...other)));
    await page.retype(`Strips of chicken with a salad${SOFT_END}${dish[1]}`);
    expect((await linesOf(page)).map(({ text }) => text)).toEqual(['Strips of chicken with a salad', dish[1]]);
  });

  test('sends no word on when the new one is as wide as the old one', async () => {
    const lines = ['the sum of 1,250 pounds and all that was owed', 'by then has been paid in full'];
    const page = await open(textPage(linesAt(50, 100, lines[0]!.replaceAll(' ', ' )20('), lines[1]!)));
    const changed = [lines[0]!.replace('250', '375'), lines[1]];
    await page.retype(changed.join(SOFT_END));
    expect((await linesOf(page)).map(line => line.text)).toEqual(changed);
  });

  test('leaves no line of a block short for want of a long word', async () => {
    const page = await open(textPage(stretched()));
    const [edge] = await edgesOf(page);
    await page.retype(soft(BLOCK).replace('five six seven', 'five incomprehensibilities'));
    const lines = await linesOf(page);
    expect((await edgesOf(page)).slice(0, -1)).toEqual(lines.slice(1).map(() => edge));
  });

  test('spreads the holes that a long word leaves in a block over its neighbours', async () => {
    const page = await open(textPage(stretched()));
    await page.retype(soft(BLOCK).replace('eleven', 'eleven incomprehensibilities'));
    expect((await linesOf(page)).map(line => line.text).slice(0, 3)).toEqual([
      'one two three four five six',
      'seven eight nine ten eleven',
      'incomprehensibilities twelve and so',
    ]);
  });

  test('keeps the last line of a block flush as well where the text goes on in the next column', async () => {
    const page = await open(textPage(stretched().replace(linesAt(50, 136, 'end'), '')));
    const before = await edgesOf(page);
    await page.retype(soft(BLOCK.slice(0, 3)).replace('until', 'til'));
    expect(await edgesOf(page)).toEqual(before);
    await page.retype(soft(BLOCK.slice(0, 3)).replace('so on and on until', ''));
    expect((await edgesOf(page)).at(-1)).toBeLessThan(before[2]! - 20);
  });

  test('leaves the words of a line in their places when another line has wider gaps', async () => {
    const page = await open(textPage(linesAt(50, 100, 'one)-900(two)-900(three)-900(four', 'five six seven eight nine ten')));
    const placesOf = () =>
      lettersOf(page)
        .slice(0, -3)
        .map(({ origin: [x] }) => Math.round(10 * x));
    const before = placesOf();
    await page.retype(soft(['one two three four', 'five six seven eight nine to']));
    expect(placesOf()).toEqual(before.slice(0, placesOf().length));
  });

  test('stays in sight where each line stands on a ground of its own', async () => {
    const [first, second] = ['one two three four five six seven eight nine', 'ten eleven twelve'];
    const page = await open(textPage(`${linesAt(50, 100, first)}0.9 g 40 684 400 14 re f 0 g ${linesAt(50, 112, second)}`));
    await page.retype(soft([first.replace('four', 'four hundred'), second]));
    expect((await linesOf(page))[1]!.text).toBe('eight nine ten eleven twelve');
    const { objects } = modelOf(page);
    const ground = objects.findIndex(object => object.kind === 'path');
    expect(objects.slice(ground).flatMap(object => (object.kind === 'text' ? object.text.trim() || [] : []))).toEqual([
      'eight nine ten eleven twelve',
    ]);
  });

  test.each([
    {
      why: 'keeps its font also where it moves under the ground of a word in bold',
      ground: '96 694 42 14',
      // The line stays within the ground, which begins behind the "h".
      behind: [
        ['e', 'Courier'],
        ['whole', 'Courier-Bold'],
      ],
    },
    {
      why: 'is drawn in the order of reading where a ground that goes along with its word stood before',
      ground: '97 694 32 14',
      behind: [['whole', 'Courier-Bold']],
    },
  ])('$why', async ({ ground, behind }) => {
    const objects = ['Courier', 'Courier-Bold'].map(name => `<</Type/Font/Subtype/Type1/BaseFont/${name}>>`);
    const bold = `0.9 g ${ground} re f 0 g ${linesAt(98, 100, 'whole').replace('F1', 'F3')}`;
    const content = `${linesAt(50, 100, 'pay the ').replace('F1', 'F2')}${bold}`;
    const page = await open(textPage(content, { fonts: '/F2 10 0 R/F3 11 0 R', objects }));
    expect(await page.retype('repay the whole')).toMatchObject({ tier: 1, notices: [] });
    const { fonts, objects: drawn } = modelOf(page);
    const first = drawn.findIndex(object => object.kind === 'path');
    const textsBehind = drawn.slice(first).flatMap(object => (object.kind === 'text' && object.text.trim() ? [object] : []));
    expect(textsBehind.map(({ text, fontKey }) => [text.trim(), fonts.get(fontKey)!.baseName])).toEqual(behind);
  });

  // prettier-ignore
  test.each([
    ['joins a word that a hyphen divided', ['a long exam-', 'ple of it all'], [], 'a very long example of it all'],
    ['also before a comma, where the page shows it whole', ['a long Exam-', 'Ple, of it all'], ['the ExamPle'], 'a very long ExamPle, of it all'],
    ['and a name that is written with a capital in it', ['a long Java-', 'Script, of it all'], ['the JavaScripts'], 'a very long JavaScript, of it all'],
    ['but not a compound that stands there as one word', ['a long Radio-', 'Netz of it all'], ['the Radionetzes'], 'a very long Radio-Netz of it all'],
    ['keeps the hyphen of a compound', ['a long well-', 'known, of it all'], ['a well-known one'], 'a very long well-known, of it all'],
    ['and of one whose first half begins another', ['a long well-', 'known of it all'], ['a well-spoken one'], 'a very long well-known of it all'],
    ['and of one that English always writes so', ['a long third-', 'party thing'], [], 'a very long third-party thing'],
    ['and one among others between whole words', ['a long state-of-', 'the-art thing'], ['the best of all'], 'a very long state-of-the-art thing'],
    ['and of one on a page where only compounds are divided', ['a long fixed-', 'layout thing'], ['a cross-', 'platform one', ...Array<string>(35).fill('more of it')], 'a very long fixed-layout thing'],
    ['and of a word that is left open', ['a long Haupt-', 'und Nebenraum'], [], 'a very long Haupt- und Nebenraum'],
    ['adds no blank behind a dash', ['a long 1914–', '18 of it all'], [], 'a very long 1914–18 of it all'],
  ])('%s', async (_, [first, second], others, expected) => {
    const lines = [`there are some words and then there is ${first}`, `${second} that goes on and on until it is there`, 'and ends'];
    const drawn = [linesAt(50, 100, ...lines), linesAt(50, 300, ...others)].join('').replaceAll('–', '\\226');
    const page = await open(textPage(drawn, { fonts: '/F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>' }));
    await page.retype(soft(lines).replace('a long', 'a very long'));
    expect((await page.paragraphs())[0]!.text).toContain(expected);
  });

  test.each([
    ['what is well-known too', 'this is one very new line of text with a well-'],
    ['what others know too', 'this is one very new line of text with a'],
  ])('ends a line at the hyphen of a word only when the page shows it elsewhere: %s', async (other, expected) => {
    const lines = ['this is one line of text with a well-known end', `and here we find again ${other}`, 'and ends'];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(linesAt(50, 100, ...lines).replaceAll('F1', 'F2'), { fonts }));
    await page.retype(soft(lines).replace('one', 'one very new'));
    expect((await linesOf(page))[0]!.text).toBe(expected);
  });

  test('flows on also where the next line begins with a capital, or an old line ended early amid its sentence', async () => {
    const lines = [
      'the first line of this paragraph is full of words',
      'Andromeda is so as well as it ever can be, while',
      'this one ends early and only then',
      'it goes on with all of its words until the very end',
      'of what it has to say',
    ];
    const page = await open(
      textPage(linesAt(50, 100, ...lines).replaceAll('F1', 'F2'), { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }),
    );
    expect((await linesOf(page)).map(line => line.softEnd)).toEqual([true, true, true, true, undefined]);
    const footnote = linesAt(86, 100, 'For the purposes of this opinion, the first name is that of Richard W.');
    const alone = await open(textPage(footnote + linesAt(50, 112, 'Gates, and the second one is that')));
    expect((await linesOf(alone)).map(line => line.softEnd)).toEqual([true, undefined]);
  });

  test('does not flow into a paragraph whose indent was typed, but on where all lines have blanks before them', async () => {
    const lines = [
      'so this is the first of all its lines that',
      'fill their column, and it has no stop here',
      '   Then another one begins, and goes on and',
      'on until the end',
    ];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const endsOf = async (texts: string[]) => {
      const page = await open(textPage(linesAt(50, 100, ...texts).replaceAll('F1', 'F2'), { fonts }));
      return (await linesOf(page)).map(line => line.softEnd);
    };
    expect(await endsOf(lines)).toEqual([true, undefined, true, undefined]);
    expect(await endsOf(lines.map(line => `   ${line.trim()}`))).toEqual([true, true, true, undefined]);
  });

  test('lets a long sentence run on also amid notices of a line each, but no rows of numbers', async () => {
    const notices = [
      'all that is said and shown in this collection is made free for you to use under the',
      'Creative terms of it.',
      'Revised: 22 May',
      'Made: 14 June',
    ];
    const page = await open(
      textPage(linesAt(50, 100, ...notices) + linesAt(50, 300, '108.7 kg 3,951', '110.0 kg 4,118', '107.9 kg 3,938')),
    );
    const soft = (await page.paragraphs()).map(({ lines }) => lines.map(line => line.softEnd === true));
    expect(soft).toEqual([
      [true, false, false, false],
      [false, false, false],
    ]);
  });

  test('leaves entries of a few words apart, also where the longest could not have taken the next word', async () => {
    const entries = ['Meeting of the third of December', 'Chair: Councillor P. Hargreaves', 'Clerk: Mrs Tolley of Wenning'];
    const page = await open(textPage(linesAt(50, 100, ...entries)));
    expect((await linesOf(page)).map(line => line.softEnd)).toEqual(Array(3).fill(undefined));
  });

  test('a label that fills the line of a narrow column runs on into the next', async () => {
    const lines = ['Reversibility set:', 'view of the action', 'from the receiving', 'end'];
    const content = linesAt(50, 100, ...lines) + linesAt(175, 100, ...lines);
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(content.replaceAll('F1', 'F2'), { fonts }));
    expect((await linesOf(page)).map(line => line.softEnd)).toEqual([true, true, true, undefined]);
  });

  test('leaves the lines of a program apart', async () => {
    const page = await open(
      textPage(
        linesAt(
          50,
          100,
          'import flag',
          'let name = flag.read\\("n", false, "no"\\) || "nobody at all"',
          'func main',
          'flag.parse',
          'end',
        ),
      ),
    );
    expect((await linesOf(page)).map(line => line.softEnd)).toEqual(Array(5).fill(undefined));
  });

  test('says so when a word comes to lie on one that stands in a gap of its lines', async () => {
    const lines = ['one two three four five six seven eight', 'and', 'nine ten eleven twelve thirteen so on'];
    const page = await open(textPage(linesAt(50, 100, ...lines) + linesAt(110, 112, 'framed')));
    const flown = [lines[0]!.replace('six', 'six and six hundred'), ...lines.slice(1)].join(SOFT_END);
    expect(await page.retype(flown)).toMatchObject({ overlap: true });
  });

  test('keeps rows of cells apart that are drawn in one go and end at one place', async () => {
    const labels = ['Knowledge of other cultures', 'Foreign languages', 'Social skills and abilities', 'Self competence'];
    const rows = labels.map(label => `${label})${600 * label.length - 24000}(0.2885)-4000(0.3974`);
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(linesAt(50, 100, ...rows).replaceAll('F1', 'F2'), { fonts }));
    const stops = (await page.paragraphs()).map(({ lines }) => lines.map(line => Object.keys(line.stops!).length));
    expect(stops).toEqual([[2], [2], [2], [2]]);
  });

  test('keeps rows apart whose cells typed blanks lead to, but not the lines of an item', async () => {
    const rows = ['ICED COFFEE', 'COFFEE ICED', 'FEE ICED COF'].map(
      (name, at) => `${name}${' '.repeat(30 - name.length)}S/1${at}`,
    );
    const item = ['1.      all of the words of this first item go', 'on below it until they end'];
    const beside = linesAt(215, 100, ...Array<string>(3).fill('some other words of another column that go on'));
    const page = await open(textPage(linesAt(50, 100, ...rows) + beside + linesAt(50, 300, ...item)));
    const own = (await page.paragraphs()).filter(({ layoutBBox: [left] }) => left < 200);
    expect(own.map(({ lines }) => lines.map(line => line.softEnd === true))).toEqual([[false], [false], [false], [true, false]]);
  });

  test('keeps a new word as close as the closer one of two lines has its words', async () => {
    const page = await open(textPage(linesAt(50, 100, 'one two and so on to here', 'more )-300(of )-300(it')));
    const text = soft((await linesOf(page)).map(line => line.text));
    await page.retype(text.replace('two', 'new two'));
    const [, , , first] = lettersOf(page);
    expect(first!.origin[0]).toBeCloseTo(50 + 16.68 + 2.78, 1);
  });

  test('of a paragraph that was put to the right leaves it there, also where a hyphen divides a word', async () => {
    const lines = ['it says there in the first line that for an ad-', 'vanced plan all of the words are set just as'];
    const page = await open(textPage(linesAt(50, 100, ...lines)));
    await page.retype(soft(lines), { alignment: 'right' });
    expect((await page.paragraphs()).map(({ alignment }) => alignment)).toEqual(['right']);
    await page.retype((await page.paragraphs())[0]!.text.replace('words', 'wards'));
    expect((await page.paragraphs()).map(({ alignment }) => alignment)).toEqual(['right']);
  });

  test('keeps the spaces of a block whose divided words have a blank without room before their hyphen', async () => {
    const lines = [
      'it says in the first line that for an ad )600(-',
      'vanced plan the words are set as a blocks',
      'and as long as that goes on they stand so',
      'everywhere',
    ];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(linesAt(50, 100, ...lines).replaceAll('F1', 'F2'), { fonts }));
    await page.retype(soft((await linesOf(page)).map(({ text }) => text)).replace('plan', 'plans'));
    expect((await linesOf(page))[1]!.text).toBe('vanced plans the words are set as a blocks');
  });

  test('that would tear a row is made line by line, as the editor is told, and leaves what can be redone', async () => {
    const lines = [
      'this is the first line of all that we say',
      'it goes on here )-1800(and ends in one wor',
      'so that there are three lines full of it.',
      'and an end',
    ];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(linesAt(50, 100, ...lines).replaceAll('F1', 'F2'), { fonts }));
    const { docId } = page.page;
    await page.retype('another text');
    await engine.call('core.undo', { docId });
    const text = soft((await linesOf(page)).map(line => line.text)).replace('first', 'very first');
    const request = await page.request(text, { paragraphId: (await page.paragraphs())[0]!.id });
    const before = await engine.call('core.history', { docId });
    const plan = await engine.call('text.fonts', request);
    expect(await engine.call('core.history', { docId })).toEqual(before);
    expect(await engine.call('text.commit', request)).toMatchObject({ tier: 1, notices: [], lineCount: plan.lines!.length });
    const now = (await linesOf(page)).map(line => line.text);
    expect(now.slice(0, 2)).toEqual(['this is the very first line of all that we say', 'it goes on here and ends in one wor']);
    expect(plan.lines!.map(({ start, end }) => text.slice(start, end).trim())).toEqual(now);
  });

  test('takes a text that was written over another one, which nobody sees', async () => {
    const bold = [50, 50.3].map(x => linesAt(x, 100, '____ Division')).join('');
    const page = await open(textPage(`${bold}1 g 40 690 300 30 re f 0 g ${linesAt(60, 100, 'Boston')}`));
    expect((await page.paragraphs()).map(({ text }) => text)).toEqual(['Boston']);
    const twice = await open(textPage(`${linesAt(63, 100, 'EN')}1 g 40 690 300 30 re f 0 g ${linesAt(60, 100, 'EN')}`));
    // It is told so also where the undo history starts afresh.
    vi.spyOn(engine.context, 'memory').mockReturnValue(MEMORY_CHECKPOINT + 1);
    onTestFinished(() => void vi.restoreAllMocks());
    const { notices, historyDropped } = await twice.retype('GB');
    expect([notices.join(), historyDropped]).toEqual([expect.not.stringContaining('sign'), true]);
  });

  test('changes hidden copies of its words, too', async () => {
    const words = 'Boston is here';
    const page = await open(textPage(`${linesAt(50.5, 100.5, words)}1 g 40 690 300 30 re f 0 g ${linesAt(50, 100, words)}`));
    expect(await page.retype('Lisbon is here')).toMatchObject({ notices: [] });
    expect(runsOf(page).map(({ text }) => text)).toEqual(['Lisbon is here', 'Lisbon is here']);
  });

  test('that nobody would see says so; where the text could only be set anew, it is refused, and leaves no step', async () => {
    const covered = await open(textPage(linesAt(50, 100, 'a cat sat') + '0.5 g 40 690 300 30 re f'));
    const notices = [expect.stringContaining('may not look right')];
    expect(await covered.retype('a cart sat')).toMatchObject({ tier: 1, notices, overlap: true });
    await covered.retype('a cart sat', { width: 200, alignment: 'centre' });
    expect(await covered.retype('a cat sat')).toMatchObject({ tier: 1, notices, overlap: true });
    const anew = await open(textPage(`q 50 697 1 1 re W n ${saying('a cat sat', linesAt(50, 100, 'a cat sat'))} Q`));
    await expect(anew.retype('a cart sat')).rejects.toThrow('would not look right');
    expect((await engine.call('core.history', { docId: anew.page.docId })).journal.steps).toEqual([]);
    expect((await anew.paragraphs())[0]!.text).toBe('a cat sat');
  });

  test('that brings black letters onto a black drawing says so', async () => {
    const page = await open(textPage(`40 690 300 30 re f 1 g 45 692 70 22 re f 0 g ${linesAt(50, 100, 'a cat that sat')}`));
    const notices = [expect.stringMatching(/not look right|too close/)];
    expect(await page.retype('a cat that sat on the mat all day')).toMatchObject({ notices, overlap: true });
  });

  test('keeps the lines of an address apart that is held at its end', async () => {
    const lines = ['12 Long Lane', 'Old Town LT1 2'];
    const letter = 'Thank you for all that you have done. '.repeat(2).trim();
    const content = [...lines, letter].map((line, row) => linesAt(500 - 6 * line.length, 100 + 12 * row ** 4, line)).join('');
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>';
    const page = await open(textPage(content.replaceAll('F1', 'F2'), { fonts }));
    expect((await linesOf(page)).map(line => line.softEnd)).toEqual([undefined, undefined]);
    await page.retype(lines.join('\n').replace('Long', 'Very Long'));
    const now = (await page.paragraphs()).flatMap(paragraph => paragraph.lines);
    expect(now.slice(0, 2).map(({ text, bbox }) => [text, Math.round(bbox[2])])).toEqual([
      ['12 Very Long Lane', 500],
      ['Old Town LT1 2', 500],
    ]);
  });

  test.each([
    ['around it', 35],
    ['between other headings', 90],
  ])('keeps also a paragraph of two lines flush, as those %s are', async (_, step) => {
    const pair = (down: number) => linesAt(50, down, 'eight nine ten eleven)-900(twelve and', 'end of what it says here');
    const page = await open(textPage([0, 1, 2].map(row => pair(100 + step * row)).join('')));
    const before = await edgesOf(page);
    await page.retype(soft(['eight nine ten eleven twelve an', 'end of what it says here']));
    expect((await edgesOf(page))[0]).toBe(before[0]);
  });

  test('leaves text ragged of which two lines end at one place by chance, where no others end', async () => {
    const others = linesAt(50, 200, ...RAGGED) + linesAt(50, 260, BLOCK[0]!, ...RAGGED.slice(1));
    const lines = ['one two three four five six seven', 'one two three four five sixes, ten', 'end of it'];
    const page = await open(textPage(linesAt(50, 100, ...lines) + others));
    const [before] = await edgesOf(page);
    await page.retype(soft(lines).replace('four', 'for'));
    expect((await edgesOf(page))[0]).toBeLessThan(before! - 3);
  });

  // prettier-ignore
  test.each([
    ['a heading of two lines, where a letter more fits', '', ['The first of its two lines is as long', 'and the second is a little longer than it'], 'second', 'seecoond'],
    ['text in a frame, when it can be a little tighter', '45 682 210 30 re S', ['the first line of it is full of short words', 'that go on here and then end on the edge'], 'here', 'hereafter'],
  ])('adds no line to %s', async (_, frame, lines, word, newWord) => {
    const page = await open(textPage(`${frame}\n${linesAt(50, 100, ...lines)}`));
    expect(await page.retype(soft(lines).replace(word, newWord))).toMatchObject({ lineCount: 2, notices: [] });
  });

  test.each([
    { why: 'keeps its narrow spaces', newWord: 'muse', furthest: -4 },
    { why: 'ends before the drawing beside it', newWord: 'moussse', furthest: 4 },
  ])('beside a line that leads to a price, a line $why', async ({ newWord, furthest }) => {
    const lines = ['and corn) 45 ( with) 45 ( mousse) 45 ( of', 'parmesan-and-some-bread )-250(New )-250(140g'];
    const [end] = await edgesOf(await open(textPage(linesAt(50, 100, ...lines))));
    const page = await open(textPage(`${linesAt(50, 100, ...lines)} ${end! + 4} 695 12 12 re f`));
    const typed = soft(['and corn with mousse of', 'parmesan-and-some-bread New 140g']);
    expect(await page.retype(typed.replace('mousse', newWord))).toMatchObject({ tier: 1, lineCount: 2, notices: [] });
    expect((await edgesOf(page))[0]! - end!).toBeLessThan(furthest);
  });

  /** Held at 300, with its weight and price behind its last line. */
  const dishAt = (down: number, ...names: string[]) => {
    const lines = names.map((name, row) => linesAt(300 - 6 * name.length, down + 12 * row, name));
    const amounts = linesAt(304, down + 12 * (names.length - 1), '140 g | 580').replace('F1 10', 'F1 7');
    return (lines.join('') + amounts).replaceAll('F1', 'F2');
  };
  const COURIER = { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' };

  test('lets the name of a dish grow to the left that is held at its right, where its price stands', async () => {
    const page = await open(textPage(dishAt(100, 'Rice with corn', 'and some mousse'), COURIER));
    await page.retype('Rice with sweet corn\nand some more mousse 140 g | 580');
    expect((await linesOf(page)).map(({ layoutBBox }) => Math.round(layoutBBox[2]))).toEqual([300, 350]);
  });

  test('keeps the entries of a list in their rows, as close to the text beside them as they must, or says that they leave them', async () => {
    const entries = ['Matthew 13:41', 'Acts 1:9-11', 'Jude 14-15'];
    const page = await open(textPage(linesAt(50, 100, ...entries) + linesAt(134, 100, 'Revelation 1', 'Luke 21', 'Mark 3')));
    const correct = (name: string) => page.retype(entries.join('\n').replace('Matthew', name));
    expect(await correct('Matthhew')).toMatchObject({ lineCount: 3, overlap: false });
    expect(await correct('Matthew and others')).toMatchObject({ overlap: true });
  });

  test('gives a long name in an address a line more, below the row that a date shares', async () => {
    const page = await open(textPage(linesAt(50, 100, 'Ann Hill', '9 Low Road', '2500 Biel') + linesAt(200, 100, '3 May 2024')));
    const answer = await page.retype('Ann Hill and the sons of her brother Bob\n9 Low Road\n2500 Biel');
    expect(answer).toMatchObject({ lineCount: 4, overlap: false });
  });

  test('says when the price of a dish no longer stands beside its name', async () => {
    const dishes = dishAt(100, 'Fish') + dishAt(140, 'Rice with corn and mousse') + dishAt(180, 'Green salad');
    const page = await open(textPage(`${dishes} 125 600 15 120 re f`, COURIER));
    const { id, text } = (await page.paragraphs())[1]!;
    const correct = (corn: string) => page.commit(text.replace('corn', corn), { paragraphId: id });
    expect(await correct('sweet corn and fish')).toMatchObject({ overlap: true });
  });

  test('is rather set a little tighter than into the margin, as a single line', async () => {
    const text = 'lines of running text that go on far enough to the right to show where the margin begins';
    const page = await open(textPage(linesAt(50, 100, `1 ${text}`, `2 ${text}`, `3 ${text}`) + linesAt(50, 200, `4 ${text}`)));
    const [around, single] = await page.paragraphs();
    await page.commit(`4 ${text} a`, { paragraphId: single!.id });
    const after = (await page.paragraphs())[1]!;
    expect(after.lines).toHaveLength(1);
    expect(after.layoutBBox[2] - around!.layoutBBox[2]).toBeLessThan(1);
  });

  test('flows again in a text box, where only typed breaks stay', async () => {
    const page = await open(textPage(''));
    await page.commit('one two three four five six\nend', {
      box: { bbox: [50, 400, 120, 420], autoWidth: false },
      style: { size: 12 },
    });
    const [{ lines }] = (await page.paragraphs()) as [Awaited<ReturnType<TextPage['paragraphs']>>[0]];
    expect(lines.map(line => [line.text, line.softEnd])).toEqual([
      ['one two three', true],
      ['four five six', undefined],
      ['end', undefined],
    ]);
    await page.retype(`one${SOFT_END}two three four five six\nend`, { width: 500 });
    expect((await linesOf(page)).map(line => line.text)).toEqual(['one two three four five six', 'end']);
  });
});

describe('a correction of text that runs from right to left', () => {
  /** Letters of one width, 6 points; "a" and the next read as alef, bet and so on. The lines come as they look, and end at 500. */
  const hebrew = (...lines: string[]) => hebrewFrom(line => 500 - 6 * line.length, ...lines);
  const hebrewFrom = (leftOf: (line: string) => number, ...lines: string[]) =>
    textPage(
      lines
        .map((line, row) => linesAt(leftOf(line), 100 + 12 * row, line))
        .join('')
        .replaceAll('F1', 'F2'),
      {
        fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>',
        objects: [stream('1 beginbfrange <61> <7a> <05d0> endbfrange')],
      },
    );
  const asHebrew = (text: string) => text.replace(/[a-z]/g, letter => String.fromCharCode(letter.charCodeAt(0) - 0x61 + 0x5d0));

  const REST = 'ghi abc def ghi abc def ghi abc def ghi abc';

  // prettier-ignore
  test.each([
    ['two letters more, for which a word flows on', 'abc', 'abccc', [`abccc def 12 ${REST.slice(0, -4)}`, 'abc def ghi abc'], [188, 410]],
    ['a word less', 'def ', '', [`abc 12 ${REST}`, 'def ghi abc'], [200, 434]],
    ['a word more, which flows on', 'abc', 'abc abc', [`abc abc def 12 ${REST.slice(0, -4)}`, 'abc def ghi abc'], [176, 410]],
    ['another number', '12', '21', [`abc def 21 ${REST}`, 'def ghi abc'], [176, 434]],
  ])('%s keeps its font, order and edge', async (_, from, to, lines, lefts) => {
    const old = [`abc def 12 ${REST}`, 'def ghi abc'];
    const page = await open(hebrew(...old.map(line => [...line].reverse().join('').replace('21', '12'))));
    const text = (await linesOf(page)).map(line => line.text);
    expect(text).toEqual(old.map(asHebrew));
    const result = await page.retype(text.join(SOFT_END).replace(asHebrew(from), asHebrew(to)));
    expect(result).toMatchObject({ tier: 1, notices: [] });
    const now = await linesOf(page);
    expect(now.map(line => line.text)).toEqual(lines.map(asHebrew));
    expect(now.map(({ bbox }) => [bbox[0], bbox[2]].map(Math.round))).toEqual(lefts.map(left => [left, 500]));
  });

  /** "a" to "d" read as Arabic letters that don't join the next. The lines come as they look, and end at 500. */
  const arabic = (...lines: string[]) => {
    const drawn = lines.map((line, row) => linesAt(500 - 6 * line.length, 100 + 12 * row, line)).join('');
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const objects = [stream('1 beginbfrange <61> <64> <062f> endbfrange')];
    return open(textPage(drawn.replaceAll('F1', 'F2'), { fonts, objects }));
  };

  test.each([
    ['a clause its number', '-3-2', ['cad abc cad cba', 'acb cba -3-2']],
    ['an amount its sign', '+25', ['cad +25 acb cba']],
  ])('leaves %s, whatever stands before it', async (_, figure, lines) => {
    const page = await arabic(...lines);
    const text = (await linesOf(page)).map(line => line.text).join('\n');
    expect(await page.retype(text.replace('\u0630\u0631\u062f', '\u0631\u062f'))).toMatchObject({ tier: 1 });
    const seen = lettersOf(page).sort((a, b) => b.origin[1] - a.origin[1] || a.origin[0] - b.origin[0]);
    expect(seen.map(({ unicode }) => unicode).join('')).toContain(figure);
  });

  test('writes a half-space in the font of the others, and moves none', async () => {
    const page = await arabic('cad acb cba');
    const [before] = await linesOf(page);
    const text = before!.text.replace('\u0630\u0631', '\u0630\u200c\u0631');
    expect(await page.retype(text)).toMatchObject({ tier: 1, notices: [] });
    expect(await linesOf(page)).toMatchObject([{ text, bbox: before!.bbox }]);
  });

  test('leaves the lines of a block within their column', async () => {
    const full = 'ghi abc def ghi abc def ghi abc def ghij';
    const page = await open(hebrew(...[full, full, full, 'def ghi'].map(line => [...line].reverse().join(''))));
    const text = (await linesOf(page)).map(line => line.text).join(SOFT_END);
    await page.retype(text.replace(asHebrew('abc'), asHebrew('abccc')));
    expect((await linesOf(page)).map(({ bbox }) => Math.round(bbox[0])).slice(0, 3)).toEqual([260, 260, 260]);
  });

  test('leaves one paragraph that is held at the left, where the blanks that end its lines stand within it', async () => {
    const lines = [`${REST} abc def `, `${REST} ghi def abc def ghi`, REST];
    const page = await open(hebrewFrom(() => 80, ...lines.map(line => [...line].reverse().join(''))));
    const { text } = (await page.paragraphs())[0]!;
    const longer = text.replace(asHebrew('abc ghi'), asHebrew('abc abcd ghi'));
    expect(await page.retype(longer)).toMatchObject({ tier: 1, notices: [] });
    const wordsOf = (all: string) => all.split(/\s+/).filter(Boolean);
    expect((await page.paragraphs()).map(paragraph => wordsOf(paragraph.text))).toEqual([wordsOf(longer)]);
  });

  test.each([
    ['a letter of another shape is read once', `dcca ${'dccb '.repeat(16)}`],
    ['half-spaces part its words', 'dccb dbe)600(db '.repeat(8)],
  ])('writes Arabic in its own font, too, where %s', async (_, line) => {
    const objects = [stream('5 beginbfchar <61> <0628> <62> <0628> <63> <0628> <64> <0628> <65> <200c> endbfchar')];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const page = await open(textPage(linesAt(50, 100, line).replaceAll('F1', 'F2'), { fonts, objects }));
    const { text } = (await linesOf(page))[0]!;
    expect(await page.retype(text.replace('ب', 'بب'))).toMatchObject({ tier: 1, notices: [] });
  });

  test('writes an Arabic word that other readers read in its order where its font names shapes', async () => {
    const font = '<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const objects = [stream('4 beginbfchar <61> <fe91> <62> <fe92> <63> <fe90> <64> <fefc> endbfchar'), font];
    const page = await open(textPage(linesAt(50, 100, 'cba da').replaceAll('F1', 'F2'), { fonts: '/F2 11 0 R', objects }));
    expect(await page.retype('بلا ببب بلا')).toMatchObject({ tier: 1, notices: [] });
    expect((await textsInSecondReader(await saved(page)))[0]!.normalize('NFKC')).toBe('بلا ببب بلا');
  });

  test('gives an Arabic letter the shape that its new neighbours ask for', async () => {
    // "a" to "d" draw beh by itself, joined to the next, to both, and to the last.
    const objects = [stream('4 beginbfchar <61> <0628> <62> <0628> <63> <0628> <64> <0628> endbfchar')];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const page = await open(textPage(linesAt(50, 100, 'dccb a').replaceAll('F1', 'F2'), { fonts, objects }));
    const codes = () =>
      lettersOf(page)
        .map(glyph => String.fromCharCode(glyph.code))
        .join('');
    await page.retype('ببب ب');
    expect(codes()).toBe('adcb');
    await page.retype('ب بب');
    expect(codes()).toBe('dba');
    // Of a word with another letter, only that word takes another font.
    expect(await page.retype('ب بب جبل')).toMatchObject({ tier: 1 });
    expect(codes().replace(/[^a-d]/g, '')).toBe('dba');
    expect((await linesOf(page))[0]!.text).toBe('ب بب جبل');
    // Numbers run from left to right, also in Arabic digits.
    await page.retype('ب ۲۴ بب');
    expect((await linesOf(page))[0]!.text).toBe('ب ۲۴ بب');
    expect((await textsInSecondReader(await saved(page)))[0]).toContain('۲۴');
    // "e" draws lam joined to the next. Without it, the letter behind it is the first of its word, and stays otherwise.
    const shorter = await open(
      textPage(linesAt(50, 100, 'db dce').replaceAll('F1', 'F2'), {
        fonts,
        objects: [stream('5 beginbfchar <61> <0628> <62> <0628> <63> <0628> <64> <0628> <65> <0644> endbfchar')],
      }),
    );
    await shorter.retype('بب بب');
    expect(
      lettersOf(shorter)
        .map(glyph => String.fromCharCode(glyph.code))
        .join(''),
    ).toBe('dbdb');
  });

  test('leaves the vowel signs of other words to their letters, for whoever copies them', async () => {
    // "v" draws a sign over the letter that comes next, at a place of its own.
    const widths = Array(95).fill(600).with(86, 0).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream('4 beginbfchar <20> <0020> <62> <0628> <64> <062f> <76> <064d> endbfchar')];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td [(db ) -282 (v) 282 (db)] TJ ET', { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe('بدٍ بد');
    await page.retype('بدٍ بدد');
    expect((await engine.call('core.text', page.page)).text.trim()).toBe('بدٍ بدد');
  });

  test('takes no blank for a half-space that is drawn over the last letter of a word', async () => {
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const objects = [stream('3 beginbfchar <20> <0020> <62> <0628> <64> <062f> endbfchar')];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td (db) Tj 0.1 0 Td ( ) Tj -6.1 0 Td ( ) Tj ET', { fonts, objects }));
    expect((await linesOf(page))[0]!.text.trimEnd()).toBe('بد');
  });

  test('finds the alef that is drawn over its lam behind it, also where that has a vowel sign', async () => {
    const widths = Array(95).fill(600).with(65, 0).with(86, 0).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream('4 beginbfchar <61> <0627> <6c> <0644> <76> <064b> <64> <062f> endbfchar')];
    const told = '/Span<</ActualText<feff0644064b>>>BDC 2 0 Td (v) Tj -2 0 Td (l) Tj EMC';
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td (a) Tj ${told} 6 0 Td (d) Tj ET`, { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe('دلًا');
  });

  test('loses no letter of a text that is stored beside several glyphs, each drawn by itself', async () => {
    const widths = Array(95).fill(600).with(86, 0).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Times-Roman/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream('4 beginbfchar <62> <0628> <64> <062f> <76> <0651> <79> <fffd> endbfchar')];
    const told = '/Span<</ActualText<feff064a0651>>>BDC 6 0 Td (v) Tj 0 0 Td (y) Tj EMC';
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td (b) Tj ${told} 6 0 Td (d) Tj ET`, { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe('ديّب');
    await page.retype('دديّب');
    expect((await engine.call('core.text', page.page)).text.trim()).toBe('دديّب');
  });

  test.each([
    {
      why: 'the blank before a word whose first letter has a vowel sign, which is drawn first',
      drawn: '(1 d) Tj /Span<</ActualText<feff05e805bb>>>BDC 12 0 Td (v) Tj 6 0 Td (r) Tj EMC 2 0 Td ( ) Tj 6 0 Td (db) Tj',
      text: 'בד רֻד 1',
      now: '144 d56 v56 r62 d70 d76 b82',
    },
    {
      why: 'the room of a letter that reaches back over the one before it',
      drawn: '(1 db) Tj 21 0 Td (r) Tj 2 0 Td (d ) Tj 12 0 Td (db) Tj',
      text: 'בד דרבד 1',
      now: '144 d56 b62 r65 d67 d79 d85 b91',
    },
  ])('keeps $why', async ({ drawn, text, now }) => {
    const widths = Array(95).fill(600).with(86, 0).with(82, 200).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream('4 beginbfchar <62> <05d1> <64> <05d3> <72> <05e8> <76> <05bb> endbfchar')];
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td ${drawn} ET`, { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe(text);
    await page.retype(text.replace('בד', 'בדד'));
    const places = lettersOf(page)
      .filter(({ code }) => code !== 32)
      .toSorted((a, b) => a.origin[0] - b.origin[0])
      .map(({ code, origin }) => String.fromCharCode(code) + Math.round(origin[0]));
    expect(places.join(' ')).toBe(now);
  });

  test('isn’t needed for a stretch within a word that its font names a letter', async () => {
    const glyph = (top: number) => stream(`600 0 0 0 600 ${top} d1 0 0 600 ${top} re f`);
    const objects = [stream('3 beginbfchar <61> <0628> <62> <004d> <63> <062f> endbfchar'), glyph(600), glyph(70)];
    const font =
      '/Subtype/Type3/FontBBox[0 0 600 600]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 97/LastChar 99/Widths[600 600 600]/Encoding<</Differences[97/a/b/c]>>/CharProcs<</a 11 0 R/b 12 0 R/c 11 0 R>>/ToUnicode 10 0 R';
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td (cba) Tj ET', { fonts: `/F2<</Type/Font${font}>>`, objects }));
    expect((await page.paragraphs())[0]!.text).toBe('بـد');
    expect((await engine.call('core.text', page.page)).text.trim()).toBe('بـد');
    expect(await engine.call('core.search', { docId: page.page.docId, query: 'بد' })).toHaveLength(1);
  });

  test('leaves the "&" at the end of a line behind the name that it belongs to', async () => {
    const page = await open(hebrew('AB & fed cba'));
    const { text } = (await linesOf(page))[0]!;
    expect(text).toBe(asHebrew('abc def AB &'));
    await page.retype(text.replace(asHebrew('abc'), asHebrew('abcc')));
    expect(
      runsOf(page)
        .flatMap(run => run.glyphs)
        .toSorted((a, b) => a.origin[0] - b.origin[0])
        .map(({ unicode }) => unicode)
        .join(''),
    ).toMatch(/^AB ?&/);
  });

  test('leaves a word in its order whose alef stands over the end of the letter before it', async () => {
    const widths = Array(95).fill(600).with(65, 200).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream('3 beginbfchar <61> <0627> <71> <0642> <72> <0631> endbfchar')];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td [(12 ra) 250 (rq)] TJ ET', { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe('قرار 12');
    expect((await engine.call('core.text', page.page)).text.trim()).toBe('قرار 12');
    expect(await page.retype('قرار 21')).toMatchObject({ tier: 1, notices: [] });
    expect((await linesOf(page))[0]!.text).toBe('قرار 21');
    expect(runsOf(page).map(({ text }) => text)).toEqual(['21 رارق']);
  });

  test('leaves a word whole that stands over a sign wider than its place', async () => {
    const widths = Array(95).fill(600).with(92, 1200).join(' ');
    const fonts = `/F2<</Type/Font/Subtype/TrueType/BaseFont/Courier/FirstChar 32/LastChar 126/Widths[${widths}]/ToUnicode 10 0 R>>`;
    const objects = [stream('3 beginbfchar <71> <0642> <72> <0631> <7c> <007c> endbfchar')];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td [(|) 1000 (rq)] TJ ET', { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe('قر|');
    expect((await engine.call('core.text', page.page)).text.trim()).toBe('قر|');
  });

  const drawnText = (page: TextPage) =>
    lettersOf(page)
      .toSorted((a, b) => a.origin[0] - b.origin[0])
      .map(({ code }) => String.fromCharCode(code))
      .join('');

  test.each([
    ['by their look', 'fed (12) cba'],
    ['by what they are', 'fed )12( cba'],
  ])('draws its brackets around what they hold, in a file that names them %s', async (_, seen) => {
    // The font draws a bracket as the file names it, or the other one.
    const objects = [
      stream(`2 beginbfrange <61> <7a> <05d0> <28> <29> [${seen.includes('(1') ? '<0028> <0029>' : '<0029> <0028>'}] endbfrange`),
    ];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const page = await open(textPage(linesAt(300, 100, 'fed \\(12\\) cba').replaceAll('F1', 'F2'), { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe(asHebrew('abc (12) def'));
    expect(await page.retype(asHebrew('abc (12) def (21)'))).toMatchObject({ tier: 1, notices: [] });
    expect(drawnText(page)).toBe('(21)fed(12)cba');
    expect((await linesOf(page))[0]!.text).toBe(asHebrew('abc (12) def (21)'));
  });

  test('reads and writes the figures that are seen where Word has named several of them alike', async () => {
    // Glyph 3 is the blank, 20 to 29 are the figures from 1 on, and 29 the colon.
    const objects = [
      '<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+Law/Encoding/Identity-H/ToUnicode 11 0 R/DescendantFonts[12 0 R]>>',
      stream(
        '7 beginbfchar <0003> <0020> <001d> <003a> <0014> <0039> <0018> <0031> <001c> <0031> <00a6> <0627> <00b0> <0631> endbfchar endcmap',
      ),
      '<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+Law/DW 600>>',
    ];
    const codes = '0014001c001c0018000300b000a6';
    const page = await open(textPage(`BT /F2 10 Tf 300 700 Td <${codes}> Tj ET`, { fonts: '/F2 10 0 R', objects }));
    expect((await linesOf(page))[0]!.text).toBe('ار 1995');
    await page.retype('ار 1999');
    expect(
      lettersOf(page)
        .slice(0, 4)
        .map(({ code }) => code),
    ).toEqual([0x14, 0x1c, 0x1c, 0x1c]);
  });

  test('reads the figures that the font itself tells where Word has exchanged them', async () => {
    const program = fontFile('LiberationSans-Regular');
    const font = new mupdf.Font('Sans', program);
    const codesOf = (text: string) =>
      Array.from(text, letter => font.encodeCharacter(letter.charCodeAt(0)).toString(16).padStart(4, '0'));
    const told = codesOf('0.3kg').map((code, at) => `<${code}> <00${'3.0kg'.charCodeAt(at).toString(16)}>`);
    const objects = [
      '<</Type/Font/Subtype/Type0/BaseFont/ABCDEF+Law/Encoding/Identity-H/ToUnicode 11 0 R/DescendantFonts[12 0 R]>>',
      stream(`5 beginbfchar ${told.join(' ')} endbfchar`),
      '<</Type/Font/Subtype/CIDFontType2/BaseFont/ABCDEF+Law/DW 600/CIDToGIDMap/Identity/FontDescriptor<</FontFile2 13 0 R>>>>',
      stream(latinText(program)),
    ];
    const content = `BT /F2 10 Tf 300 700 Td <${codesOf('0.3kg').join('')}> Tj ET`;
    const page = await open(textPage(content, { fonts: '/F2 10 0 R', objects }));
    expect((await linesOf(page))[0]!.text).toBe('0.3kg');
  });

  test('typed over a cell leaves it where it was, beside the next one', async () => {
    const row = linesAt(300, 100, 'fed)-9000(ihg)-9000(cba').replaceAll('F1', 'F2');
    const objects = [stream('1 beginbfrange <61> <7a> <05d0> endbfrange')];
    const page = await open(
      textPage(row, { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>', objects }),
    );
    const { text } = (await linesOf(page))[0]!;
    expect(text).toBe(asHebrew('abc ghi def'));
    expect(await page.retype(text.replace(asHebrew('ghi'), asHebrew('dd')))).toMatchObject({ tier: 1, notices: [] });
    const places = lettersOf(page).map(({ origin }) => Math.round(origin[0]));
    expect(places.toSorted((a, b) => a - b)).toEqual([300, 306, 312, 414, 420, 516, 522, 528]);
  });

  test('keeps its font where the page tells each letter beside its glyph, and tells the new ones too', async () => {
    const told = (letters: string) =>
      [...letters].map(letter => `/Span<</ActualText<feff0${letter === 'b' ? '628' : '62f'}>>>BDC (${letter}) Tj EMC`).join(' ');
    const objects = [stream('2 beginbfchar <62> <fe91> <64> <feaa> endbfchar')];
    const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>';
    const page = await open(textPage(`BT /F2 10 Tf 50 700 Td ${told('db')} ( ) Tj ${told('db')} ET`, { fonts, objects }));
    expect((await linesOf(page))[0]!.text).toBe('بد بد');
    for (const text of ['بد بد بد', 'بد', 'بد بد']) {
      expect(await page.retype(text)).toMatchObject({ tier: 1, notices: [] });
      expect((await linesOf(page))[0]!.text).toBe(text);
    }
    expect(
      runsOf(page)
        .map(run => run.actualText?.trim() ?? '')
        .join(''),
    ).toBe('دبدب');
  });
});

describe('a paragraph that is aligned anew keeps its letters', () => {
  const LINES = [
    'the first line of it is as long as any',
    'the second one is short',
    'the third line of it is quite as long',
    'end',
  ];
  const edges = async (page: TextPage) => (await linesOf(page)).map(({ bbox }) => [bbox[0], bbox[2]].map(Math.round));

  test('and is found again as one, also when its text changes, until it stands as before', async () => {
    const page = await open(textPage(linesAt(50, 100, ...LINES)));
    const before = await edges(page);
    expect(await page.retype(LINES.join('\n'), { alignment: 'centre' })).toMatchObject({ tier: 1, notices: [] });
    const middles = (await edges(page)).map(([left, right]) => left! + right!);
    expect(Math.max(...middles) - Math.min(...middles)).toBeLessThanOrEqual(2);
    const [{ text, alignment }] = (await page.paragraphs()) as [Awaited<ReturnType<TextPage['paragraphs']>>[0]];
    expect([text, alignment]).toEqual([LINES.join('\n'), 'centre']);

    expect(await page.retype(text.replace('short', 'a short'))).toMatchObject({ tier: 1, lineCount: 4 });
    expect(await page.retype(text, { alignment: 'left' })).toMatchObject({ tier: 1 });
    expect(await edges(page)).toEqual(before);
    expect([...modelOf(page).fonts.values()].map(font => font.baseName)).toEqual(['Helvetica']);
  });

  test('and its side at the next correction, also where one of its lines ends in a divided word', async () => {
    const lines = [
      'the first line of it is as long as any',
      'the second one ends in a word that is divi-',
      'ded there, and the third is quite as long',
      'end',
    ];
    const page = await open(textPage(linesAt(50, 100, ...lines)));
    await page.retype(lines.join(SOFT_END), { alignment: 'right' });
    const ends = async () => new Set((await edges(page)).map(([, right]) => right));
    expect((await ends()).size).toBe(1);
    const [{ text, alignment }] = (await page.paragraphs()) as [Awaited<ReturnType<TextPage['paragraphs']>>[0]];
    expect(alignment).toBe('right');
    await page.retype(text.replace('quite', 'just'));
    expect((await page.paragraphs())[0]).toMatchObject({ alignment: 'right' });
    expect((await ends()).size).toBe(1);
  });

  test.each([{ leading: 30 }, { style: { size: 6 } }])('and is one after a change of its lines to %j', async settings => {
    const page = await open(textPage(linesAt(50, 100, ...LINES)));
    const { dominantStyle } = (await page.paragraphs())[0]!;
    const style = settings.style && { ...dominantStyle, ...settings.style };
    await page.retype(LINES.join('\n'), { ...settings, ...(style && { style }) });
    expect(await page.paragraphs()).toHaveLength(1);
  });

  test.each([
    ['centre', 300],
    ['right', 550],
  ] as const)('and a heading goes to the %s of its column', async (alignment, at) => {
    const text =
      'all of the words in this line together make it nearly as long as the page is wide, and so they tell how wide it is';
    const page = await open(textPage(linesAt(50, 100, 'Heading') + linesAt(50, 140, text)));
    await page.retype('Heading', { alignment });
    const [[left, right]] = (await edges(page)) as [[number, number]];
    expect(alignment === 'right' ? right : (left + right) / 2).toBeCloseTo(at, -0.5);
  });
});

// prettier-ignore
test.each([
  ['in a bold font that the page has', [{ text: 'a ' }, { text: 'cat', style: { bold: true } }], { text: 'cat', size: 10, font: 'Helvetica-Bold' }],
  ['larger', [{ text: 'a ' }, { text: 'cat', style: { size: 12 } }], { text: 'cat', size: 12, font: 'Helvetica' }],
  ['in the font of a name that says bold', [{ text: 'a ' }, { text: 'cat', style: { family: 'Helvetica-Bold' } }], { text: 'cat', size: 10, font: 'Helvetica-Bold' }],
])('a word is set %s', async (_, spans, expected) => {
  const bold = { fonts: '/F2 10 0 R', objects: ['<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>'] };
  const page = await open(textPage(`${linesAt(50, 100, 'a cat')} BT /F2 10 Tf 50 500 Td (tacit) Tj ET`, bold));
  await page.retype(spans);
  const model = modelOf(page);
  const drawn = runsOf(page).flatMap(run => (run.text === 'tacit' ? [] : { text: run.text, size: run.userSize, font: model.fonts.get(run.fontKey)!.baseName }));
  expect(drawn).toContainEqual(expected);
});

test('signs of a font that names no letters are copied, also where no other font has them', async () => {
  const fonts = '/F2<</Type/Font/Subtype/Type1/BaseFont/Signs/FontDescriptor<</Flags 4>>>>';
  const page = await open(textPage(`BT /F1 10 Tf 50 700 Td (a cat ) Tj /F2 10 Tf (\\245) Tj /F1 10 Tf ( sat) Tj ET`, { fonts }));
  const [{ text, readOnly }] = (await page.paragraphs()) as [Awaited<ReturnType<TextPage['paragraphs']>>[0]];
  expect(readOnly).toBe(false);
  expect((await page.retype(text.replace('cat', 'cart'))).tier).toBe(1);
  expect(textRuns(modelOf(page)).flatMap(run => run.glyphs.map(glyph => glyph.code))).toContain(0o245);
});

test('a ligature that says how it reads may go also where it has moved before', async () => {
  const content = linesAt(50, 100, 'a day').replace('[(a day)] TJ', `(a ) Tj ${saying('fi', '(x) Tj')} (ne day) Tj`);
  const page = await open(textPage(content));
  for (const text of ['such a fine day', 'such a day']) expect(await page.retype(text)).toMatchObject({ tier: 1 });
  expect((await page.paragraphs())[0]!.text).toBe('such a day');
});

test('text that is struck twice reads once, and both strikes are corrected', async () => {
  const page = await open(textPage(linesAt(50, 100, 'Town') + linesAt(50.3, 100, 'Town')));
  expect((await page.paragraphs())[0]!.text).toBe('Town');
  await page.retype('Tow');
  expect(runsOf(page).map(run => run.text)).toEqual(['Tow', 'Tow']);
});

test('the second strike is corrected also where it says that it reads as nothing', async () => {
  const page = await open(textPage(linesAt(50, 100, 'at 06:13') + saying('', linesAt(50.3, 100, 'at 06:13'))));
  await page.retype('at 05:13');
  await page.retype('at 05:14');
  expect(runsOf(page).map(run => run.text.replaceAll(' ', ''))).toEqual(['at05:14', 'at05:14']);
});

test("a root's sign goes along with its number, though it hangs from above", async () => {
  const objects = [
    stream('1 beginbfchar <70> <221a> endbfchar'),
    '<</Type/Font/Subtype/Type1/BaseFont/Courier/ToUnicode 10 0 R>>',
  ];
  const content = linesAt(50, 100, 'thus )-600(2 is no such number') + 'BT /F2 10 Tf 73 708 Td (p) Tj ET';
  const page = await open(textPage(content, { fonts: '/F2 11 0 R', objects }));
  const apart = () => {
    const [sign, number] = ['\u221a', '2'].map(text => lettersOf(page).find(({ unicode }) => unicode === text)!.origin);
    return rounded([number![0] - sign![0], number![1] - sign![1]]);
  };
  const before = apart();
  const [{ text }] = (await page.paragraphs()) as [Awaited<ReturnType<TextPage['paragraphs']>>[0]];
  expect(text).toContain('\u221a2 is');
  expect(await page.retype(text.replace('thus', 'and thus'))).toMatchObject({ tier: 1, overlap: false });
  expect(apart()).toEqual(before);
});

test('a new word is seen although a clip framed the old ones, but not where that clip hides something', async () => {
  const framed = (more: string) => textPage(`q 45 690 60 25 re W n ${linesAt(50, 100, 'In a cell')} ${more} Q`);
  const page = await open(framed(''));
  await page.retype('In a cell and far beyond');
  expect(runsOf(page)[0]!.clipped).toBe(false);
  const cutting = await open(textPage(`q 45 690 46 25 re W n ${linesAt(50, 100, 'In a cell')} Q`));
  await cutting.retype('In a cellW');
  expect(runsOf(cutting)[0]!.clipped).toBe(false);
  const busy = await open(framed('0 0 500 700 re f'));
  expect((await busy.retype('In a cell and far beyond')).tier).toBe(2);
});

test('a new letter is seen whole where each has a clip of its own', async () => {
  const letters = [50, 55.56, 61.12].map(x => `q ${x} 690 7 25 re W n ${linesAt(x, 100, 'n')} Q`);
  const page = await open(textPage(letters.join(' ')));
  await page.retype('ooi');
  const cut = runsOf(page).filter(({ clipBBox, bbox }) => clipBBox && clipBBox[2] < bbox[2] - 0.1);
  expect(cut.map(({ text }) => text)).toEqual([]);
});

test.each([
  { why: 'a corrected word', isShadow: true, change: (page: TextPage) => page.retype('I') },
  {
    why: 'a deleted one',
    isShadow: true,
    change: async (page: TextPage) =>
      engine.call('text.delete', { ...page.page, paragraphIds: [(await page.paragraphs())[0]!.id] }),
  },
  { why: 'the words on a panel', isShadow: false, change: (page: TextPage) => page.retype('I') },
])('a picture of a shadow goes with $why, and nothing else does', async ({ isShadow, change }) => {
  const isDark = (x: number, y: number) => !isShadow || (x > 12 && x < 54 && y > 18 && y < 27);
  const mask = Array.from({ length: 200 * 40 }, (_, at) => (isDark(at % 200, Math.floor(at / 200)) ? '\xff' : '\0')).join('');
  const grey = '/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 8';
  const drawing = {
    resources: `/XObject<</S ${pageObject(2)} 0 R>>`,
    content: `q 200 0 0 40 40 690 cm /S Do Q ${linesAt(50, 95, 'Shadowed')}`,
  };
  const objects = [
    stream('\0', `${grey}/Width 1/Height 1/SMask ${pageObject(2) + 1} 0 R`),
    stream(mask, `${grey}/Width 200/Height 40`),
  ];
  const page = await open(pdfOfPages([drawing, drawing], { objects }));
  const greyBehindLastLetter = async (pageId: number) => {
    const { pixels, width } = await engine.call('core.render', { docId: page.page.docId, pageId, scale: 1 });
    return pixels![4 * ((842 - 704) * width + 80)]!;
  };
  const { notices } = (await change(page)) as { notices?: string[] };
  expect([await greyBehindLastLetter(1), await greyBehindLastLetter(2)]).toEqual([isShadow ? 255 : 0, 0]);
  if (notices) expect(notices.some(notice => notice.includes('shadow'))).toBe(isShadow);
});

test('a word more in a form has the fonts and colours that only the form names', async () => {
  const red = '[/Separation/Red/DeviceRGB<</FunctionType 2/Domain[0 1]/N 1/C0[1 1 1]/C1[1 0 0]>>]';
  const own = `/ColorSpace<</Spot${red}>>/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>`;
  const cell = form(`/Spot cs 1 scn ${linesAt(50, 100, 'one two', 'three')}`, `/BBox[0 0 600 800]/Resources<<${own}>>`);
  const page = await open(textPage('/Cell Do', { resources: '/XObject<</Cell 10 0 R>>', objects: [cell] }));
  expect(await page.retype('one more two\nthree')).toMatchObject({ tier: 1, notices: [] });
  expect(redLetters(page)).toBe('one more twothree');
  expect(Array.from(modelOf(page).fonts.values(), font => font.baseName)).toEqual(['Courier']);
});

test('a paragraph is moved and deleted with its links, and with its underlines unless those are selected too', async () => {
  const underlined = textPage(`${linesAt(50, 100, 'one')}50 698 16.7 .5 re f 50 690 100 .5 re f`, {
    entries: '/Annots[<</Subtype/Link/Rect[50 697 66.7 709]>>]',
  });
  const placesOf = (page: TextPage) => {
    const annotations = annotationsOf(engine.context.get(page.page.docId).pdf.findPage(0));
    const paths = modelOf(page).objects.flatMap(({ kind, bbox }) => (kind === 'path' ? [bbox] : []));
    return rounded([...paths, ...annotations.map(annotation => rectOf(get(annotation, 'Rect'))!)].map(box => box[1]));
  };
  const onPage = async (page: TextPage) => ({ ...page.page, paragraphIds: [(await page.paragraphs())[0]!.id] });
  const page = await open(underlined);
  await engine.call('text.transform', { ...(await onPage(page)), matrix: [1, 0, 0, 1, 0, -20] });
  expect(placesOf(page)).toEqual([718, 690, 717]);
  const objectIds = modelOf(page).objects.flatMap(({ kind, id }) => (kind === 'path' ? id : []));
  await engine.call('text.transform', { ...(await onPage(page)), matrix: [1, 0, 0, 1, 0, 20], objectIds });
  expect(placesOf(page)).toEqual([718, 690, 697]);
  const other = await open(underlined);
  await engine.call('text.delete', await onPage(other));
  expect(placesOf(other)).toEqual([690]);
});

test('who moves words out from under a redaction mark is told, and nobody else', async () => {
  const page = await open(textPage(linesAt(50, 100, 'one') + linesAt(50, 200, 'two')));
  await engine.call('redact.markAreas', { ...page.page, rects: [[48, 90, 70, 104]] });
  const move = async (index: number) => {
    const paragraphIds = [(await page.paragraphs())[index]!.id];
    return (await engine.call('text.transform', { ...page.page, paragraphIds, matrix: [1, 0, 0, 1, 100, 0] })).notices;
  };
  expect(await move(1)).toEqual([]);
  expect(await move(0)).toEqual([expect.stringContaining('redaction mark')]);
});

test('the words in a figure move once when both are selected', async () => {
  const figure = form(linesAt(50, 100, 'one'), '/BBox[0 0 600 800]/Resources<</Font<</F1 4 0 R>>>>');
  const page = await open(textPage('/Figure Do', { resources: '/XObject<</Figure 10 0 R>>', objects: [figure] }));
  const before = (await page.paragraphs())[0]!;
  const { objects } = await engine.call('objects.inspect', page.page);
  const ids = [objects[0]!.id];
  await engine.call('text.transform', { ...page.page, paragraphIds: [before.id], matrix: [1, 0, 0, 1, 0, 20], objectIds: ids });
  await engine.call('objects.edit', { ...page.page, action: { type: 'transform', ids, matrix: [1, 0, 0, 1, 0, -20] } });
  expect((await page.paragraphs())[0]!.bbox[1] - before.bbox[1]).toBeCloseTo(20);
});

test('a deleted line takes nothing else along, in a form too', async () => {
  const cell = form(linesAt(50, 100, 'one', 'two', 'three'), '/BBox[0 0 600 800]/Resources<</Font<</F1 4 0 R>>>>');
  const page = await open(textPage('/Cell Do', { resources: '/XObject<</Cell 10 0 R>>', objects: [cell] }));
  expect(await page.retype('one\nthree')).toMatchObject({ tier: 1, notices: [], lineCount: 2 });
  expect((await linesOf(page)).map(line => [line.text, line.layoutBaseline])).toEqual([
    ['one', 100],
    ['three', 112],
  ]);
});

test('a new word is seen in a form whose box, and a clip around that, framed the old ones', async () => {
  const cell = form(linesAt(0, 700, 'In a cell'), '/BBox[0 90 45 112]/Matrix[1 0 0 1 50 600]/Resources<</Font<</F1 4 0 R>>>>');
  const content = 'q 45 690 60 25 re W n /Cell Do Q 1 0 0 1 0 -200 cm /Cell Do';
  const page = await open(textPage(content, { resources: '/XObject<</Cell 10 0 R>>', objects: [cell] }));
  expect(await page.retype('In a cell and far beyond')).toMatchObject({ tier: 1, notices: [] });
  const [changed, other] = runsOf(page);
  expect([changed!.text, other!.text]).toEqual(['In a cell and far beyond', 'In a cell']);
  expect(changed!.clipBBox).toEqual(changed!.bbox);
});

test('a longer word is seen in a form whose box framed the old one, each letter of which was drawn apart', async () => {
  const letters = [...'Malbec'].map(letter => `(${letter}) Tj`).join(' ');
  const cell = form(`BT /F1 10 Tf 0 3 Td ${letters} ET`, '/BBox[0 0 34 12]/Resources<</Font<</F1 4 0 R>>>>');
  const content = '1 0 0 1 50 600 cm /Cell Do';
  const page = await open(textPage(content, { resources: '/XObject<</Cell 10 0 R>>', objects: [cell] }));
  await page.retype('Sauvignon');
  expect(runsOf(page).map(({ text, clipBBox }) => [text, clipBBox])).toEqual([['Sauvignon', runsOf(page)[0]!.bbox]]);
});

describe('a paragraph that is set anew', () => {
  test('keeps its place and its looks, says which font stands in, and is found again after saving', async () => {
    const page = await open(
      textPage(
        `BT /F1 10 Tf 50 700 Td ${saying('One two ', '(One two ) Tj')} 1 0 0 rg (three) Tj 0 g ET ${linesAt(50, 112, 'four five')}`,
      ),
    );
    const { notices, paragraphId } = await page.retype('One more, two three four five');
    expect(notices).toEqual(['The font Helvetica is not on this computer. This text now uses Liberation Sans.']);
    expect(redLetters(page)).toBe('three');

    const reopened = await open(await saved(page));
    expect(await reopened.paragraphs()).toMatchObject([{ id: paragraphId, text: 'One more, two three four five', leading: 12 }]);
    expect(rounded((await linesOf(reopened)).map(line => line.baselinePoint))).toEqual([
      [50, 100],
      [50, 112],
      [50, 124],
    ]);
    expect(await reopened.retype('Again')).toMatchObject({ paragraphId, notices: [] });
    expect(await textsInSecondReader(await saved(reopened))).toEqual(['Again']);
  });

  test.each([
    ['justified', [50, 97]],
    ['right', [103, 150]],
  ] as const)('is %s', async (alignment, last) => {
    const page = await open(letter());
    await page.retype('aaaa aaaa aaaa aaaa aaaa aaaa', { alignment, width: 100 });
    const ends = (await linesOf(page)).map(({ bbox }) => [bbox[0], bbox[2]].map(x => Number(x.toFixed(0))));
    expect([ends[0]![1], ends[1]]).toEqual([150, last]);
  });

  test.each([
    ['a corrected line', 'First ж\nsecond line of it\nThird\nend', [60, 50, 60, 50]],
    ['an added line', 'First\nsecond line of it\nжжжжж\nThird\nend', [60, 50, 50, 60, 50]],
  ])('keeps the indents of its lines after %s', async (_, text, starts) => {
    const lines = ['First', 'second line of it', 'Third', 'end'];
    const page = await open(textPage(lines.map((line, row) => linesAt(row % 2 ? 50 : 60, 100 + 12 * row, line)).join('')));
    await page.retype(text);
    expect((await linesOf(page)).map(line => Math.round(line.baselinePoint[0]))).toEqual(starts);
  });

  test('keeps the italic that only a short name tells, and names its family once', async () => {
    const fonts = ['Regu', 'ReguItal'].map(style => `/${style}<</Subtype/Type1/BaseFont/NimbusRomNo9L-${style}>>`).join('');
    const page = await open(
      textPage(`BT 50 700 Td /Regu 10 Tf ${saying('a plain ', '(a plain ) Tj')} /ReguItal 10 Tf (word) Tj ET`, { fonts }),
    );
    expect((await page.retype('ж plain word')).notices).toHaveLength(1);
    const italic = runsOf(page).filter(run => modelOf(page).fonts.get(run.fontKey)!.italic);
    expect(italic.map(run => run.text).join('')).toBe('word');
    // In another font, too, only the word is italic, and not the bracket before it.
    const bracket = await open(textPage(`BT 50 700 Td /Regu 10 Tf (a \\() Tj /ReguItal 10 Tf (word) Tj ET`, { fonts }));
    await bracket.retype('a (woжd');
    const upright = runsOf(bracket).filter(run => !modelOf(bracket).fonts.get(run.fontKey)!.italic);
    expect(upright.map(run => run.text).join('')).toBe('a (');
  });

  test('keeps the uneven steps between its lines', async () => {
    const page = await open(textPage(linesAt(50, 100, 'one', 'two') + linesAt(50, 127, 'three')));
    await page.retype('one\nжж\nthree');
    expect((await linesOf(page)).map(line => Math.round(line.baseline))).toEqual([100, 112, 127]);
  });

  test('keeps the cells of a row that is one run in their columns, and tells their stops again', async () => {
    const page = await open(textPage(linesAt(50, 100, 'Rent)-9000(12 May)-4000(paid')));
    const { stops } = (await linesOf(page))[0]!;
    expect(Object.keys(stops!)).toEqual(['4', '11']);
    const tab = (offset: number) => ({ text: ' ', style: { stop: stops![offset] } });
    await page.retype([{ text: 'Heating' }, tab(4), { text: '1 May' }, tab(11), { text: 'paid' }]);
    expect(rounded((await linesOf(page))[0]!.stops)).toEqual(rounded({ 7: stops![4], 13: stops![11] }));
  });

  test('leaves the other cells of a row that is one run alone when an amount gets longer, and that ends where it did', async () => {
    const rows = ['Tyre)-9000(2)-4000(74.50)-4000(149.00', 'Valve)-8700(2)-4560(6.00)-4560(12.00'];
    const page = await open(textPage(linesAt(50, 100, ...rows)));
    const before = lettersOf(page);
    const [first, second] = await linesOf(page);
    const { stops, text } = first!;
    const styled = Array.from(text, (letter, at) => ({ text: letter, ...(stops![at] && { style: { stop: stops![at] } }) }));
    const at = text.indexOf('74');
    const result = await page.retype([...styled.toSpliced(at, 0, { text: '12' }), { text: `\n${second!.text}` }]);
    expect(result).toMatchObject({ tier: 1, overlap: false, lineCount: 2 });
    const places = (letters: typeof before) => letters.map(glyph => rounded(glyph.origin));
    expect(places(lettersOf(page))).toEqual(expect.arrayContaining(places(before)));
  });

  test('lets words flow on over the ends of full lines, and leaves the lines behind alone', async () => {
    const old = [
      'one two three four five six seven eight',
      'nine ten eleven twelve',
      'thirteen fourteen fifteen sixteen and on',
      'end',
    ];
    const page = await open(textPage(linesAt(50, 100, ...old)));
    // No font has this letter ready made, so that the whole paragraph is shaped.
    const text = old.join(SOFT_END).replace('two', 'two x\u030cx\u030cx\u030cx\u030cx\u030cx\u030c');
    expect((await page.retype(text)).tier).toBe(2);
    const lines = (await linesOf(page)).map(line => line.text.normalize('NFC').trim());
    expect(lines).toEqual([
      old[0]!.replace('two', 'two x̌x̌x̌x̌x̌x̌').replace(' seven eight', ''),
      `seven eight ${old[1]}`,
      ...old.slice(2),
    ]);
  });

  test('draws every kind of hyphen, also in a font that has only one', async () => {
    const page = await open(textPage(linesAt(50, 100, 'ab')));
    await page.retype([{ text: 'a\u2010b\u00ad', style: { family: 'Caladea' } }]);
    expect(lettersOf(page)).toHaveLength(4);
  });

  test('draws every kind of space, also in a font that has no no-break space', async () => {
    const page = await open(textPage(linesAt(50, 100, 'ab')));
    await page.retype([{ text: 'a\u00a0b\u202fc', style: { family: 'Carlito' } }]);
    expect((await linesOf(page))[0]!.text.replace(/\s/g, ' ')).toBe('a b c');
  });

  test('keeps the stop after its number', async () => {
    const page = await open(textPage(linesAt(50, 100, '1.') + linesAt(68, 100, 'First')));
    await page.retype('1. Жук');
    expect(lettersOf(page).find(glyph => glyph.unicode === 'Ж')!.origin[0]).toBeCloseTo(68);
  });

  test('does not wrap the old lines that another font makes a little wider', async () => {
    const page = await open(textPage(`88 Tz ${linesAt(50, 100, 'a line of a good many small words in a row', 'end')}`));
    const right = (await linesOf(page))[0]!.bbox[2];
    expect((await page.retype('a line of a good many small words in a row\nЖ')).lineCount).toBe(2);
    expect((await linesOf(page))[0]!.bbox[2]).toBeCloseTo(right);
  });

  test('needs no glyphs for unusual spaces', async () => {
    const page = await open(textPage(''));
    const request = await page.request('a\u00a0b\u202fc\u200bd', { box: BOX, style: { family: 'Carlito', bold: true } });
    await engine.call('text.commit', request);
    expect(lettersOf(page).map(glyph => glyph.unicode)).toEqual(['a', 'b', 'c', 'd']);
  });

  test('keeps an indent that is deeper than that of its list item', async () => {
    const page = await open(textPage(linesAt(50, 100, '1. An item') + linesAt(64, 112, 'goes on') + linesAt(72, 124, 'deeper')));
    await page.retype('1. An Жук\ngoes on\ndeeper');
    expect((await linesOf(page)).map(line => Math.round(line.bbox[0]))).toEqual([50, 64, 72]);
  });

  test('stays a block when its lines were flush', async () => {
    const page = await open(textPage(`3 Tw ${linesAt(50, 100, 'nn uu nn uu', 'uu nn uu nn', 'end')}`));
    const rightEdges = async () => (await linesOf(page)).slice(0, 2).map(line => line.bbox[2].toFixed(1));
    const before = await rightEdges();
    await page.retype('nn uu nn uu\nuu nn uu nn\nЖ');
    expect(await rightEdges()).toEqual(before);
  });

  test('warns when it runs into the text below', async () => {
    const page = await open(textPage(linesAt(50, 100, 'one two', 'three') + linesAt(50, 136, 'below')));
    expect((await page.retype('one two\nЖ')).overlap).toBe(false);
    expect((await page.retype('a\nb\nc\nbelow')).overlap).toBe(true);
  });

  test.each([
    ['leaves out a clip that only framed it', '45 690 60 25', false],
    ['keeps one that cut it', '45 690 15 25', true],
  ])('%s', async (_, area, clipped) => {
    const page = await open(textPage(`q ${area} re W n ${linesAt(50, 100, 'In a cell')} Q`));
    await page.retype('Жук in a cell and far beyond');
    expect(runsOf(page)[0]!.clipped).toBe(clipped);
  });

  test('may have had a clip around each line, unless one cut its line', async () => {
    const clipped = (width: number) =>
      `q 40 695 ${width} 20 re W n ${saying('first line', linesAt(50, 100, 'first line'))} Q ${linesAt(50, 112, 'second')}`;
    expect((await (await open(textPage(clipped(200)))).retype('Ж')).tier).toBe(2);
    await expect((await open(textPage(clipped(20)))).retype('Ж')).rejects.toThrow('drawn in different ways');
  });

  test('may have had letters that a line of their own colour makes bold', async () => {
    const page = await open(textPage(`/Span<</ActualText(a a)>>BDC 2 Tr ${linesAt(50, 100, 'a')} EMC`));
    await page.retype('Жук');
    expect(runsOf(page)[0]).toMatchObject({ actualText: 'Жук', renderMode: 0 });
  });

  test('is as large as the Type 3 letters that it replaces, whatever size those were set at', async () => {
    const font =
      '/F2<</Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FontBBox[0 0 5 8]/FirstChar 97/Widths[5]/Encoding<</Differences[97/a]>>/CharProcs<</a 10 0 R>>>>';
    const page = await open(
      textPage('BT /F2 1 Tf 50 700 Td (aaa) Tj ET', { fonts: font, objects: [stream('5 0 d0 0 0 4 8 re f')] }),
    );
    await page.retype('bbb');
    expect(runsOf(page)[0]).toMatchObject({ text: 'bbb', userSize: 10 });
  });

  test.each([
    ['its small letters as high as those around it', 'Bob', {}, 7.5],
    ['capitals at their full size', 'BOB', {}, 10],
    ['capitals as large as the words beside them', 'BOB Bob', {}, 7.5],
    ['the size that is shown where somebody chose its family', 'Bob', { family: 'Liberation Sans' }, 10],
  ])('beside a font whose small letters are low has %s', async (_, text, style, size) => {
    const font =
      '/F2<</Subtype/Type3/FontMatrix[.001 0 0 .001 0 0]/FontBBox[0 0 500 700]/FirstChar 97/Widths[500]/Encoding<</Differences[97/a]>>/CharProcs<</a 10 0 R>>>>';
    const objects = [stream('500 0 d0 0 0 400 400 re f')];
    const page = await open(textPage('BT /F2 10 Tf 50 700 Td (aaa) Tj ET', { fonts: font, objects }));
    await page.retype([{ text, style }]);
    expect(new Set(runsOf(page).map(run => Math.round(2 * run.userSize) / 2))).toEqual(new Set([size]));
    expect((await linesOf(page))[0]!.text).toBe(text);
  });

  test('of a fixed pitch keeps it, however low the small letters are', async () => {
    const page = await open(
      textPage('BT /F2 10 Tf 50 700 Td (some) Tj ET', { fonts: '/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>' }),
    );
    await page.retype('Жук');
    expect(runsOf(page)[0]).toMatchObject({ text: 'Жук', userSize: 10 });
  });

  test.each([
    { why: 'a scan', after: '/Im Do', isUnseen: true },
    { why: 'a see-through picture', after: '/G gs /Im Do', isUnseen: false },
    { why: 'a picture with a clear colour', after: '/Keyed Do', isUnseen: false },
    { why: 'a small picture', after: '.5 0 0 .5 0 .5 cm /Im Do', isUnseen: false },
  ])('below $why: only the text of a scan is told to be unseen', async ({ after, isUnseen }) => {
    const objects = [IMAGE, IMAGE.replace('<<', '<</Mask[255 255]')];
    const sketch = { resources: '/XObject<</Im 10 0 R/Keyed 11 0 R>>/ExtGState<</G<</BM/Multiply>>>>', objects };
    const page = await open(textPage(`${linesAt(50, 100, 'scan')} q 600 0 0 800 0 0 cm ${after} Q`, sketch));
    expect((await page.paragraphs())[0]!.invisible).toBe(isUnseen);
    const { notices } = await page.retype('Жук');
    expect(notices.some(notice => notice.includes('font'))).toBe(!isUnseen);
    expect(notices.some(notice => notice.includes('The visible scan is unchanged.'))).toBe(isUnseen);
    // With an accent of its own, it is set anew.
    expect((await page.retype('sca\u006e\u0303')).tier).toBe(2);
    expect((await page.paragraphs())[0]!.invisible).toBe(isUnseen);
  });

  test('stays invisible, and in its layer', async () => {
    const sketch = { resources: '/Properties<</L 10 0 R>>', objects: ['<</Type/OCG/Name(Notes)>>'] };
    const page = await open(textPage(`/OC /L BDC 3 Tr ${linesAt(50, 100, 'scan')} EMC`, sketch));
    // And not of the font that has no such letters.
    expect((await page.retype('Жук')).notices).toEqual([expect.stringContaining('Only the searchable text layer changed.')]);
    expect(runsOf(page)[0]).toMatchObject({ renderMode: 3, markedContent: expect.arrayContaining(['OC']) });
  });

  // prettier-ignore
  test.each([
    ['/Span<</ActualText(a a)>>BDC 1 Tr', {}, 'b', 'drawn as an outline'],
    ['/Span<</ActualText(a a)>>BDC /G gs', {}, 'b', 'see-through'],
    ['what', {}, 'b', 'drawing instructions'],
    [`/Span<</ActualText(x)>>BDC ${linesAt(50, 300, 'far')}`, {}, 'b', 'stored as one piece'],
    ['', { style: { size: 600 } }, 'b', 'size, colour or spacing'],
    ['', { width: 0.5 }, 'b', 'too small or too large'],
    ['', {}, '漢字', 'Chinese, Japanese or Korean'],
  ])('is refused after "%s" with %j', async (before, settings, text, sentence) => {
    const page = await open(textPage(`${before} ${linesAt(50, 100, 'a')}`, { resources: '/ExtGState<</G<</ca .5>>>>' }));
    await expect(page.retype(text, settings)).rejects.toThrow(sentence);
    expect((await engine.call('core.history', page.page)).dirty).toBe(false);
  });

  test('is refused when the document has changed meanwhile', async () => {
    const page = await open(letter());
    const request = await page.request('late', { box: BOX });
    await page.commit('early', { box: BOX });
    await expect(engine.call('text.commit', request)).rejects.toThrow('The document changed');
  });
});

test('a watermark across the page is no paragraph', async () => {
  const page = await open(textPage(linesAt(50, 100, 'Body')));
  await engine.call('pages.stamp', {
    docId: page.page.docId,
    spec: { kind: 'watermark', text: 'Draft', opacity: 0.3, rotation: 45 },
  });
  expect((await page.paragraphs()).map(paragraph => paragraph.text)).toEqual(['Body']);
});

describe('a new box', () => {
  test.each([
    ['Signed by Jean-Luc Witness; and others', 'Jean-Luc Witness'],
    ['Monsieur\u00a0Dupont\u2011Witness has come', 'Witness'],
  ])('is found and redacted like any text: %s', async (text, query) => {
    const page = await open(textPage(''));
    const { docId } = page.page;
    await page.commit(text, { box: BOX });
    const typed = (await textsInSecondReader(await saved(page)))[0]!;
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query } });
    await engine.call('redact.markHits', { docId, hits });
    await engine.call('redact.apply', {
      docId,
      options: { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true },
    });
    const left = (await textsInSecondReader(await saved(page)))[0]!;
    expect(typed).toContain(query);
    expect(left.replace(/\s/g, '')).toBe(typed.replace(query, '').replace(/\s/g, ''));
  });

  test.each([0, 90, 180, 270])('stands upright on a page turned by %i, and moves as it is dragged', async rotation => {
    const page = await open(textPage('', { entries: `/Rotate ${rotation}/UserUnit 2` }));
    const { paragraphId } = await page.commit('Upright', { box: BOX });
    const shownLine = async () => (await engine.call('core.text', page.page)).lines[0]!;
    const before = await shownLine();
    expect(rounded([before.direction, before.chars[0]!.origin[0]])).toEqual([[1, 0], 50]);
    await engine.call('text.transform', { ...page.page, paragraphIds: [paragraphId!], matrix: [1, 0, 0, 1, 10, 0] });
    const { bbox } = await shownLine();
    const turn = (rotation * Math.PI) / 180;
    expect(bbox[0] - before.bbox[0]).toBeCloseTo(10 * Math.cos(turn));
    expect(bbox[1] - before.bbox[1]).toBeCloseTo(10 * Math.sin(turn));
    expect((await page.paragraphs())[0]!.bbox[0]).toBeCloseTo(50 + 10 * Math.cos(turn));
  });

  test('sets Arabic from right to left, and only what was asked for reads as italic', async () => {
    const page = await open(textPage(''));
    const { notices } = await page.commit('سلام عليكم abc', { box: BOX, style: { italic: true } });
    await page.commit('مرحبا', { box: { ...BOX, bbox: [50, 500, 230, 520] } });
    expect(notices[0]).toContain('Italic is simulated');
    const [mixed, plain] = await page.paragraphs();
    expect(mixed).toMatchObject({ direction: 'rtl', lines: [{ text: 'سلام عليكم abc' }], dominantStyle: { italic: true } });
    expect(mixed!.lines[0]!.pieces.at(-1)!.runId).toBe(mixed!.lines[0]!.runs[0]!.id);
    expect(plain!.dominantStyle.italic).toBe(false);
  });

  test.each([
    { text: '12 شهرا', direction: 'rtl' },
    { text: 'Name: محمد', direction: 'ltr' },
  ])('reads from the side from which it was written: $text', async ({ text, direction }) => {
    const page = await open(textPage(''));
    await page.commit(text, { box: BOX });
    expect(await page.paragraphs()).toMatchObject([{ text, direction }]);
  });

  test('warns when it runs off the page', async () => {
    const page = await open(textPage(''));
    expect((await page.commit('a\nb\nc', { box: { ...BOX, bbox: [50, 770, 230, 790] } })).overlap).toBe(true);
  });

  test.each([
    ['office action'],
    ['مشكلات الطلاب'],
    ['يومًا تمامًا'],
    // Both are told, and pdf.js leaves the half-space out.
    ['نامه\u200cها', 'نامهها'],
  ])('has words that other readers find: %s', async (text, theirs = text) => {
    const page = await open(textPage(''));
    // Its letters have been read before the font learns others.
    await page.commit('سلام', { box: { ...BOX, bbox: [50, 500, 230, 520] } });
    await engine.call('core.text', page.page);
    await page.commit(text, { box: BOX });
    expect((await page.paragraphs())[0]!.text).toBe(text);
    expect((await engine.call('core.text', page.page)).text).toContain(text);
    expect((await textsInSecondReader(await saved(page)))[0]!.normalize('NFKC')).toContain(theirs);
  });

  test('brings only the letters that it needs into the file, also on later days and among extracted pages', async () => {
    const sizes = [];
    let bytes: Uint8Array | ArrayBuffer = textPage('');
    for (const text of ['first', 'Zaplaceno včas', 'second']) {
      const page = await open(bytes);
      await page.commit(text, { box: BOX });
      const { files } = await engine.call('pages.extract', { docId: page.page.docId, pageIds: [1] });
      const before = bytes.byteLength;
      bytes = await saved(page);
      sizes.push(bytes.byteLength - before, files[0]!.bytes.byteLength - before);
      // The open document goes on with the whole font.
      await page.commit('Ž', { box: BOX });
      expect((await textsInSecondReader(await saved(page)))[0]).toContain('Ž');
    }
    expect(Math.max(...sizes)).toBeLessThan(10_000);
    const words = (await textsInSecondReader(bytes))[0]!;
    expect(['first', 'Zaplaceno včas', 'second'].filter(text => !words.includes(text))).toEqual([]);
  });

  test('leaves no word in the file when it is deleted', async () => {
    const page = await open(textPage(''));
    const { paragraphId } = await page.commit('Secret', { box: BOX });
    await engine.call('text.delete', { ...page.page, paragraphIds: [paragraphId!] });
    expect(await page.paragraphs()).toEqual([]);
    expect(
      openPdf(await saved(page))
        .findPage(0)
        .get('PellixTextBoxes')
        .isNull(),
    ).toBe(true);
  });

  test('takes a font for each script, where none has them all', async () => {
    const page = await open(textPage(''));
    const glyphs = new Map(Array.from('กขค ', (letter, index) => [letter.codePointAt(0)!, 40 + index]));
    const bytes = withCharacterMap(fontFile('LiberationSans-Regular'), glyphs, { bold: false, italic: false })!;
    await engine.call('text.registerFonts', {
      docId: page.page.docId,
      fonts: [{ family: 'House Thai', style: 'Regular', bytes }],
    });
    await page.commit('ab กขค 12', { box: BOX });
    expect((await page.paragraphs())[0]!.text).toBe('ab กขค 12');
  });

  test('uses a font of this computer once the window has sent it', async () => {
    const page = await open(textPage(''));
    const request = await page.request('a', { box: BOX, style: { family: 'House' } });
    expect((await engine.call('text.fonts', request)).fonts).toEqual([
      { fontKey: '', wanted: 'House', family: 'Liberation Sans', source: 'bundled' },
    ]);
    const fonts = [{ family: 'House', style: 'Regular', bytes: fontFile('Caladea-Regular') }];
    await engine.call('text.registerFonts', { docId: page.page.docId, fonts });
    expect(await engine.call('text.fonts', request)).toMatchObject({
      fonts: [{ family: 'House', source: 'system' }],
      notices: [],
    });
  });
});

describe('a preview', () => {
  test.each([
    ['the margin', '', 570],
    ['the margin, past the white that lies behind its words alone', '1 g 50 690 27 20 re f', 570],
    ['other text', linesAt(200, 100, 'next'), 195],
    ['its cell', '40 690 100 25 re S', 137.5],
    ['its cell in a table that is drawn in one go', '40 665 460 50 re 40 690 m 500 690 l 120 665 m 120 715 l S', 117],
    ['its cell, where other text ends before that', `40 665 460 50 re 40 690 m 500 690 l S ${linesAt(370, 300, 'next')}`, 497],
  ])('lets a label grow up to %s', async (_, more, right) => {
    const page = await open(textPage(linesAt(50, 100, 'Name') + more));
    const { grow } = await engine.call('text.preview', { ...page.page, paragraphId: (await page.paragraphs())[0]!.id });
    expect(grow!.right).toBeCloseTo(right);
  });

  test('lacks the paragraph and a hidden layer, and has the annotations', async () => {
    const pdf = openPdf(
      textPage(`${linesAt(50, 100, 'Gone')} /OC /L BDC 0 0 99 99 re f EMC`, {
        resources: '/Properties<</L 10 0 R>>',
        entries: '/Annots[<</Subtype/Square/Rect[300 300 400 400]/C[1 0 0]/IC[1 0 0]>>]',
        objects: ['<</Type/OCG/Name(Notes)>>'],
      }),
    );
    const layers = [pdf.findPage(0).getInheritable('Resources').get('Properties', 'L')];
    pdf
      .getTrailer()
      .get('Root')
      .put('OCProperties', { OCGs: layers, D: { Order: layers } });
    const page = await open(save(pdf));
    engine.context.get(page.page.docId).pdf.setLayerVisible(0, false);
    const { png, width } = await engine.call('text.preview', {
      ...page.page,
      paragraphId: (await page.paragraphs())[0]!.id,
      scale: 0.1,
    });
    const reds = new mupdf.Image(png).toPixmap().getPixels();
    expect([width, reds.some((value, at) => at % 4 === 0 && value < 255), reds.includes(0)]).toEqual([150, false, true]);
  });

  test('of a piece of the page is drawn to whole pixels', async () => {
    const page = await open(letter());
    const request = { ...page.page, paragraphId: (await page.paragraphs())[0]!.id, scale: 2 };
    const preview = await engine.call('text.preview', { ...request, area: [48.2, 90, 200, 129.9] });
    expect(preview).toMatchObject({ area: [48, 90, 200, 130], width: 304, height: 80 });
  });

  test('shows a subset in its own program, with a map to the glyphs that the page draws', async () => {
    const page = await open(subsetPage('XY', 'ab'));
    const { faces } = await engine.call('text.preview', { ...page.page, paragraphId: (await page.paragraphs())[0]!.id });
    const [whole, rebuilt] = [fontFile('LiberationSans-Regular'), faces[0]!.bytes].map(bytes => new mupdf.Font('Sans', bytes));
    expect(rebuilt!.encodeCharacter('b')).toBe(whole!.encodeCharacter('Y'));
  });
});

test.each([
  { why: 'within a clip that it shares is not remarked on', cut: '30 610 50 5 re f', across: 20, notices: 0 },
  { why: 'out of it is told', cut: '30 610 50 5 re f', across: 300, notices: 1 },
  { why: 'out of a frame that hid nothing shows whole', cut: '', across: 300, notices: 0 },
])('a move of a paragraph $why', async ({ cut, across, notices }) => {
  const lines = linesAt(50, 100, 'moves') + linesAt(50, 150, 'stays');
  const page = await open(textPage(`q 40 600 200 150 re W n ${lines} ${cut} Q`));
  const paragraphIds = [(await page.paragraphs())[0]!.id];
  const result = await engine.call('text.transform', { ...page.page, paragraphIds, matrix: [1, 0, 0, 1, across, 0] });
  expect(result.notices).toHaveLength(notices);
});

test.each(['corrected', 'deleted'])(
  'a tag that states several paragraphs at once falls silent when one of them is %s',
  async change => {
    const content = '/P<</MCID 1>>BDC BT /F1 12 Tf 40 700 Td (Ann Smith) Tj 0 -60 Td (Total 12.50) Tj ET EMC';
    const root = pageObject(1);
    // Listed in another order than their ids tell, as some programs do.
    const objects = [
      `<</Type/StructTreeRoot/K ${root + 1} 0 R/ParentTree<</Nums[0[${root + 1} 0 R ${root + 2} 0 R]]>>>>`,
      `<</Type/StructElem/S/P/P ${root} 0 R/K[1]/ActualText(Ann Smith Total 12.50)>>`,
      `<</Type/StructElem/S/P/P ${root} 0 R/K[0]/ActualText(Neighbour)>>`,
    ];
    const bytes = pdfOfPages([{ content, entries: '/StructParents 0' }], { catalog: `/StructTreeRoot ${root} 0 R`, objects });
    const { docId, pages, revision } = await engine.open(bytes);
    const onPage = { docId, pageId: pages[0]!.id };
    const { paragraphs } = await engine.call('text.paragraphs', onPage);
    const { id } = paragraphs.find(({ text }) => text.startsWith('Total'))!;
    if (change === 'deleted') await engine.call('text.delete', { ...onPage, paragraphIds: [id] });
    else
      await engine.call('text.commit', {
        ...onPage,
        expectedRevision: revision,
        paragraphId: id,
        spans: [{ text: 'Total 21.50' }],
      });
    const stated = [1, 2].map(place =>
      engine.context
        .get(docId)
        .pdf.newIndirect(root + place)
        .get('ActualText')
        .isNull(),
    );
    expect(stated).toEqual([true, false]);
  },
);
