import { expect, test } from 'vitest';
import { pageObject, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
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

test('what is meant for paper only, or for the screen only, shows there; and a switch of the user decides for both', async () => {
  const engine = await startTestEngine();
  const first = pageObject(1);
  const kinds = [
    { name: 'paper', usage: '/Print<</PrintState/ON>>/View<</ViewState/OFF>>' },
    { name: 'screen', usage: '/Print<</PrintState/OFF>>/View<</ViewState/ON>>' },
  ];
  const square = (at: number) => `${at} 0 10 10 re f`;
  const icon = stream(square(0), '/Subtype/Form/BBox[0 0 10 10]');
  const overlay = (at: number, entries: string) => `<<${entries}/Rect[${at} 0 ${at + 10} 10]/AP<</N ${first + 2} 0 R>>>>`;
  const file = pdfOfPages(
    [
      {
        size: [80, 10],
        content: kinds.map(({ name }, index) => `/OC /${name} BDC ${square(10 * index)} EMC`).join(' '),
        resources: `/Properties<</paper ${first} 0 R/screen ${first + 1} 0 R>>`,
        entries: `/Annots[${[3, 4, 5, 6, 7, 8].map(object => `${first + object} 0 R`).join(' ')}]`,
      },
    ],
    {
      catalog: `/OCProperties<</OCGs[${first} 0 R ${first + 1} 0 R]/D<<>>>>`,
      objects: [
        ...kinds.map(({ name, usage }) => `<</Type/OCG/Name(${name})/Usage<<${usage}>>>>`),
        icon,
        overlay(20, '/Subtype/Stamp/F 4'),
        overlay(30, '/Subtype/Stamp'),
        overlay(40, '/Subtype/Widget/FT/Btn/Ff 65536/T(Print)'),
        overlay(50, '/Subtype/Widget/FT/Tx/T(Name)'),
        overlay(60, '/Subtype/Stamp/F 36'),
        overlay(70, '/Subtype/Widget/FT/Tx/T(Secret)/F 32'),
      ],
    },
  );
  const { docId } = await engine.open(file);
  async function drawn(printed: boolean) {
    const { pixels } = await engine.call('core.render', { docId, pageId: 1, scale: 1, printed });
    const names = ['paper', 'screen', 'stamp', 'hint', 'button', 'field', 'paper stamp', 'hidden field'];
    return names.filter((_, at) => pixels![4 * (5 * 80 + 10 * at + 5)]! < 128);
  }
  expect(await drawn(false)).toEqual(['screen', 'stamp', 'hint', 'button', 'field']);
  expect(await drawn(true)).toEqual(['paper', 'stamp', 'field', 'paper stamp']);
  expect((await engine.call('security.sanitizeScan', { docId, options: { hiddenLayers: true } })).hiddenLayers).toBe(1);

  const layers = await engine.call('layers.list', { docId });
  expect(layers.filter(({ visible }) => visible).map(({ name }) => name)).toEqual(['screen']);
  for (const { index, visible } of layers) await engine.call('layers.setVisible', { docId, index, visible: !visible });
  expect((await drawn(false)).slice(0, 2)).toEqual(['paper', 'stamp']);
  expect((await drawn(true)).slice(0, 2)).toEqual(['paper', 'stamp']);
});

test.each([
  { why: 'a layer that is off stays off on paper, though it is meant for it', uses: '', printed: false },
  {
    why: 'unless the document has it switched for print',
    uses: '/AS[<</Event/Print/Category[/Print]/OCGs[6 0 R]>>]',
    printed: true,
  },
])('$why', async ({ uses, printed }) => {
  const engine = await startTestEngine();
  const page = {
    size: [10, 10] as [number, number],
    content: '/OC /Notes BDC 0 0 10 10 re f EMC',
    resources: '/Properties<</Notes 6 0 R>>',
  };
  const file = pdfOfPages([page], {
    catalog: `/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]${uses}>>>>`,
    objects: ['<</Type/OCG/Name(Notes)/Usage<</Print<</PrintState/ON>>>>>>'],
  });
  const { docId } = await engine.open(file);
  const { pixels } = await engine.call('core.render', { docId, pageId: 1, scale: 1, printed: true });
  expect(pixels![4 * 55]! < 128).toBe(printed);
});
