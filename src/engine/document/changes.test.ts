import type { PDFDocument } from 'mupdf';
import { beforeEach, describe, expect, test } from 'vitest';
import { numberedPages, pageObject, pdfOfPages } from '../../../test/support/fixtures/pdfFile';
import { startTestEngine } from '../../../test/support/testEngine';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { mupdf } from '../../mupdf/library';
import type { OpResult } from '../../shared/documents';
import { elements, isPresent } from '../base/pdfObjects';

const engine = await startTestEngine();
const { context } = engine;
let docId: string;
beforeEach(async () => {
  ({ docId } = await engine.open(numberedPages(2)));
});

const rotate = (pageId = 1) => engine.call('example.rotate', { docId, pageId });
const call = (method: 'core.undo' | 'core.redo' | 'core.history' | 'core.endTransaction' | 'core.abortTransaction') =>
  engine.call(method, { docId });
const begin = () => engine.call('core.beginTransaction', { docId, label: 'Together' });
const brief = ({ revision, journal, dirty }: OpResult) =>
  `revision ${revision}, ${journal.position} of ${journal.steps.length}, ${dirty ? 'dirty' : 'clean'}`;
const contents = () => {
  const { pdf } = context.get(docId);
  return context.pages(docId).map(({ index }) => pdf.findPage(index).get('Contents').readStream().asString());
};

test('revision, journal and dirty flag through changes, undo, redo and jumps', async () => {
  const steps: [() => OpResult | Promise<OpResult>, string][] = [
    [() => call('core.undo'), 'revision 0, 0 of 0, clean'],
    [rotate, 'revision 1, 1 of 1, dirty'],
    [() => call('core.redo'), 'revision 1, 1 of 1, dirty'],
    [() => call('core.undo'), 'revision 2, 0 of 1, clean'],
    [() => context.mutate(docId, 'Nothing', [], () => {}), 'revision 2, 0 of 1, clean'],
    [() => call('core.redo'), 'revision 3, 1 of 1, dirty'],
    [rotate, 'revision 4, 2 of 2, dirty'],
    [() => engine.call('core.markSaved', { docId, revision: 3 }), 'revision 4, 2 of 2, dirty'],
    [() => call('core.undo'), 'revision 5, 1 of 2, clean'],
    [() => engine.call('core.gotoHistory', { docId, position: 1 }), 'revision 6, 1 of 2, clean'],
    [() => engine.call('core.gotoHistory', { docId, position: 0 }), 'revision 7, 0 of 2, dirty'],
    // At the saved position again, but in another state.
    [() => rotate(2), 'revision 8, 1 of 1, dirty'],
    [() => engine.call('core.markSaved', { docId }), 'revision 8, 1 of 1, clean'],
  ];
  for (const [step, expected] of steps) expect(brief(await step())).toBe(expected);
  for (const position of [-1, 2, 0.5]) {
    await expect(engine.call('core.gotoHistory', { docId, position })).rejects.toThrow('History position is out of range.');
  }
});

test('a document that was never saved stays dirty whatever is undone', async () => {
  ({ docId } = await engine.open(numberedPages(1), { unsaved: true }));
  await rotate();
  expect(brief(await call('core.undo'))).toBe('revision 2, 0 of 1, dirty');
});

describe.each<[string, (pdf: PDFDocument) => void]>([
  ['rewritten content', pdf => pdf.findPage(0).get('Contents').writeStream('0 0 9 9 re f')],
  ['replaced content', pdf => pdf.findPage(1).put('Contents', pdf.addStream('q Q', {}))],
  ['a deleted page', pdf => pdf.deletePage(0)],
])('%s', (_what, change) => {
  test('is undone and redone to the byte, also across a save', async () => {
    const before = contents();
    context.mutate(docId, 'Edit', 'all', change);
    const after = contents();
    await engine.call('core.save', { docId });
    await call('core.undo');
    expect(contents()).toEqual(before);
    await call('core.redo');
    expect(contents()).toEqual(after);
    expect(after).not.toEqual(before);
  });

  test('leaves nothing, not even to redo, when the change then fails', async () => {
    await rotate();
    const before = contents();
    const failing = (pdf: PDFDocument) => {
      change(pdf);
      context.pages(docId);
      throw new Error('No.');
    };
    expect(() => context.mutate(docId, 'Edit', 'all', failing)).toThrow('No.');
    expect(contents()).toEqual(before);
    expect(brief(await call('core.redo'))).toBe('revision 1, 1 of 1, dirty');
    expect(brief(await call('core.undo'))).toBe('revision 2, 0 of 1, clean');
  });
});

test('a change that fails before it alters anything keeps what can be redone', async () => {
  await rotate();
  await call('core.undo');
  expect(() => context.mutate(docId, 'Edit', 'all', pdf => pdf.findPage(9))).toThrow();
  expect(brief(await call('core.redo'))).toBe('revision 3, 1 of 1, dirty');
});

describe.each([0, 1])('with %i steps applied, the steps that can be redone', position => {
  const alter = (pdf: PDFDocument) => pdf.findPage(0).put('Contents', pdf.addStream('q Q', {}));
  const fail = (pdf: PDFDocument) => {
    alter(pdf);
    pdf.deletePage(1);
    throw new Error('No.');
  };
  beforeEach(async () => {
    for (const pageId of [1, 2, 1]) await rotate(pageId);
    await engine.call('core.markSaved', { docId });
    await engine.call('core.gotoHistory', { docId, position });
  });

  test.each<[string, () => unknown]>([
    ['a change that fails', () => expect(() => context.mutate(docId, 'Edit', 'all', fail)).toThrow('No.')],
    ['an aborted transaction', () => begin().then(() => rotate(2).then(() => call('core.abortTransaction')))],
    ['an empty transaction', () => begin().then(() => call('core.endTransaction'))],
  ])('outlast %s', async (_what, interlude) => {
    const before = contents();
    await interlude();
    expect(await call('core.history')).toMatchObject({ dirty: true, journal: { position, steps: { length: 3 } } });
    expect(await engine.call('core.gotoHistory', { docId, position: 3 })).toMatchObject({
      dirty: false,
      pages: [{ rotation: 180 }, { rotation: 90 }],
    });
    expect(contents()).toEqual(before);
    expect((await engine.call('core.gotoHistory', { docId, position: 0 })).pages).toMatchObject([
      { rotation: 0 },
      { rotation: 0 },
    ]);
  });

  test('make way for a change that is made', () => {
    const { journal, dirty } = context.mutate(docId, 'Edit', 'all', alter);
    expect([journal.steps.slice(position), journal.position, dirty]).toEqual([['Edit'], position + 1, true]);
  });
});

test('steps that have made way give their memory back', async () => {
  const data = new Uint8Array(2 ** 20);
  const before = context.memory();
  for (let count = 0; count < 200; count++) {
    context.mutate(docId, 'Edit', [1], pdf =>
      destroyAfter(new mupdf.Buffer(data), buffer => pdf.findPage(0).get('Contents').writeStream(buffer)),
    );
    await call('core.undo');
  }
  expect(context.memory() - before).toBeLessThan(50 * data.length);
});

test('a step that touches a thousand objects, each several times, is undone and redone whole', async () => {
  const count = 1000;
  const objects = Array.from({ length: count }, (_, index) => `<</Round 0/Index ${index}>>`);
  ({ docId } = await engine.open(pdfOfPages([{}], { objects })));
  const { pdf } = context.get(docId);
  const rounds = () =>
    new Set(
      objects.map((_, index) =>
        pdf
          .newIndirect(pageObject(1) + index)
          .get('Round')
          .asNumber(),
      ),
    );
  context.mutate(docId, 'Many', 'all', () => {
    for (const round of [1, 2]) {
      for (let index = 0; index < count; index++) {
        pdf.newIndirect(pageObject(1) + index).put('Round', round);
        if (index % 100 === 0) pdf.loadPage(0).createAnnotation('Square');
      }
    }
  });
  expect([...rounds()]).toEqual([2]);
  await call('core.undo');
  expect([[...rounds()], pdf.loadPage(0).getAnnotations().length]).toEqual([[0], 0]);
  await call('core.redo');
  expect([[...rounds()], pdf.loadPage(0).getAnnotations().length]).toEqual([[2], 20]);
});

test('a page that is still loaded forgets what an aborted transaction did to it', async () => {
  const { pdf } = context.get(docId);
  const loaded = pdf.loadPage(1);
  await begin();
  context.mutate(docId, 'Edit', 'all', () => {
    loaded.createAnnotation('Square');
    pdf.deletePage(0);
  });
  expect((await call('core.abortTransaction')).pages.map(page => page.id)).toEqual([1, 2]);
  expect(pdf.loadPage(1).getAnnotations()).toEqual([]);
  loaded.destroy();
});

test('mending broken bookmarks is no undo step', async () => {
  const root = pageObject(1);
  const objects = [`<</First ${root + 1} 0 R>>`, '<</Title(Without parent)>>'];
  ({ docId } = await engine.open(pdfOfPages([{}], { catalog: `/Outlines ${root} 0 R`, objects })));
  await rotate();
  expect(await engine.call('core.getOutline', { docId })).toEqual([{ title: 'Without parent', uri: '' }]);
  expect(brief(await call('core.undo'))).toBe('revision 2, 0 of 1, clean');
});

describe('a transaction', () => {
  test('is one step, and provisional until it ends', async () => {
    await begin();
    await rotate(2);
    const provisional = await rotate(1);
    expect(brief(provisional)).toBe('revision 0, 0 of 0, dirty');
    expect(provisional).not.toHaveProperty('historyDropped');
    expect(await call('core.endTransaction')).toMatchObject({
      revision: 1,
      journal: { steps: ['Together'] },
      changedPages: [2, 1],
    });
    expect(await call('core.undo')).toMatchObject({ dirty: false, pages: [{ rotation: 0 }, { rotation: 0 }] });
  });

  test('leaves nothing when it is empty or aborted', async () => {
    await begin();
    expect(brief(await call('core.endTransaction'))).toBe('revision 0, 0 of 0, clean');
    await begin();
    await rotate();
    const aborted = await call('core.abortTransaction');
    expect(brief(aborted)).toBe('revision 1, 0 of 0, clean');
    expect(aborted).toMatchObject({ changedPages: 'all', pages: [{ rotation: 0 }, {}] });
  });

  test('lets history, memory, snapshots and saves be asked for in between', async () => {
    await rotate();
    await begin();
    await rotate();
    expect(brief(await call('core.history'))).toBe('revision 1, 1 of 1, dirty');
    expect(await engine.call('core.memory', { docId })).toMatchObject({ journalSteps: 1, engineHeapBytes: context.memory() });
    expect((await engine.call('core.snapshot', { docId })).state).toMatchObject({ historySteps: 1, dirty: true });
    await engine.call('core.markSaved', { docId, revision: 1 });
    expect(brief(await call('core.endTransaction'))).toBe('revision 2, 2 of 2, dirty');
    expect(await call('core.undo')).toMatchObject({ dirty: false, pages: [{ rotation: 90 }, {}] });
  });

  test.each([
    [true, 'core.undo', 'Finish the current edit before using Undo.'],
    [true, 'core.redo', 'Finish the current edit before using Undo.'],
    [true, 'core.gotoHistory', 'Finish the current edit before using Undo.'],
    [true, 'core.clearHistory', 'Finish the current edit before clearing history.'],
    [true, 'core.beginTransaction', 'A document transaction is already open.'],
    [false, 'core.endTransaction', 'No document transaction is open.'],
    [false, 'core.abortTransaction', 'No document transaction is open.'],
  ])('open: %s, refuses %s', async (isOpen, method, error) => {
    if (isOpen) await begin();
    expect(await engine.send(method, { docId, position: 0, label: 'Another' }).reply).toMatchObject({ error });
  });
});

test('references to objects that a file lacks lead to none of those that are made later', async () => {
  const missing = Array.from({ length: 60 }, (_, index) => `${pageObject(1) + index} 0 R`);
  const page = { entries: `/Missing[${missing.join(' ')}]/Thumb ${missing[0]}` };
  const found = async () => {
    const saved = new mupdf.PDFDocument((await engine.call('core.save', { docId })).bytes);
    const values = [
      saved.getTrailer().get('Info'),
      saved.findPage(0).get('Thumb'),
      ...elements(saved.findPage(0).get('Missing')),
    ];
    return values.filter(isPresent).map(value => String(value.resolve()));
  };
  for (const annotations of ['', '/Annots[<</Subtype/Text>>]']) {
    ({ docId } = await engine.open(pdfOfPages([{ entries: page.entries + annotations }], { trailer: `/Info ${missing[1]}` })));
    expect(await found()).toEqual([]);
    await rotate();
    expect(await found()).toEqual([]);
  }
});
