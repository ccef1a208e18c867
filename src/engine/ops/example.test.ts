import { expect, test } from 'vitest';
import { pdfOfObjects } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';

const engine = await startTestEngine();

const onePage = (treeEntries: string, pageEntries: string) =>
  pdfOfObjects([
    '<</Type/Catalog/Pages 2 0 R>>',
    `<</Type/Pages/Kids[3 0 R]/Count 1${treeEntries}>>`,
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 200]${pageEntries}>>`,
  ]);

test.each([
  { why: 'a quarter turn by default', tree: '', page: '', degrees: undefined, rotation: 90 },
  { why: 'an inherited rotation counts', tree: '/Rotate 90', page: '', degrees: 180, rotation: 270 },
  { why: 'a full turn is none', tree: '', page: '/Rotate 270', degrees: 90, rotation: 0 },
  { why: 'what is no number counts as 0', tree: '', page: '/Rotate/Left', degrees: 270, rotation: 270 },
])('rotating: $why', async ({ tree, page, degrees, rotation }) => {
  const { docId } = await engine.open(onePage(tree, page));
  const result = await engine.call('example.rotate', { docId, pageId: 1, degrees });
  expect(result).toMatchObject({ changedPages: [1], journal: { position: 1, steps: ['Rotate page 1'] }, pages: [{ rotation }] });
  expect(engine.context.get(docId).pdf.findPage(0).get('Rotate').asNumber()).toBe(rotation);
});

test('another angle is refused and records nothing', async () => {
  const { docId } = await engine.open(onePage('', ''));
  await expect(engine.call('example.rotate', { docId, pageId: 1, degrees: 45 })).rejects.toThrow(
    'Rotation must be 90, 180, or 270 degrees.',
  );
  expect(await engine.call('core.history', { docId })).toMatchObject({ revision: 0, dirty: false });
  expect(await engine.call('example.pageCount', { docId })).toBe(1);
});

test('a rotation is drawn, saved and undone', async () => {
  const { docId } = await engine.open(onePage('', ''));
  await engine.call('example.rotate', { docId, pageId: 1 });
  expect(await engine.call('core.render', { docId, pageId: 1, scale: 1 })).toMatchObject({ width: 200, height: 100 });
  const { bytes } = await engine.call('core.save', { docId });
  expect(await engine.open(bytes)).toMatchObject({ pages: [{ rotation: 90 }], repaired: false });
  expect(await engine.call('core.undo', { docId })).toMatchObject({ pages: [{ rotation: 0 }], dirty: false });
});
