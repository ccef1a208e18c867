import { expect, test } from 'vitest';
import { batchNames, safePdfName, shortenToBytes } from './fileNames';

test.each([
  { requested: 'Report.PDF', name: 'Report.pdf' },
  { requested: '..\\../etc/passwd', name: 'passwd.pdf' },
  { requested: ' . What? *Now*\tor\n never . .pdf.', name: 'What Now or never.pdf' },
  { requested: 'in\u202evoice\u200b\ufeff\u0000\u0085\ud800 😀', name: 'invoice 😀.pdf' },
  { requested: 'Cafe\u0301', name: 'Café.pdf' },
  { requested: 'CON', name: '_CON.pdf' },
  { requested: 'con .tar', name: '_con .tar.pdf' },
  { requested: 'lpt²', name: '_lpt².pdf' },
  { requested: 'contract', name: 'contract.pdf' },
  { requested: '?.pdf', name: 'Document.pdf' },
  { requested: `${'a'.repeat(200)}${'z'.repeat(100)}`, name: `${'a'.repeat(137)}…${'z'.repeat(48)}.pdf` },
  { requested: `x${'\u0301'.repeat(200)}`, name: 'Document.pdf' },
])('safePdfName gives $name', ({ requested, name }) => {
  expect(safePdfName(requested)).toBe(name);
});

test.each([
  { text: 'äöü', budget: 6, shortened: 'äöü' },
  { text: '🇩🇪🇫🇷🇮🇹🇪🇸', budget: 30, shortened: '🇩🇪🇫🇷…🇪🇸' },
  { text: 'abcd. and so on. yz', budget: 12, shortened: 'abcd…yz' },
])('shortenToBytes gives $shortened', ({ text, budget, shortened }) => {
  expect(shortenToBytes(text, budget)).toBe(shortened);
});

test('the names of a batch differ in more than letter case', () => {
  expect(batchNames(['Report', 'report.pdf', 'report (2)', 'REPORT'])).toEqual([
    'Report.pdf',
    'report (2).pdf',
    'report (2) (2).pdf',
    'REPORT (3).pdf',
  ]);
});
