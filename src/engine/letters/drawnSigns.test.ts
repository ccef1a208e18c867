import { expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';

/** As Matplotlib draws them: a form for each sign that its font has beyond the first 256 codes, in a plot that is a form itself. */
function plot(): Uint8Array {
  const first = pageObject(1);
  const sign = (name: string, x: number, y: number, size: number) =>
    `q 1 0 0 1 ${x} ${y} cm ${size / 1000} 0 0 ${size / 1000} 0 0 cm /DejaVuSans-${name} Do Q`;
  const text = (shown: string, x: number, y: number, size: number) => `BT /F1 ${size} Tf ${x} ${y} Td (${shown}) Tj ET`;
  const content = [
    ...[text('0.0002', 50.5, 700, 12), sign('minus', 40.5, 700, 12)],
    ...[text('0.0002', 50.5, 730, 12)],
    ...[text('10', 40, 600, 12), text('3', 60, 605, 8), sign('minus', 53.4, 605, 8)],
    ...[text(' / rad', 47.3, 500, 12), sign('theta', 40, 500, 12)],
    // Turned up, beside the axis.
    `q 0 1 -1 0 300 400 cm ${text('5 to 5', 10, 0, 12)} ${sign('minus', 0, 0, 12)} Q`,
  ];
  const shape = (box: string) => stream(`${box} re f`, '/Type/XObject/Subtype/Form/BBox[0 -200 900 900]');
  const resources = `/Resources<</Font<</F1 3 0 R>>/XObject<</DejaVuSans-minus ${first + 1} 0 R/DejaVuSans-theta ${first + 2} 0 R>>>>`;
  return pdfOfPages([{ content: '/Plot Do', resources: `/XObject<</Plot ${first} 0 R>>` }], {
    objects: [
      stream(content.join('\n'), `/Type/XObject/Subtype/Form/BBox[0 0 595 842]${resources}`),
      shape('106 272 626 83'),
      shape('60 0 490 760'),
    ],
  });
}

test('a logo that is named like a sign is none', async () => {
  const logo = stream('0 0 120 40 re f', '/Type/XObject/Subtype/Form/BBox[0 0 120 40]');
  const content = 'BT /F1 12 Tf 40 700 Td (Dear Sir) Tj ET /Logo-theta Do';
  const resources = `/Font<</F1 3 0 R>>/XObject<</Logo-theta ${pageObject(1)} 0 R>>`;
  const engine = await startTestEngine();
  const { docId } = await engine.open(pdfOfPages([{ content, resources }], { objects: [logo] }));
  expect((await engine.call('core.text', { docId, pageId: 1 })).text.trim()).toBe('Dear Sir');
});

test('signs that a plot draws as forms are read where they stand, and a redaction takes them along', async () => {
  const engine = await startTestEngine();
  const { docId } = await engine.open(plot());
  const lines = async () => (await engine.call('core.text', { docId, pageId: 1 })).text.trim().split('\n');
  const read = await lines();
  expect(read).toEqual(expect.arrayContaining(['0.0002', '−0.0002', '10−3', 'θ / rad', '−5 to 5']));
  expect(read).toHaveLength(5);

  const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: '-0.0002' } });
  expect(hits).toHaveLength(1);
  await engine.call('redact.markHits', { docId, hits });
  const options = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true } as const;
  expect(await engine.call('redact.apply', { docId, options })).toMatchObject({ residuals: [] });
  expect((await lines()).toSorted()).toEqual(read.filter(line => line !== '−0.0002').toSorted());
});
