import { expect, test } from 'vitest';
import { objectOf } from '../../../test/support/fixtures/contentFixture';
import { naskhPage } from '../../../test/support/fixtures/naskhPage';
import { stream } from '../../../test/support/fixtures/pdfFile';
import { openDocument } from '../../../test/support/openDocument';
import { startTestEngine } from '../../../test/support/testEngine';
import { xbLetters } from '../fonts/xbLetters';

const engine = await startTestEngine();

test.each([
  {
    why: 'for which an XB font has codes of its own',
    line: 'الرئيس الأمريكي في العراق',
    font: { name: 'ABCDEF+XBRiyaz', characters: { ﻲ: 0xe915, ﻜ: 0xe940 } },
    query: 'الأمريكي',
  },
  {
    why: 'that Word takes for others where it stretches a line',
    line: 'اهمیت این دلیل در چهار فصل: کارهای تازه',
    font: { tells: (letters: string) => ({ ل: 'ی', ت: ' ', چ: 'ر', '،': 'ه' })[letters] ?? letters },
    query: 'دلیل',
  },
  {
    why: 'that Windows prints without a name, as they only stand beside others',
    line: 'په کابل کې ماښام دی او سهار نه دی',
    font: { tells: (letters: string) => (letters === 'ښ' ? undefined : letters) },
    query: 'ماښام',
  },
  {
    why: 'that share a glyph without a name, which Urdu could also read otherwise,',
    line: 'رسالة من عبد الله إلى كمال',
    font: { tells: (letters: string) => (letters.length > 2 ? undefined : letters) },
    query: 'عبد الله',
  },
  {
    why: 'with two vowel signs that share a glyph',
    line: 'كتب محَمَّد رسالة',
    font: { tells: (letters: string) => (letters.length > 1 ? '\ufc60' : letters) },
    query: 'محمد',
  },
])('Arabic letters $why read as they show', async ({ line, font, query }) => {
  const { call } = await openDocument(engine, naskhPage([line], font));
  expect((await call('core.text', { pageId: 1 })).text.trim().normalize('NFC')).toBe(line.normalize('NFC'));
  const { hits } = await call('redact.find', { spec: { kind: 'literal', query } });
  expect(hits).toHaveLength(1);
});

test('a blank that is drawn over a word parts it only where its letters show a half-space', async () => {
  const drawn = 'غیر م\u200dتداول اس\u200dلا\u200dید کار\u200dها نمی\u200cآید دقیق\u200cتر';
  const tells = (letters: string) => (/^[\u200c\u200d]$/.test(letters) ? ' ' : letters);
  const { call } = await openDocument(engine, naskhPage([drawn], { tells }));
  const shown = drawn.replaceAll('\u200d', '');
  expect((await call('core.text', { pageId: 1 })).text.trim()).toBe(shown);
  const { paragraphs } = await call('text.paragraphs', { pageId: 1 });
  expect(paragraphs.map(({ text }) => text)).toEqual([shown]);
});

test.each([
  { version: 7, told: [0x17f, 0x183, 0x1bf, 0x1c7], read: { 0x36c: 'ی', 0x37d: 'گ' } },
  { version: 6, told: [0x179, 0x17d, 0x1b9, 0x1c1], read: { 0x366: 'ی', 0x377: 'گ' } },
  { version: 'another', told: [0x17a, 0x183, 0x1bf, 0x1c7], read: {} },
])('TeX tells none of the letters that version $version of an XB font keeps to itself', ({ told, read }) => {
  const letters = told.map((code, at) => [code, 'درنو'[at]!] as const);
  const map = letters.map(([code, letter]) => `<0${code.toString(16)}> <0${letter.charCodeAt(0).toString(16)}>`);
  const { ref } = objectOf(
    '<</Subtype/Type0/BaseFont/ABCDEF+XBNiloofar/DescendantFonts[<<>>]/ToUnicode 11 0 R>>',
    stream(`4 beginbfchar ${map.join(' ')} endbfchar`),
  );
  const shown = Object.entries(read).map(([code, letter]) => [Number(code), letter] as const);
  const drawn = (codes: number[]) => codes.filter(code => shown.some(([other]) => other === code));
  expect(xbLetters(ref, drawn)).toEqual(new Map(shown.length ? [...letters, ...shown] : []));
});
