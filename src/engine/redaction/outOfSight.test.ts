// Pages that hold more than they show: halves of a double page, and of a scan.
import { beforeAll, expect, test } from 'vitest';
import { form } from '../../../test/support/fixtures/contentFixture';
import { pageObject, pdfOfPages, stream, streamThatBreaksOff, type PageSketch } from '../../../test/support/fixtures/pdfFile';
import { holdsText, unpackedText } from '../../../test/support/holdsText';
import { textsInSecondReader } from '../../../test/support/secondReader';
import { startTestEngine, type TestEngine } from '../../../test/support/testEngine';
import type { RedactionOptions } from '../../shared/operations/redact';

interface Spread {
  why: string;
  /** Of two pages of 100 by 100 points. */
  pages: Pick<PageSketch, 'content' | 'entries'>[];
  /** What both pages draw, as /X. */
  shared?: string;
  /** Marked on the first page, if not the word "Secret". */
  area?: [number, number, number, number];
  name?: string;
  options?: Partial<RedactionOptions>;
  stays?: string[];
}

const OPTIONS: RedactionOptions = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const show = (text: string, x = 10) => `BT /F1 12 Tf ${x} 50 Td (${text}) Tj ET`;
const LEFT = '0 0 100 100 re W n';
/** Ten points a pixel. */
const SCAN = stream('Secret----Visible---', '/Subtype/Image/Width 20/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray');
const left = 'q 200 0 0 100 0 0 cm /X Do Q';
const right = 'q 200 0 0 100 -100 0 cm /X Do Q';
const ON_SCAN: Pick<Spread, 'shared' | 'area'> = { shared: SCAN, area: [0, 0, 60, 100] };
const SPREAD = form(
  `${show('Secret')} ${show('Visible', 110)} 23.45 10 m 30 10 l 30 20 l 10 20 l f`,
  '/BBox[0 0 200 100]/Resources<</Font<</F1 3 0 R>>>>',
);

let engine: TestEngine;
beforeAll(async () => void (engine = await startTestEngine()));

// prettier-ignore
test.each<Spread>([
  { why: 'beyond the edge of the page', pages: [{ content: show('Secret') }, { content: `${show('Secret', -90)} ${show('Visible')}` }], stays: ['Visible'] },
  { why: 'beyond the edge, also a name of three letters', name: 'Zoe', pages: [{ content: show('Zoe') }, { content: `${show('Zoe', -90)} ${show('Visible')}` }], stays: ['Visible'] },
  { why: 'under a crop', pages: [{ content: show('Secret') }, { content: `${show('Secret')} ${show('Visible', 110)}`, entries: '/MediaBox[0 0 200 100]/CropBox[100 0 200 100]' }], stays: ['Visible'] },
  { why: 'behind a clip', pages: [{ content: show('Secret') }, { content: `q ${LEFT} ${show('Secret', 110)} ${show('Visible')} Q`, entries: '/MediaBox[0 0 200 100]' }], stays: ['Visible'] },
  { why: 'on the marked page', pages: [{ content: `${show('Secret')} ${show('My Secrets', 110)}` }, { content: show('Visible') }], stays: ['Visible'] },
  { why: 'behind the edge of a narrow cell', pages: [{ content: `q 0 0 32 100 re W n ${show('Secret')} Q ${show('Visible', 50)}` }], stays: ['Visible'] },
  { why: 'in the other half of a scan', ...ON_SCAN, pages: [{ content: left }, { content: right }], stays: ['Visible---'] },
  { why: 'in a scan behind a clip', ...ON_SCAN, pages: [{ content: left }, { content: `q 100 0 100 100 re W n ${left} Q`, entries: '/MediaBox[0 0 200 100]' }], stays: ['Visible---'] },
  { why: 'in a scan that was to go whole', ...ON_SCAN, area: [50, 0, 60, 100], options: { images: 'remove' }, pages: [{ content: left }, { content: right }], stays: ['Visible---'] },
  { why: 'in a drawing that both halves share', shared: SPREAD, area: [0, 0, 100, 100], pages: [{ content: '/X Do' }, { content: '1 0 0 1 -100 0 cm /X Do' }], stays: ['Visible'] },
])('what was redacted is gone $why', async ({ pages, shared = '', area, name = 'Secret', options, stays = [] }) => {
  const resources = shared && `/XObject<</X ${pageObject(2)} 0 R>>`;
  const sketches = pages.map(page => ({ size: [100, 100] as [number, number], resources, ...page }));
  const { docId } = await engine.open(pdfOfPages(sketches, { objects: [shared || 'null'] }));
  if (area) await engine.call('redact.markAreas', { docId, pageId: 1, rects: [area] });
  else {
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: name } });
    expect(hits).toHaveLength(1);
    await engine.call('redact.markHits', { docId, hits });
  }
  const report = await engine.call('redact.apply', { docId, options: { ...OPTIONS, ...options } });
  const { bytes } = await engine.call('core.save', { docId });
  const unpacked = unpackedText(bytes);
  expect(report).toMatchObject({ residuals: [], unseenCopies: [] });
  expect([...stays, name, '23.45'].filter(text => holdsText(unpacked, text))).toEqual(stays);
});

test('a page whose data breaks off is told', async () => {
  const lines = Array.from({ length: 3000 }, (_, at) => `% ${at * 7919}\n`);
  const pages = [{ content: show('Secret') }, { entries: `/Contents ${pageObject(2)} 0 R` }];
  const { docId } = await engine.open(pdfOfPages(pages, { objects: [streamThatBreaksOff(lines.join(' '))] }));
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'Secret' } });
  await engine.call('redact.markHits', { docId, hits });
  expect(await engine.call('redact.apply', { docId, options: OPTIONS })).toMatchObject({ residuals: [], unseenCopies: [1] });
});

test('what another page shows and nobody marked stays', async () => {
  const size: [number, number] = [100, 100];
  const resources = `/XObject<</X ${pageObject(3)} 0 R>>`;
  const words = `${show('Secret')} q 0 0 1 1 re W n ${show('Secret')} Q ${show('Secret', -90)}`;
  const file = pdfOfPages(
    [left, left, words].map(content => ({ size, content, resources })),
    { objects: [SCAN] },
  );
  const { docId } = await engine.open(file);
  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'Secret' } });
  expect(hits.map(hit => hit.pageIndex)).toEqual([2]);
  await engine.call('redact.markAreas', { docId, pageId: 1, rects: [[0, 0, 60, 100]] });
  await engine.call('redact.apply', { docId, options: OPTIONS });
  const { bytes } = await engine.call('core.save', { docId });
  expect(holdsText(unpackedText(bytes), 'Secret----Visible')).toBe(true);
  expect((await textsInSecondReader(bytes))[2]).toContain('Secret');
});
