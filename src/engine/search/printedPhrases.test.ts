// What a browser prints, where the truth is the text that was printed.
import { beforeAll, describe, expect, test } from 'vitest';
import { printPage } from '../../../test/support/printPage';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import { programFolder } from '../../main/programFolder';

/** Each stands on a line of its own. The first font has neither Hebrew nor Arabic, so that their blanks come from another one. */
const LINES = [
  { phrase: 'דוד כהן', html: '<p dir="rtl">שלום דוד כהן, תאריך 12/05/2024 (בדיקה)' },
  { phrase: 'שרה לוי', html: '<p>Dear Mrs שרה לוי, thank you' },
  { phrase: 'علاء السلام', html: '<p dir="rtl">السيد علاء السلام، رقم 0123-456' },
  { phrase: 'עֲלֵיכֶם בשלום', html: '<p dir="rtl">שָׁלוֹם עֲלֵיכֶם בשלום' },
  { phrase: 'الاحمدي', html: '<p dir="rtl">وقع السيد خالد الاحمدي العقد' },
  { phrase: 'جزيلاً', html: '<p dir="rtl">شكراً جزيلاً ومحمّد حضر' },
  { phrase: 'حسین‌زاده', html: '<p dir="rtl">آقای حسین‌زاده چه می‌شود' },
  { phrase: 'مرداد 1395', html: '<p dir="rtl">دانشگاه پیام نور (مرداد 1395)' },
  { phrase: '030 1234567', html: '<p dir="rtl">טלפון <bdi dir="ltr">030 1234567</bdi> תודה' },
  { phrase: '040 7654321', html: '<p dir="rtl">טלפון 040 7654321 תודה' },
  { phrase: '+971 4 330 2211', html: '<p dir="rtl">هاتف +971 4<br>330 2211' },
  { phrase: 'Donaudampfschiffahrt company', html: '<p>The Donau&shy;dampf&shy;schiffahrt company' },
  { phrase: 'Grundstücksverkehr Haftung', html: '<p style="width: 7em">Grundstücks&shy;verkehr Haftung' },
  { phrase: 'JOHN MILLER', html: '<p style="letter-spacing: 0.5em">JOHN MILLER' },
  { phrase: 'ANNE-MARIE O’NEILL', html: '<p style="letter-spacing: 0.2em">ANNE-MARIE O’NEILL' },
  { phrase: 'a.smith@example.org', html: '<p>Mail: <span style="letter-spacing: 0.3em">a.smith@example.org</span> or call' },
  { phrase: '12.05.2024', html: '<p style="letter-spacing: 0.4em">12.05.2024' },
  { phrase: 'CURRICULUM VITAE', html: '<p style="letter-spacing: 0.15em; word-spacing: -0.1em">CURRICULUM VITAE' },
  { phrase: 'Agência Ångström', html: '<p>Age\u0302ncia A\u030angstro\u0308m' },
  { phrase: 'Margaret Thatcher', html: '<p style="font-variant: small-caps">Margaret Thatcher' },
  { phrase: 'efficient office', html: '<p>An efficient office, ﬁrst' },
  { phrase: 'लक्ष्मी त्रिपाठी', html: '<p>श्रीमती <b>लक्ष्मी त्रिपाठी</b>, रुक्मिणी शर्मा' },
  { phrase: 'मल्लिका अवस्थी', html: '<p style="letter-spacing: 0.3em">श्रीमती मल्लिका अवस्थी' },
  {
    phrase: 'कुलकर्णी 1250 महोदय',
    html: '<table cellspacing="0" cellpadding="3"><tr><td>मल्लिका कुलकर्णी<td>1250<td>महोदय जी</table>',
  },
  { phrase: 'first floor', html: '<p>The ﬁrst ﬂoor' },
  { phrase: '12 500 EUR', html: '<p>Total 12&nbsp;500&nbsp;EUR' },
];
const FONTS = ['DejaVu Sans', 'Carlito, DejaVu Sans'];

describe.each(FONTS)('printed in %s', font => {
  let engine: TestEngine;
  let docId: string;
  beforeAll(async () => {
    engine = await startTestEngine();
    const faceOf = (family: string, file: string) =>
      `@font-face { font-family: ${family}; src: url(${programFolder}/resources/fonts/${file}-Regular.ttf) }`;
    const faces = `${faceOf('Carlito', 'Carlito')} ${faceOf('Devanagari', 'NotoSansDevanagari')}`;
    const page = `<style>${faces} body { font: 16px ${font}, Devanagari }</style>${LINES.map(({ html }) => html).join('\n')}`;
    ({ docId } = await engine.open(await printPage(page)));
  });

  test.each(LINES)('$phrase is found, read and redacted', async ({ phrase }) => {
    const found = await engine.call('core.search', { docId, query: phrase });
    const { hits, otherwise = [] } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: phrase } });
    expect([found.length, hits.length > 0]).toEqual([1, true]);
    const places = [...hits, ...otherwise].map(({ id }) => id);
    expect(places).toEqual([...new Set(places)]);
  });

  test('the text of a line is copied as it was written', async () => {
    const { text } = await engine.call('core.text', { docId, pageId: 1 });
    const lines = text.split('\n').map(line => line.trim());
    expect(lines).toEqual(
      expect.arrayContaining([
        'שלום דוד כהן, תאריך 12/05/2024 (בדיקה)',
        'Dear Mrs שרה לוי, thank you',
        'السيد علاء السلام، رقم 0123-456',
        'שָׁלוֹם עֲלֵיכֶם בשלום',
        'وقع السيد خالد الاحمدي العقد',
        'شكراً جزيلاً ومحمّد حضر',
        'آقای حسین‌زاده چه می‌شود',
        'श्रीमती लक्ष्मी त्रिपाठी, रुक्मिणी शर्मा',
      ]),
    );
  });
});

test('text in Devanagari, a name stamped over it and a watermark are all found', async () => {
  const engine = await startTestEngine();
  const face = `@font-face { font-family: Devanagari; src: url(${programFolder}/resources/fonts/NotoSansDevanagari-Regular.ttf) }`;
  const over = (place: string, text: string) => `<span style="position: absolute; ${place}">${text}</span>`;
  const page = `<style>${face} p { font: 16px DejaVu Sans, Devanagari; position: relative; margin: 50px }</style>
    <p>किराया हर महीने की पहली तारीख को ${over('left: 60px; top: 1px', 'Olive Thornbury')}
    <p>यह पत्र मल्लिका कुलकर्णी के नाम है ${over('left: 0; top: -35px; font-size: 70px', 'DRAFT')}`;
  const { docId } = await engine.open(await printPage(page));
  const phrases = ['किराया हर महीने की पहली तारीख को', 'Olive Thornbury', 'यह पत्र मल्लिका कुलकर्णी के नाम है', 'DRAFT'];
  for (const query of phrases) expect([query, (await engine.call('core.search', { docId, query })).length]).toEqual([query, 1]);
});

test.each([
  { why: 'the half-spaces of Persian', words: ['کتاب‌ها را در', 'شهر', 'می‌خوانم و نمی‌دانم چه می‌شود'], typed: 'دفتر' },
  { why: 'an alef with a vowel sign over its lam', words: ['شكراً جزيلاً على', 'رسالتك', 'أيضاً'], typed: 'خطابكم' },
])('a correction beside them leaves $why', async ({ words: [before, word, after], typed }) => {
  const engine = await startTestEngine();
  const face = `@font-face { font-family: Naskh; src: url(${programFolder}/resources/fonts/NotoNaskhArabic-Regular.ttf) }`;
  const text = `${before} ${word} ${after}`;
  const { docId } = await engine.open(await printPage(`<style>${face}</style><p dir="rtl" style="font: 16px Naskh">${text}`));
  const page = await engine.call('text.paragraphs', { docId, pageId: 1 });
  const [paragraph] = page.paragraphs;
  expect(paragraph!.text).toBe(text);
  const spans = [{ text: text.replace(word!, typed) }];
  const edit = { docId, pageId: 1, paragraphId: paragraph!.id, expectedRevision: page.revision, spans };
  await engine.call('text.commit', edit);
  expect((await engine.pageTexts(docId))[0]).toBe(text.replace(word!, typed));
});
