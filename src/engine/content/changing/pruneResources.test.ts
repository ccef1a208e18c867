import { beforeAll, expect, test } from 'vitest';
import { documentOf, form, IMAGE } from '../../../../test/support/fixtures/contentFixture';
import { captureDiagnostics } from '../../../mupdf/diagnostics';
import { startMuPDFInNode } from '../../../mupdf/node';
import { entries } from '../../base/pdfObjects';
import { contentRefs } from '../contentStreams';
import { pruneResources, removeUndrawn } from './pruneResources';

beforeAll(startMuPDFInNode);

const sketch = {
  resources: '/XObject<</A 10 0 R/B#E9 11 0 R/Borrower 12 0 R/Own 13 0 R>>',
  objects: [IMAGE, IMAGE, form('/A Do'), form('/A Do', '/BBox[0 0 9 9]/Resources<</XObject<</A 11 0 R/Unused 10 0 R>>>>')],
};

test.each([
  { why: 'nothing is drawn', content: '', kept: [] },
  { why: 'a name with an escape, and a comment', content: '/B#e9 % why\nDo', kept: [11] },
  { why: 'a form without resources uses those of the page', content: '/Borrower Do', kept: [10, 12] },
  { why: 'a form with resources does not', content: '/Own Do', kept: [13] },
])('pruning: $why', ({ content, kept }) => {
  const pdf = documentOf(content, sketch);
  const page = pdf.findPage(0);
  pruneResources(pdf, page, { deep: true });
  expect(entries(page.get('Resources', 'XObject')).map(([, value]) => value.asIndirect())).toEqual(kept);
  expect(entries(page.get('Parent', 'Resources', 'XObject'))).toHaveLength(4);
  expect(pdf.newIndirect(13).get('Resources', 'XObject', 'Unused').isNull()).toBe(kept.includes(13));
});

test('a page whose stream breaks off keeps its fonts', () => {
  captureDiagnostics();
  const pdf = documentOf('no deflated data', { fonts: '/F2 10 0 R', objects: ['<</Type/Font>>'] });
  const [content] = contentRefs(pdf.findPage(0));
  content!.put('Filter', 'FlateDecode');
  expect(removeUndrawn(pdf, new Set([10]))).toEqual(new Set());
});

test('what no page draws leaves every dictionary', () => {
  const pdf = documentOf('/Own Do', sketch);
  expect(removeUndrawn(pdf, new Set([10, 11]))).toEqual(new Set([10]));
  expect(pdf.findPage(0).get('Parent', 'Resources', 'XObject', 'A').isNull()).toBe(true);
  expect(entries(pdf.newIndirect(13).get('Resources', 'XObject')).map(([name]) => name)).toEqual(['A']);
});
