import { expect, test } from 'vitest';
import { naskhPage } from '../../../test/support/fixtures/naskhPage';
import { openDocument } from '../../../test/support/openDocument';
import { startTestEngine } from '../../../test/support/testEngine';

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
