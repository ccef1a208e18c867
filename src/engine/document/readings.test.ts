import type { PDFDocument } from 'mupdf';
import { describe, expect, test, vi } from 'vitest';
import { CHANGES } from '../../../test/corpus/mixed/changes';
import { fullDocument } from '../../../test/support/fixtures/fullDocument';
import { numberedPages, pdfOfPages, stream } from '../../../test/support/fixtures/pdfFile';
import { sumForm } from '../../../test/support/fixtures/sumForm';
import { tangledPdf } from '../../../test/support/fixtures/tangledPdf';
import { startTestEngine } from '../../../test/support/testEngine';
import type { EngineCall } from '../../shared/engineOperations';
import { mulberry32 } from '../runtime/withChance';
import { pageIndex } from './pageIdentity';
import { PageReadings, type Reading, type ReadPage } from './readings';

const engine = await startTestEngine();
const TIME = Date.UTC(2030, 0, 1);

/** Fonts also gather the names that other pages have for them, which nobody reads. */
const plain = (value: unknown) =>
  JSON.stringify(value, (key, part) => (key === 'resNames' ? undefined : part instanceof Map ? [...part] : part));

/** What is kept and would be another if it were read now. */
function staleReadings(docId: string): string[] {
  const record = engine.context.get(docId);
  return [...record.readings.kept()].flatMap(({ pageId, index: madeAt, reading, value }) => {
    const index = pageIndex(record, pageId);
    if (reading.kept === 'work' && index !== madeAt) return [];
    const read = <Value>(other: Reading<Value>): Value => {
      if (reading.of === 'content') expect(other.of).toBe('content');
      return other.make(page);
    };
    const page: ReadPage = { pdf: record.pdf, index, read };
    return plain(reading.make(page)) === plain(value) ? [] : `${reading.name} of page ${pageId}`;
  });
}

async function readAll(docId: string): Promise<void> {
  for (const { id: pageId } of await engine.call('core.pageInfo', { docId })) {
    await engine.call('text.paragraphs', { docId, pageId });
    await engine.call('objects.inspect', { docId, pageId });
  }
  await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'Text' } });
}

test.each([
  ['a form', sumForm, 11],
  ['tangled pages', tangledPdf, 12],
  ['something of everything', fullDocument, 13],
])(
  'after any change to %s, what is kept of a page is what would be read now',
  async (_what, file, seed) => {
    const random = mulberry32(seed);
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
    const { docId } = await engine.open(file());
    const done: string[] = [];

    async function plan(name: string): Promise<EngineCall | undefined> {
      const { pages, revision } = await engine.call('core.history', { docId });
      const situation = { read: engine.call.bind(engine), docId, revision, pages, page: pick(pages.slice(0, 3))!, pick } as never;
      return (await CHANGES[name]!(situation)) as EngineCall | undefined;
    }
    async function change(name: string): Promise<void> {
      const call = await plan(name);
      if (call) await engine.call(call.method, call.args, { chance: { seed: done.length + 1, time: TIME } });
    }
    const some = () => pick(Object.keys(CHANGES))!;
    const moves: Record<string, () => Promise<unknown>> = {
      undo: () => engine.call('core.undo', { docId }),
      redo: () => engine.call('core.redo', { docId }),
      async jump() {
        const { journal } = await engine.call('core.history', { docId });
        await engine.call('core.gotoHistory', { docId, position: pick([...journal.steps.keys()]) ?? 0 });
      },
      async 'switch a layer'() {
        const layer = pick(await engine.call('layers.list', { docId }));
        if (layer) await engine.call('layers.setVisible', { docId, index: layer.index, visible: !layer.visible });
      },
      async 'two as one'() {
        await engine.call('core.beginTransaction', { docId, label: 'Together' });
        for (const name of [some(), some()]) await change(name).catch(() => {});
        await readAll(docId);
        await engine.call(pick(['core.endTransaction', 'core.abortTransaction'] as const)!, { docId });
      },
      async rehearse() {
        const call = await plan(some());
        if (call) await engine.call('core.snapshot', { docId, unsent: [call] });
      },
    };

    for (let step = 0; step < 30; step++) {
      await readAll(docId);
      const name = random() < 0.35 ? pick(Object.keys(moves))! : some();
      done.push(name);
      // Some are refused, as a crop that leaves nothing; others fail half way.
      await (moves[name]?.() ?? change(name)).catch(() => {});
      expect({ done, stale: staleReadings(docId) }).toEqual({ done, stale: [] });
    }
  },
  60_000,
);

test('pages are read once for all searches, and only those that a change or its undoing names are read again', async () => {
  const { docId } = await engine.open(numberedPages(3));
  const loadPage = vi.spyOn(engine.context.get(docId).pdf, 'loadPage');
  const pagesRead = async () => {
    loadPage.mockClear();
    await engine.call('core.search', { docId, query: '2' });
    return [...new Set(loadPage.mock.calls.map(([index]) => index))];
  };
  expect([await pagesRead(), await pagesRead()]).toEqual([[0, 1, 2], []]);
  await engine.call('example.rotate', { docId, pageId: 2 });
  expect(await pagesRead()).toEqual([1]);
  await engine.call('core.undo', { docId });
  expect(await pagesRead()).toEqual([1]);
  await engine.call('pages.move', { docId, pageIds: [3], before: 0 });
  expect(await pagesRead()).toEqual([0]);
});

test('a value in letters that no font of ours has leaves other fields to readers, which may show them otherwise', async () => {
  const field = (name: string) =>
    `<</Subtype/Widget/FT/Tx/T(${name})/V(New)/DA(/Helv 9 Tf 0 g)/F 4/Rect[9 9 99 29]/AP<</N 10 0 R>>>>`;
  const file = pdfOfPages([{ entries: '/Annots[8 0 R]' }, { entries: '/Annots[9 0 R]' }], {
    catalog: '/AcroForm<</Fields[8 0 R 9 0 R]>>',
    objects: [
      field('A'),
      field('B'),
      stream('BT /F1 9 Tf (Old) Tj ET', '/Subtype/Form/BBox[0 0 90 20]/Resources<</Font<</F1 3 0 R>>>>'),
    ],
  });
  const { docId } = await engine.open(file);
  await readAll(docId);
  await engine.call('forms.setValue', { docId, pageId: 1, id: 8, value: 'สวัสดี', calculate: false });
  expect(staleReadings(docId)).toEqual([]);
});

describe('what is kept when there is much of it', () => {
  const reading = (kept: Reading<number>['kept'], of: Reading<number>['of'] = 'content'): Reading<number> => ({
    name: kept,
    of,
    kept,
    sizeOf: size => size,
    make: () => 10,
  });
  const [small, text, work] = [reading('small'), reading('text'), reading('work')];
  const pagesWith = (readings: PageReadings, wanted: Reading<number>) =>
    [...readings.kept()].flatMap(kept => (kept.reading === wanted ? kept.pageId : []));
  const read = (readings: PageReadings, pageId: number, wanted: Reading<number>) =>
    readings.obtain(null as unknown as PDFDocument, pageId, pageId - 1, wanted);

  test('work stays of the pages used last, and counts only where the page was', () => {
    const readings = new PageReadings();
    for (const pageId of [1, 2, 3, 4, 5, 6, 7, 8, 1, 9]) read(readings, pageId, work);
    expect(pagesWith(readings, work)).toEqual([3, 4, 5, 6, 7, 8, 1, 9]);
    const make = vi.spyOn(work, 'make');
    read(readings, 1, work);
    expect(make).not.toHaveBeenCalled();
    readings.obtain(null as unknown as PDFDocument, 1, 5, work);
    expect(make).toHaveBeenCalledOnce();
  });

  test('in want of room work gives way first, then the text read last, but nothing of the page at hand', () => {
    const readings = new PageReadings(50);
    read(readings, 1, work);
    for (const pageId of [1, 2, 3, 4, 5, 6, 7]) read(readings, pageId, text);
    expect([pagesWith(readings, work), pagesWith(readings, text)]).toEqual([[], [1, 2, 3, 4, 7]]);
    for (const pageId of [1, 2, 3]) read(readings, pageId, small);
    expect([pagesWith(readings, small), pagesWith(readings, text)]).toEqual([
      [1, 2, 3],
      [1, 3],
    ]);
    readings.keep(4, 3, work, 1000);
    expect([...readings.kept()].map(({ pageId }) => pageId)).toEqual([4]);
  });

  test.each([
    { deviceMemory: 4, kept: 128 },
    { deviceMemory: 8, kept: 256 },
  ])('a computer of $deviceMemory GB keeps $kept MB of a document', ({ deviceMemory, kept }) => {
    vi.stubGlobal('navigator', { deviceMemory });
    const readings = new PageReadings();
    vi.unstubAllGlobals();
    for (let pageId = 1; pageId <= 300; pageId++) readings.keep(pageId, pageId - 1, text, 2 ** 20);
    expect(pagesWith(readings, text)).toHaveLength(kept);
  });
});
