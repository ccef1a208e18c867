import { expect, test } from 'vitest';
import { destroyAfter } from '../../../mupdf/destroyAfter';
import { mupdf } from '../../../mupdf/library';
import { startMuPDFInNode } from '../../../mupdf/node';
import { balanceOf } from './contentBalance';

await startMuPDFInNode();

// prettier-ignore
test.each([
  { why: 'only operators count',            streams: ['q BT (Q Q) Tj ET Q'],   balance: { guards: 0, depth: 0, inText: false } },
  { why: 'stray restores need guards',      streams: ['Q Q q'],                balance: { guards: 2, depth: -1, inText: false } },
  { why: 'the state runs on across streams', streams: ['q', null, 'q BT'],     balance: { guards: 0, depth: 2, inText: true } },
  { why: 'an image of a wrong length',      streams: ['q BI /L 2 ID xxxx EI Q q q'], balance: { guards: 0, depth: 2, inText: false } },
  { why: 'an image that hides a restore',   streams: ['q BI /L 2 ID xxxx EI Q'], balance: { guards: 0, depth: 0, inText: false } },
  { why: 'marked content left open',        streams: ['EMC /A BMC /B BMC EMC'], balance: { guards: 0, depth: 0, inText: false, openMarks: 1 } },
  { why: 'too much to read',                streams: ['q '.repeat(1_600_000)], balance: { guards: 4, depth: 0, inText: false } },
])('$why', ({ streams, balance }) => {
  destroyAfter(new mupdf.PDFDocument(), pdf => {
    expect(balanceOf(streams.map(text => (text ? pdf.addStream(text, {}) : pdf.newInteger(1))))).toEqual({ openMarks: 0, ...balance });
  });
});
