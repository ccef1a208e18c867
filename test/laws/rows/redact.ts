import { numberedPages, pdfOfPages } from '../../support/fixtures/pdfFile';
import { scannedPages } from '../../support/fixtures/scannedPages';
import { law, type Subject } from '../law';

const file = () => numberedPages(2);
/** Applying would clear the hint. */
const withHint = () =>
  pdfOfPages([{ text: 'Page 1', entries: '/Annots[<</Subtype/Link/Contents(To Page 1)/Rect[10 10 20 20]>>]' }]);
const search = ({ docId }: Subject) => ({ docId, spec: { kind: 'literal', query: 'Page' } as const });
const area = ({ docId, pageId }: Subject) => ({ docId, pageId, rects: [[30, 30, 70, 70] as [number, number, number, number]] });
const prepare = (subject: Subject) => subject.call('redact.markAreas', area(subject));
const options = { blackBoxes: true, overlayText: 'Gone', images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;

export const laws = [
  law('redact.find', { file, args: search }),
  law('redact.markHits', {
    file,
    args: async subject => ({ docId: subject.docId, hits: (await subject.call('redact.find', search(subject))).hits }),
  }),
  law('redact.markAreas', { file, args: area }),
  law('redact.markTextRanges', {
    file,
    args: ({ docId, pageId }) => ({ docId, pageId, ranges: [{ line: 0, start: 0, end: 4 }] }),
  }),
  law('redact.marks', { file, prepare, args: ({ docId }) => ({ docId }) }),
  law('redact.removeMarks', { file, prepare, args: ({ docId }) => ({ docId, ids: 'all' as const }) }),
  law('redact.apply', { why: 'text', file, prepare, args: ({ docId }) => ({ docId, options }) }),
  law('redact.namedElsewhere', { file: withHint, args: ({ docId }) => ({ docId, covered: ['Page 1'] }) }),
  law('redact.searchAttached', { file, args: ({ docId }) => ({ docId, covered: ['Page 1'], kind: 'text' as const }) }),
  law('redact.apply', { why: 'a scan', file: () => scannedPages(2), prepare, args: ({ docId }) => ({ docId, options }) }),
];
