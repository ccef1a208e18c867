// The page operations on a book of a thousand pages, some of them beside qpdf doing the same.
import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { StampSpec } from '../../src/shared/operations/pageStamps';
import { startEngineThread, type EngineThread } from '../support/engineThread';
import { book } from '../support/fixtures/pdfFile';
import { medianOf, timed, type Figures } from './measure';

const RUNS = 5;
const SPLITS = 50;
const BOOK = book(1000);
const HEADER: StampSpec = {
  kind: 'header-footer',
  texts: { topCenter: 'Page {page} of {pages}' },
  font: 'Helvetica',
  size: 10,
  margins: { left: 36, right: 36, top: 24, bottom: 24 },
};

async function measureStructure(engine: EngineThread, folder: string): Promise<Figures> {
  const { docId, pages } = await engine.open(BOOK, { readWhole: true });
  // Indexes count from 0, so the even ones are pages 1, 3, 5 and so on: the same pages that qpdf
  // selects with `1-z:odd`.
  const everySecond = { docId, pageIds: pages.filter(page => page.index % 2 === 0).map(page => page.id) };
  const split = () => engine.call('pages.split', { docId, mode: 'every', every: 1 });
  const heap = async () => (await engine.call('core.memory', { docId })).engineHeapBytes!;

  // The time is already taken when the undo runs, so it isn't counted, yet the run waits for it.
  // The next run, and the next operation, thus start from the unchanged book.
  const changeMs = (change: () => Promise<unknown>) =>
    medianOf(RUNS, () => timed(change).finally(() => engine.call('core.undo', { docId })));

  // Divides one median by the other. The time of qpdf includes starting its process and reading
  // and writing files, while the engine has the book open already.
  async function ratioToQpdf(work: () => Promise<unknown>, ...args: string[]): Promise<number> {
    const qpdf = () => promisify(execFile)('qpdf', [...args, 'out.pdf'], { cwd: folder });
    return (await medianOf(RUNS, () => timed(work))) / (await medianOf(RUNS, () => timed(qpdf)));
  }

  // The first split sets the baseline, so that memory needed once doesn't look like growth. After
  // the other 49 a result of 1 means that the heap is as large as after the first, and 1.5 that it
  // grew by half.
  async function heapRatio(): Promise<number> {
    await split();
    const afterFirst = await heap();
    for (let run = 1; run < SPLITS; run++) await split();
    return (await heap()) / afterFirst;
  }

  const extract = () => engine.call('pages.extract', everySecond);
  // Joins the open book with its own bytes to 2000 pages. On the other side qpdf gets the second
  // copy as `./book.pdf`, another spelling that makes it treat the file as a separate input.
  const combine = () => engine.call('pages.combine', { docId, sources: [{ useOpenDocument: true }, { bytes: BOOK }] });
  // The heap comes first because properties are evaluated in order: the operations after it could
  // enlarge the heap and hide growth from the splits.
  return {
    heapAfter50SplitsRatio: await heapRatio(),
    firstPageToEndMs: await changeMs(() => engine.call('pages.move', { docId, pageIds: [pages[0]!.id], before: pages.length })),
    reverseMs: await changeMs(() => engine.call('pages.reverse', { docId })),
    deleteEverySecondMs: await changeMs(() => engine.call('pages.delete', everySecond)),
    headerOnEveryPageMs: await changeMs(() => engine.call('pages.stamp', { docId, spec: HEADER })),
    extractToQpdfRatio: await ratioToQpdf(extract, '--empty', '--pages', 'book.pdf', '1-z:odd', '--'),
    combineToQpdfRatio: await ratioToQpdf(combine, '--empty', '--pages', 'book.pdf', './book.pdf', '--'),
    splitToQpdfRatio: await ratioToQpdf(split, 'book.pdf', '--split-pages'),
  };
}

export default async function measure(): Promise<Figures> {
  const engine = await startEngineThread();
  const folder = await mkdtemp(join(tmpdir(), 'pellix-bench-'));
  try {
    // The copy on disk is for qpdf, which runs in this folder and finds it by its bare name. The
    // engine works from the bytes in memory.
    await writeFile(join(folder, 'book.pdf'), BOOK);
    return await measureStructure(engine, folder);
  } finally {
    await engine.stop();
    await rm(folder, { recursive: true });
  }
}
