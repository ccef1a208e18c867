import { beforeAll, expect, test } from 'vitest';
import { numberedPages, pdfOfObjects, pdfOfPages, stream } from '../../../../test/support/fixtures/pdfFile';
import { mupdf } from '../../../mupdf/library';
import { startMuPDFInNode } from '../../../mupdf/node';
import { PdfVerifier, verifyPdf } from './verifyPdf';

beforeAll(startMuPDFInNode);

const CATALOG = '<</Type/Catalog/Pages 2 0 R>>';
const PAGE = '<</Type/Page/Parent 2 0 R/MediaBox[0 0 10 10]>>';

function edited(bytes: Uint8Array, from: string, to: string): Buffer {
  return Buffer.from(Buffer.from(bytes).toString('latin1').replace(from, to), 'latin1');
}

/** The second parser believes the page count at the head of a linearized file; MuPDF counts. */
function twoPagesAnnouncedAsOne(): Uint8Array {
  const head = '<</Linearized 1/L 000/H[1 1]/O 3/E 1/N 1/T 1>>';
  const bytes = pdfOfObjects([head, '<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2>>', PAGE, PAGE, CATALOG]);
  return edited(edited(bytes, '/Root 1', '/Root 5'), '/L 000', `/L ${bytes.length}`);
}

function encrypted(options: string): Uint8Array {
  const pdf = new mupdf.PDFDocument(numberedPages(2));
  return pdf.saveToBuffer(options).asUint8Array().slice();
}

test.each([
  { why: 'three pages', bytes: numberedPages(3), pages: 3 },
  { why: 'no pages', bytes: pdfOfPages([]), pages: 0 },
  { why: 'a page without contents', bytes: pdfOfObjects([CATALOG, '<</Type/Pages/Kids[3 0 R]/Count 1>>', PAGE]), pages: 1 },
  {
    why: 'contents in parts, of which one is no stream',
    bytes: pdfOfObjects([
      CATALOG,
      '<</Type/Pages/Kids[3 0 R]/Count 1>>',
      PAGE.replace('>>', '/Contents[4 0 R 7]>>'),
      stream('q Q'),
    ]),
    pages: 1,
  },
])('passes $why', async ({ bytes, pages }) => {
  await verifyPdf(bytes, pages);
});

test.each([
  { why: 'text', bytes: Buffer.from('Dear Sir or Madam'), pages: 1, message: 'Saved file is not a PDF.' },
  { why: 'one page less', bytes: numberedPages(2), pages: 3, message: 'Saved PDF has a different page count.' },
  { why: 'a cut file', bytes: numberedPages(2).slice(0, -60), pages: 2, message: 'Saved PDF required repair.' },
  {
    why: 'damage that shows only when the page is read',
    bytes: edited(numberedPages(2), '7 0 obj', '9 0 obj'),
    pages: 2,
    message: 'Saved PDF required repair.',
  },
  {
    why: 'a page tree that promises more than it has',
    bytes: pdfOfObjects([CATALOG, '<</Type/Pages/Kids[3 0 R]/Count 2>>', PAGE]),
    pages: 2,
    message: 'Page 2 could not be read back.',
  },
  {
    why: 'a file on which the parsers disagree',
    bytes: twoPagesAnnouncedAsOne(),
    pages: 2,
    message: 'Second PDF parser found a different page count.',
  },
])('refuses $why', async ({ bytes, pages, message }) => {
  await expect(verifyPdf(bytes, pages)).rejects.toThrow(message);
});

test.each([
  { method: 'aes-256', password: 'größe €' },
  { method: 'aes-128', password: 'größe' },
  { method: 'aes-128', password: '5 € – „Preis“' },
  { method: 'aes-256', password: 'пароль' },
  { method: 'rc4-128', password: 'secret' },
])('a file under $method passes only with its password "$password"', async ({ method, password }) => {
  const bytes = encrypted(`encrypt=${method},user-password=${password},owner-password=owner`);
  await verifyPdf(bytes.slice(), 2, password);
  for (const wrong of [undefined, 'wrong']) {
    await expect(verifyPdf(bytes.slice(), 2, wrong)).rejects.toThrow('Saved file could not be unlocked for verification.');
  }
});

test('a check that takes too long is ended, and the next file gets a fresh thread', async () => {
  const limits = [1, 60_000];
  const verifier = new PdfVerifier(() => limits.shift()!);
  const verify = () => verifier.verify({ bytes: numberedPages(1), expectedPageCount: 1 });
  const [slow, next] = [verify(), verify()];
  await expect(slow).rejects.toThrow('Saved PDF could not be checked to its end.');
  await next;
});
