import { beforeAll, expect, test } from 'vitest';
import { openPdf } from '../../../test/support/fixtures/contentFixture';
import { pdfOfObjects, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startMuPDFInNode } from '../../mupdf/node';
import { attachedWords } from './attachedWords';

beforeAll(() => startMuPDFInNode());

const NAME = ['Erika Müller', 'DE02 1203 0000', '1.250,00'];
const latin = (text: string, encoding: BufferEncoding = 'utf8') => Buffer.from(text, encoding).toString('latin1');

// prettier-ignore
test.each([
  { why: 'XML data', data: latin('<?xml version="1.0"?><Given>Erika</Given><Family>M&#xFC;ller</Family><IBAN>DE0212030000</IBAN><Sum>1250.00</Sum>'), names: NAME },
  { why: 'XML in the encoding that it states', data: '<?xml version="1.0" encoding="ISO-8859-2"?><Buyer name="Erika M\xfcller"/>', names: NAME.slice(0, 1) },
  { why: 'a table from a spreadsheet, in UTF-16', data: latin('\ufeffErika;Müller\n1250;DE02 1203 0000\n', 'utf16le'), names: NAME },
  { why: 'JSON with escaped letters', data: '{"name":"Erika M\\u00fcller","sum":1250.0}', names: [NAME[0], NAME[2]] },
  { why: 'another PDF', data: Buffer.from(pdfOfPages([{ text: 'For M\xfcller, DE02 1203 0000' }])).toString('latin1'), names: ['DE02 1203 0000', 'Müller'] },
  { why: 'only the last name', data: latin('Frau Müller, 12503'), names: ['Müller'] },
  { why: 'other names and longer numbers', data: latin('<a>Erik Müllerson</a><b>DE02120300001</b><c>91250</c><d>12</d><e>50</e>'), names: [] },
  { why: 'what is no text', data: `PK\x03\x04\x00\x00${NAME[1]}`, names: [] },
])('in $why finds $names', ({ data, names }) => {
  const pdf = openPdf(
    pdfOfObjects([
      '<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(a)3 0 R]>>>>>>',
      '<</Type/Pages/Kids[]/Count 0>>',
      '<</Type/Filespec/F(data)/EF<</F 4 0 R>>>>',
      stream(data),
    ]),
  );
  expect(attachedWords(pdf, NAME, data.startsWith('%PDF') ? 'pdf' : 'text')).toEqual(names.length ? [{ file: 'data', names }] : []);
});
