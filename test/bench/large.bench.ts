// What scanned books of hundreds of megabytes, and thousands of marks and comments, cost in time and memory.
import { randomBytes } from 'node:crypto';
import { startEngineThread, type EngineThread } from '../support/engineThread';
import { book, pageObject, pdfOfPages, stream } from '../support/fixtures/pdfFile';
import { timed, type Figures } from './measure';

const MB = 1e6;
const MANY = 5000;

/** One picture of a megabyte to a page. Nothing here draws them, so they hold noise. */
function scannedBook(megabytes: number): Uint8Array<ArrayBuffer> {
  const place = '@'.repeat(20);
  const picture = stream(
    place,
    '/Subtype/Image/Width 2480/Height 3508/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/DCTDecode',
  );
  const pages = Array.from({ length: megabytes }, (_, index) => ({
    content: '595 0 0 842 0 0 cm /Scan Do',
    resources: `/XObject<</Scan ${pageObject(megabytes) + index} 0 R>>`,
  }));
  const frame = Buffer.from(pdfOfPages(pages, { objects: pages.map(() => picture) })).toString('latin1');
  const parts = frame
    .slice(0, frame.indexOf('\nxref\n') + 1)
    .replaceAll(/\/Length 20>>/g, `/Length ${MB}>>`)
    .split(place);
  const file = new Uint8Array(parts.reduce((sum, part) => sum + part.length, (parts.length - 1) * MB) + 100 + 20 * frame.length);
  const offsets: number[] = [];
  let length = 0;
  const add = (bytes: Uint8Array) => {
    file.set(bytes, length);
    length += bytes.length;
  };
  const noise = randomBytes(MB);
  parts.forEach((part, index) => {
    for (const { index: at, 1: number } of part.matchAll(/^(\d+) 0 obj$/gm)) offsets[Number(number)] = length + at;
    add(Buffer.from(part, 'latin1'));
    if (index < parts.length - 1) add(noise);
  });
  const rows = Array.from(
    { length: offsets.length - 1 },
    (_, index) => `${String(offsets[index + 1]).padStart(10, '0')} 00000 n \n`,
  );
  const table = `xref\n0 ${offsets.length}\n0000000000 65535 f \n${rows.join('')}`;
  add(Buffer.from(`${table}trailer\n<</Size ${offsets.length}/Root 1 0 R>>\nstartxref\n${length}\n%%EOF\n`));
  return file.slice(0, length);
}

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
    const file = scannedBook(megabytes);
    const { docId, pageCount } = await engine.open(file);
    const turn = (pageId: number) => engine.call('pages.rotate', { docId, pageIds: [pageId], delta: 90 });
    await turn(1);
    const snapshotMs = await timed(() => engine.call('core.snapshot', { docId }));
    const saveMs = await timed(() => engine.call('core.save', { docId }));
    const changeMs = await timed(() => turn(2));
    const undoMs = await timed(() => engine.call('core.undo', { docId }));
    const { journalSteps, engineHeapBytes } = await engine.call('core.memory', { docId });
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
    const { hits } = await engine.call('redact.find', { docId, spec: { kind: 'literal', query: 'quick' }, limit: MANY });
    const markMs = await timed(() => engine.call('redact.markHits', { docId, hits }));
    const listMs = await timed(() => engine.call('redact.marks', { docId }));

    const pages = Array.from({ length: 10 });
    const perPage = MANY / pages.length;
    const appearance = pageObject(pages.length);
    const square = (index: number) => {
      const [x, y] = [40 + (index % 20) * 25, 100 + Math.floor(index / 20) * 25];
      return `<</Type/Annot/Subtype/Square/Rect[${x} ${y} ${x + 20} ${y + 10}]/C[1 0 0]/F 4/AP<</N ${appearance} 0 R>>>>`;
    };
    const squares = Array.from({ length: perPage }, (_, index) => square(index)).join('');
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
  return { ...(await bookFigures(250)), ...(await bookFigures(650)), ...(await manyFigures()) };
}
