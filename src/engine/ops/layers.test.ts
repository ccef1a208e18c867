import { expect, test } from 'vitest';
import { pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';

const engine = await startTestEngine();

/** The layer "Ink" paints the whole page black. MuPDF lists layers by falling object number. */
const layered = pdfOfPages(
  [{ size: [10, 10], content: '/OC/Ink BDC 0 0 10 10 re f EMC', resources: '/Properties<</Ink 6 0 R>>' }],
  {
    catalog: '/OCProperties<</OCGs[6 0 R 7 0 R]/D<</OFF[7 0 R]>>>>',
    objects: ['<</Type/OCG/Name(Ink)>>', '<</Type/OCG>>'],
  },
);

async function isInked(docId: string): Promise<boolean> {
  return (await engine.call('core.render', { docId, pageId: 1, scale: 1 })).pixels![0] === 0;
}

test('a hidden layer is not drawn, is no undo step, outlasts undo, and shows again in the saved file', async () => {
  const { docId } = await engine.open(layered);
  const layers = await engine.call('layers.list', { docId });
  expect(layers).toEqual([
    { index: 0, name: 'Layer 1', visible: false },
    { index: 1, name: 'Ink', visible: true },
  ]);
  expect(await isInked(docId)).toBe(true);

  const result = await engine.call('layers.setVisible', { docId, index: 1, visible: false });
  expect(result).toMatchObject({ revision: 1, changedPages: 'all', dirty: false, journal: { steps: [] } });
  expect(await isInked(docId)).toBe(false);
  await engine.call('example.rotate', { docId, pageId: 1 });
  await engine.call('core.undo', { docId });
  expect(await isInked(docId)).toBe(false);

  const saved = await engine.open((await engine.call('core.save', { docId })).bytes);
  expect(await engine.call('layers.list', { docId: saved.docId })).toEqual(layers);
});

test.each([-1, 0.5, 2])('there is no layer %d', async index => {
  const { docId } = await engine.open(layered);
  const hiding = engine.call('layers.setVisible', { docId, index, visible: false });
  await expect(hiding).rejects.toThrow('This layer is no longer in the document.');
});
