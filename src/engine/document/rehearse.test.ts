import { expect, test } from 'vitest';
import { numberedPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import type { EngineCall } from '../../shared/engineOperations';

const engine = await startTestEngine();

test('a snapshot holds text that is still being typed, and the document stays as it was', async () => {
  const { docId, pages } = await engine.open(numberedPages(2));
  const pageId = pages[0]!.id;
  const type = (contents: string): EngineCall => ({
    method: 'annots.create',
    args: { docId, pageId, spec: { type: 'Text', rect: [9, 9, 29, 29], contents } },
  });
  const commentsIn = async (id: string) =>
    (await engine.call('annots.list', { docId: id })).items.map(({ contents }) => contents);
  const { annotId } = await engine.call('annots.create', type('Kept').args as never);
  await engine.call('example.rotate', { docId, pageId });
  await engine.call('core.undo', { docId });
  const before = await engine.call('core.history', { docId });

  const refused: EngineCall = { method: 'annots.delete', args: { docId, items: [{ pageId, id: 9999 }] } };
  const reply: EngineCall = {
    method: 'annots.reply',
    args: { docId, pageId, parentId: annotId, contents: 'A reply', author: '' },
  };
  const { bytes } = await engine.call('core.snapshot', { docId, unsent: [type('Typed'), refused, reply] });

  const copy = await engine.open(new Uint8Array(bytes));
  expect((await commentsIn(copy.docId)).sort()).toEqual(['A reply', 'Kept', 'Typed']);
  expect(await commentsIn(docId)).toEqual(['Kept']);
  const after = await engine.call('core.history', { docId });
  expect({ ...after, objects: 0 }).toEqual({ ...before, objects: 0 });
  expect((await engine.call('core.redo', { docId })).journal.position).toBe(2);
});
