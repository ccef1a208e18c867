// An invoice in two scripts, printed from a browser: what is redacted in it, nobody finds any more.
import { expect, test } from 'vitest';
import { holdsText, unpackedText } from '../../../test/support/holdsText';
import { printPage } from '../../../test/support/printPage';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine } from '../../../test/support/testEngine';
import type { FindSpec } from '../../shared/operations/redact';
import { PRESETS } from '../../shared/redactionPresets';

const INVOICE = `<title>Invoice</title><style>body { font: 16px DejaVu Sans }</style>
<h1 style="letter-spacing: .4em">JANE MILLER</h1>
<p>Dear Jane Miller, <a href="mailto:jane@example.org">write to us</a>.
<p dir="rtl">שלום דוד כהן, טלפון 054-123-4567 תודה
<p dir="rtl">כרטיס <bdi dir="ltr">5500 0000 0000 0004</bdi> בתוקף
<p dir="rtl">السيد علاء السلام، شكرا
<p>Card 4111&nbsp;1111&nbsp;1111&nbsp;1111 12/25
<p>Tel. 030 1234567 030 7654321
<footer style="letter-spacing: .3em">IBAN DE89 3704 0044 0532 0130 00 COBADEFFXXX</footer>`;
const NAMES = ['Jane Miller', 'דוד כהן', 'علاء السلام', 'write to us'];

const heapOf = (text: string) => [...text.replace(/\s/g, '')].sort().join('');

test('every name and number that is found is gone, also for other readers', async () => {
  const engine = await startTestEngine();
  const { docId } = await engine.open(await printPage(INVOICE));
  const specs: FindSpec[] = [
    ...NAMES.map(query => ({ kind: 'literal', query }) as const),
    { kind: 'presets', presets: PRESETS.map(({ id }) => id) },
  ];
  for (const spec of specs) {
    const { hits } = await engine.call('redact.find', { docId, spec });
    await engine.call('redact.markHits', { docId, hits });
  }
  const options = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
  const { residuals, removed } = await engine.call('redact.apply', { docId, options });
  expect([residuals, removed]).toEqual([[], { fields: [], links: 1, comments: 0 }]);

  const { bytes } = await engine.call('core.save', { docId });
  // pdf.js turns the letters of some Arabic words, so they are compared as a heap.
  const left = (await textsInSecondReader(bytes)).join('').normalize('NFKC');
  expect(heapOf(left)).toBe(heapOf('Dear , . שלום , טלפון תודה כרטיס בתוקף السيد ، شكرا Card 12/25 Tel. IBAN COBADEFFXXX'));
  const unpacked = unpackedText(bytes);
  expect(['Jane', 'jane@example.org', 'דוד', 'علاء', '4111', '7654321'].filter(text => holdsText(unpacked, text))).toEqual([]);
});
