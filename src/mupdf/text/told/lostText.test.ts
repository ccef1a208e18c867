import { beforeAll, expect, test } from 'vitest';
import { pdfOfPages } from '../../../../test/support/fixtures/pdfFile';
import { captureDiagnostics } from '../../diagnostics';
import { destroyAfter } from '../../destroyAfter';
import { mupdf } from '../../library';
import { readWithLostText } from './lostText';
import { startMuPDFInNode } from '../../node';

beforeAll(async () => {
  await startMuPDFInNode();
  captureDiagnostics();
});

/** MuPDF complains of such a statement, but loses text only in files far larger than this one: so `lost` comes as if it did. */
const STATED_OF_NOTHING = '/Span<</ActualText(abc)>>BDC EMC';

test.each([
  {
    why: 'text that MuPDF says it may have lost is read as drawn',
    content: STATED_OF_NOTHING,
    lost: 'Consignee',
    read: 'Shipper Consignee',
  },
  { why: 'nothing was lost', content: STATED_OF_NOTHING, lost: '', read: 'Shipper' },
  { why: 'a page of which it says nothing is read once', content: '', lost: 'Consignee', read: 'Shipper' },
])('$why', ({ content, lost, read }) => {
  const pdf = mupdf.Document.openDocument(pdfOfPages([{ text: 'Shipper', content }]), 'application/pdf').asPDF()!;
  const page = pdf.loadPage(0);
  const textWith = (options: string) =>
    `${destroyAfter(page.toStructuredText(options), text => text.asText()).trim()} ${options.includes('ignore-actualtext') ? lost : ''}`.trim();
  // MuPDF doesn't repeat its last complaint.
  const found = [1, 2].map(() => readWithLostText(page, 'preserve-whitespace', textWith, text => text).result);
  expect(found).toEqual([read, read]);
});
