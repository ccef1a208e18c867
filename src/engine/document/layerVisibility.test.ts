import { expect, test } from 'vitest';
import { pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';

test("the layers follow a change, its undo and its redo, and keep the user's switches", async () => {
  const engine = await startTestEngine();
  const file = pdfOfPages([{}], { catalog: '/OCProperties<</OCGs[6 0 R]/D<</OFF[]>>>>', objects: ['<</Type/OCG/Name(Old)>>'] });
  const { docId } = await engine.open(file);
  const layers = async () =>
    Object.fromEntries((await engine.call('layers.list', { docId })).map(layer => [layer.name, layer.visible]));
  await engine.call('layers.setVisible', { docId, index: 0, visible: false });

  engine.context.mutate(docId, 'Add layers', 'all', pdf => {
    const properties = pdf.getTrailer().get('Root', 'OCProperties');
    const [shown, hidden] = ['(Shown)', '(Hidden)'].map(Name => pdf.addObject({ Type: 'OCG', Name }));
    properties.get('OCGs').push(shown);
    properties.get('OCGs').push(hidden);
    properties.get('D', 'OFF').push(hidden);
  });
  expect(await layers()).toEqual({ Old: false, Shown: true, Hidden: false });
  await engine.call('core.undo', { docId });
  expect(await layers()).toEqual({ Old: false });
  await engine.call('core.redo', { docId });
  expect(await layers()).toEqual({ Old: false, Shown: true, Hidden: false });
});
