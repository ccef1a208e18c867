import { afterEach, expect, test, vi } from 'vitest';
import { numberedPages, pageObject, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { mupdf } from '../../mupdf/library';
import { HISTORY_STEPS, MEMORY_CHECKPOINT } from '../../shared/limits';
import { CHANGES_BETWEEN_TRIES } from './checkpoint';

const engine = await startTestEngine();
const { context } = engine;
afterEach(() => vi.restoreAllMocks());

const rotate = (docId: string, checkpoint?: boolean) => engine.call('example.rotate', { docId, pageId: 1 }, { checkpoint });
const runShortOfMemory = () => vi.spyOn(context, 'memory').mockReturnValue(MEMORY_CHECKPOINT + 1);

/** Two pages in reversed order after a deletion, a note on one of them, and a layer that has been hidden. */
async function editedDocument(): Promise<string> {
  const [note, layer] = [pageObject(3), pageObject(3) + 1];
  const { docId } = await engine.open(
    pdfOfPages([{}, { text: 'Two' }, { text: 'Three', entries: `/Annots[${note} 0 R]` }], {
      catalog: `/OCProperties<</OCGs[${layer} 0 R]/D<<>>>>`,
      objects: ['<</Type/Annot/Subtype/Text/Rect[0 0 9 9]>>', '<</Type/OCG/Name(Draft)>>'],
    }),
  );
  context.mutate(docId, 'Edit', 'all', pdf => {
    const last = pdf.findPage(2);
    for (const index of [2, 0]) pdf.deletePage(index);
    pdf.insertPage(0, last);
    pdf.setLayerVisible(0, false);
  });
  return docId;
}

async function expectEditedDocument(docId: string): Promise<void> {
  const { pdf } = context.get(docId);
  expect(await engine.pageTexts(docId)).toEqual(['Three', 'Two']);
  expect(pdf.findPage(0).get('Annots', 0).asIndirect()).toBe(pageObject(3));
  expect(pdf.isLayerVisible(0)).toBe(false);
  const { pages } = context.mutate(docId, 'Add', 'all', () => pdf.insertPage(-1, pdf.addPage([0, 0, 9, 9], 0, {}, '')));
  expect(pages.map(page => page.id)).toEqual([3, 2, 4]);
}

test('the history holds 500 steps, then starts afresh and says so once', async () => {
  const { docId } = await engine.open(numberedPages(1));
  for (let step = 1; step < HISTORY_STEPS; step++) await rotate(docId);
  expect(await rotate(docId)).toMatchObject({ historyDropped: false, journal: { position: 500 } });
  expect(await rotate(docId)).toMatchObject({ historyDropped: true, journal: { steps: [] }, revision: 501, dirty: true });
  expect(await engine.call('core.undo', { docId })).toMatchObject({
    historyDropped: false,
    revision: 501,
    pages: [{ rotation: 90 }],
  });
  // A file that was made before is saved all the same, and the change since is not in it.
  expect(await engine.call('core.markSaved', { docId, revision: 500 })).toMatchObject({ dirty: true });
  expect(await engine.call('core.markSaved', { docId, revision: 501 })).toMatchObject({ dirty: false });
  await expect(engine.call('core.markSaved', { docId, revision: 502 })).rejects.toThrow(
    'The document changed before the save completed. Save again.',
  );
});

test('page ids, object numbers, layers and the saved state outlive a checkpoint', async () => {
  const docId = await editedDocument();
  expect(await engine.call('core.clearHistory', { docId })).toMatchObject({ dirty: true, revision: 1, historyDropped: true });
  await engine.call('core.markSaved', { docId });
  expect(await engine.call('core.clearHistory', { docId })).toMatchObject({ dirty: false });
  await expectEditedDocument(docId);
  expect(await engine.call('core.undo', { docId })).toMatchObject({ dirty: false, pageCount: 2 });
});

test('short memory drops the history only when the call allows it', async () => {
  const { docId } = await engine.open(numberedPages(1));
  runShortOfMemory();
  expect((await rotate(docId, false)).historyDropped).toBe(false);
  expect((await rotate(docId)).historyDropped).toBe(true);
});

test('a checkpoint that fails costs neither the change nor the history, and is tried again later', async () => {
  const { docId } = await engine.open(numberedPages(1));
  runShortOfMemory();
  const opening = vi.spyOn(mupdf.Document, 'openDocument').mockImplementation(() => new mupdf.PDFDocument());
  expect(await rotate(docId)).toMatchObject({ historyDropped: false, journal: { position: 1 }, pages: [{ rotation: 90 }] });
  await expect(engine.call('core.clearHistory', { docId })).rejects.toThrow('History checkpoint failed verification.');
  opening.mockRestore();
  for (let change = 0; change < CHANGES_BETWEEN_TRIES; change++) expect((await rotate(docId)).historyDropped).toBe(false);
  expect((await rotate(docId)).historyDropped).toBe(true);
});

test('a snapshot with its state carries on in another place', async () => {
  const original = await editedDocument();
  await engine.call('core.setBlockedPages', { docId: original, pageIds: [7] });
  const { bytes, state } = await engine.call('core.snapshot', { docId: original });
  expect(state).toEqual({
    revision: 1,
    pageIds: [3, 2],
    nextPageId: 4,
    dirty: true,
    encrypted: false,
    layers: [false],
    historySteps: 1,
    blocked: [7],
  });
  const { docId, revision } = await engine.open(bytes, { restore: state, recoveryPoint: true, unsaved: true });
  expect([revision, context.get(docId).blocked]).toEqual([1, new Set([7])]);
  expect((await engine.call('core.markSaved', { docId, revision })).dirty).toBe(false);
  await expectEditedDocument(docId);
});

test('a state that does not fit the file gives no ids', async () => {
  const { pages } = await engine.open(numberedPages(2), { restore: { pageIds: [9], layers: [false] } });
  expect(pages.map(page => page.id)).toEqual([1, 2]);
});
