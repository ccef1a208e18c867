// What scanned books of hundreds of megabytes, and thousands of marks and comments, cost in time and memory.
import { randomBytes } from 'node:crypto';
import { startEngineThread, type EngineThread } from '../support/engineThread';
import { book, pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { scannedBook } from '../support/fixtures/scannedBook';
import { timed, type Figures } from './measure';

const MB = 1e6;
const MANY = 5000;

/**
 * Gives `work` an engine thread of its own and stops it even when the work fails. Heap sizes and
 * undo steps of one measurement thus don't carry over into the next.
 */
async function withEngine(work: (engine: EngineThread) => Promise<Figures>): Promise<Figures> {
  const engine = await startEngineThread();
  try {
    return await work(engine);
  } finally {
    await engine.stop();
  }
}

function bookFigures(megabytes: number): Promise<Figures> {
  return withEngine(async engine => {
    // Nothing here draws the pictures, so they hold noise.
    const file = scannedBook(megabytes, [randomBytes(MB)]);
    const { docId, pageCount } = await engine.open(file);
    // A quarter turn is a very small change, so what is timed is the handling of the large
    // document around it.
    const turn = (pageId: number) => engine.call('pages.rotate', { docId, pageIds: [pageId], delta: 90 });
    // Untimed: it leaves the document changed before the snapshot and the save, and keeps the cost
    // of a first change out of `changeMs`, which times the second.
    await turn(1);
    const snapshotMs = await timed(() => engine.call('core.snapshot', { docId }));
    const saveMs = await timed(() => engine.call('core.save', { docId }));
    const changeMs = await timed(() => turn(2));
    // Takes back the turn of page 2, and must follow it directly. The turn of page 1 remains.
    const undoMs = await timed(() => engine.call('core.undo', { docId }));
    // Asked last, so that the heap and the steps include what the snapshot, the save, the change
    // and the undo left behind.
    const { journalSteps, engineHeapBytes } = await engine.call('core.memory', { docId });
    // The page count serves as the size, which fits as long as `scannedBook` makes one page for
    // each megabyte: 250 pages give names such as `scanned250MbSaveMs`.
    const name = `scanned${pageCount}Mb`;
    return {
      [`${name}SnapshotMs`]: snapshotMs,
      [`${name}SaveMs`]: saveMs,
      [`${name}HeapBytes`]: engineHeapBytes!,
      [`${name}ChangeMs`]: changeMs,
      [`${name}UndoMs`]: undoMs,
      [`${name}UndoSteps`]: journalSteps!,
    };
  });
}

function manyFigures(): Promise<Figures> {
  return withEngine(async engine => {
    const { docId } = await engine.open(book(1000));
    // The limit cuts the hits off at 5000. The names of the figures rely on the book containing at
    // least that many.
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'quick' }, limit: MANY });
    const markMs = await timed(() => engine.call('redact.markHits', { docId, hits }));
    const listMs = await timed(() => engine.call('redact.marks', { docId }));

    const pages = Array.from({ length: 10 });
    const perPage = MANY / pages.length;
    // The number of the first object after the ten pages, which is the one form stream below. All
    // the squares share it as their appearance.
    const appearance = pageObject(pages.length);
    const square = (index: number) => {
      // 20 squares in a row, 25 units apart both ways. The last of the 500 on a page, index 499,
      // sits at x 40 + 19 * 25 = 515 and y 100 + 24 * 25 = 700.
      const [x, y] = [40 + (index % 20) * 25, 100 + Math.floor(index / 20) * 25];
      return `<</Type/Annot/Subtype/Square/Rect[${x} ${y} ${x + 20} ${y + 10}]/C[1 0 0]/F 4/AP<</N ${appearance} 0 R>>>>`;
    };
    const squares = Array.from({ length: perPage }, (_, index) => square(index)).join('');
    // Every page gets the same 500 squares, written directly into its /Annots array rather than as
    // numbered objects, which makes 5000 in ten pages.
    const commented = pdfOfPages(
      pages.map(() => ({ entries: `/Annots[${squares}]` })),
      { objects: [stream('0 0 20 10 re f', '/Type/XObject/Subtype/Form/BBox[0 0 20 10]')] },
    );
    const other = await engine.open(commented);
    const flattenMs = await timed(() => engine.call('annots.flatten', { docId: other.docId, scope: 'comments' }));
    return { marks5000Ms: markMs, marks5000ListedMs: listMs, comments5000FlattenedMs: flattenMs };
  });
}

export default async function measure(): Promise<Figures> {
  // Awaited one after the other, so an engine is stopped before the next one starts and two large
  // books are never open together.
  return { ...(await bookFigures(250)), ...(await bookFigures(650)), ...(await manyFigures()) };
}
