import { describe, expect, test } from 'vitest';
import { annotationSpecs } from '../../../../test/support/fixtures/annotationSpecs';
import { pageObject, pdfOfPages, stream, streamThatBreaksOff } from '../../../../test/support/fixtures/pdfFile';
import { openDocument, type OpenDocument } from '../../../../test/support/openDocument';
import { textsInSecondReader } from '../../../../test/support/secondReader';
import { startTestEngine } from '../../../../test/support/testEngine';
import { entries } from '../../base/pdfObjects';
import { interpretPage } from '../interpretPage';
import type { FormObject } from '../model';

const engine = await startTestEngine();

const OWN = 'BT /F1 18 Tf 40 700 Td (Own) Tj ET\n';
const margins = { left: 10, right: 10, top: 10, bottom: 10 };
const HEADER = { kind: 'header-footer', texts: { topLeft: 'Added' }, font: 'Helvetica', size: 8, margins } as const;
const BREAKS_OFF = streamThatBreaksOff(OWN.padEnd(10_000));

const withStreams = (...streams: string[]) =>
  pdfOfPages([{ entries: `/Contents[${streams.map((_, index) => `${6 + index} 0 R`).join(' ')}]` }], { objects: streams });

const ADDITIONS: Record<string, (document: OpenDocument) => Promise<unknown>> = {
  'a header': ({ call }) => call('pages.stamp', { spec: HEADER }),
  'a text box': ({ call }) =>
    call('text.commit', {
      pageId: 1,
      expectedRevision: 0,
      box: { bbox: [50, 300, 200, 330], autoWidth: true },
      spans: [{ text: 'Added' }],
    }),
  async 'a flattened comment'({ call }) {
    await call('annots.create', { pageId: 1, spec: { ...annotationSpecs([50, 300, 200, 330]).textBox, contents: 'Added' } });
    await call('annots.flatten', { scope: 'comments' });
  },
};

describe.each([
  { why: 'a string that never ends', streams: [stream(`${OWN}BT (Never`)] },
  { why: 'a stray parenthesis', streams: [stream(`${OWN})`)] },
  { why: 'an inline image without an end', streams: [stream(`${OWN}BI /W 1 /H 1 /BPC 8 /CS /G ID xxxx`)] },
  { why: 'too few operands', streams: [stream(`q ${OWN}`), stream(`${'5 l '.repeat(12)} n`)] },
  { why: 'a hundred unknown operators', streams: [stream(OWN + 'what '.repeat(120))] },
  { why: 'packed data that break off', streams: [BREAKS_OFF] },
])('behind $why', ({ streams }) => {
  test.each(Object.keys(ADDITIONS))('%s is read, and the page itself has no fault', async addition => {
    const document = await openDocument(engine, withStreams(...streams));
    await ADDITIONS[addition]!(document);
    expect(await textsInSecondReader(await document.save())).toEqual([expect.stringContaining('Added')]);
    expect((await engine.pageTexts(document.docId))[0]!.split(/\s+/).sort()).toEqual(['Added', 'Own']);
    const { objects } = interpretPage(engine.context.get(document.docId).pdf, 0);
    expect(objects[0]).toMatchObject({
      kind: 'form',
      children: expect.arrayContaining([expect.objectContaining({ text: 'Own' })]),
    });
  });
});

test('a damaged page looks as before when its stamps have gone, and is enclosed only once', async () => {
  const { call, pixels, docId } = await openDocument(engine, withStreams(stream(`${OWN}[(Never`)));
  const before = await pixels(1);
  for (const spec of [{ kind: 'background', color: [1, 1, 0] as [number, number, number] } as const, HEADER, HEADER])
    await call('pages.stamp', { spec });
  await call('pages.removeStamps', {});
  expect((await pixels(1)).equals(before)).toBe(true);
  expect(interpretPage(engine.context.get(docId).pdf, 0).objects).toMatchObject([{ children: [{ text: 'Own' }] }]);
});

test('a rectangle that the page never paints is not painted with what is added', async () => {
  const { call, pixels } = await openDocument(engine, withStreams(stream(`${OWN}300 300 90 90 re`)));
  await call('redact.markAreas', { pageId: 1, rects: [[30, 120, 90, 150]] });
  const inside = 4 * (595 * (842 - 340) + 340);
  await call('redact.apply', { options: { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } });
  expect([...(await pixels(1)).subarray(inside, inside + 3)]).toEqual([255, 255, 255]);
});

test('a hidden layer that the content leaves open does not hide what is added', async () => {
  const page = { content: `${OWN}/OC /Hidden BDC`, resources: '/Properties<</Hidden 6 0 R>>' };
  const catalog = '/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]>>>>';
  const { call, docId } = await openDocument(engine, pdfOfPages([page], { catalog, objects: ['<</Type/OCG/Name(Hidden)>>'] }));
  await call('pages.stamp', { spec: HEADER });
  expect(await engine.pageTexts(docId)).toEqual([expect.stringContaining('Added')]);
});

test('streams are not joined when that would drop what cannot be unpacked, and the pages are named', async () => {
  const damaged = { entries: `/Contents[${pageObject(4)} 0 R ${pageObject(4) + 1} 0 R]` };
  const pages = [damaged, { text: 'Sound' }, { text: 'Sound' }, damaged];
  const { call } = await openDocument(engine, pdfOfPages(pages, { objects: [BREAKS_OFF, stream(OWN)] }));
  await expect(call('pages.stamp', { spec: HEADER })).rejects.toThrow('Pages 1, 4 are so damaged');
});

test('content that only other readers can unpack keeps its pictures', async () => {
  const page = { entries: '/Contents 6 0 R', resources: '/XObject<</Logo 7 0 R>>' };
  const objects = [streamThatBreaksOff('/Logo Do'), stream(OWN, '/Subtype/Form/BBox[0 0 595 842]')];
  const { call, docId } = await openDocument(engine, pdfOfPages([page], { objects }));
  await call('pages.stamp', { spec: HEADER });
  const [form] = interpretPage(engine.context.get(docId).pdf, 0).objects as FormObject[];
  const list = engine.context.get(docId).pdf.newIndirect(form!.objNum).get('Resources', 'XObject');
  expect(entries(list).map(([name]) => name)).toEqual(['Logo']);
});
