// The engine's core: starting, opening, listing pages, and what a long session does to history and heap.
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { compileMuPDFInNode } from '../../src/mupdf/node';
import { startEngineThread, type EngineThread } from '../support/engineThread';
import { numberedPages, pdfOfPages } from '../support/fixtures/pdfFile';
import { median, medianOf, timed, type Figures } from './measure';

const RUNS = 15;
const MIXED_CALLS = 10_000;

/** The package as it comes, given the same compiled code as the engine so that neither has to wait for the compiler. */
const PACKAGE_ALONE = `
  const { parentPort, workerData: { module, entry } } = require('node:worker_threads');
  globalThis.$libmupdf_wasm_Module = {
    instantiateWasm: (imports, done) => done(new WebAssembly.Instance(module, imports), module) ?? {},
  };
  import(entry).then(mupdf => {
    parentPort.on('message', ({ bytes, listsPages }) => {
      const pdf = mupdf.Document.openDocument(bytes, 'application/pdf');
      const pages = Array.from({ length: listsPages ? pdf.countPages() : 0 }, (_, index) => {
        const page = pdf.loadPage(index);
        const info = { bounds: page.getBounds(), label: page.getLabel(), rotation: page.getObject().getInheritable('Rotate').asNumber() };
        page.destroy();
        return info;
      });
      const pixels = pdf.loadPage(0).toPixmap(mupdf.Matrix.identity, mupdf.ColorSpace.DeviceRGB).getPixels().slice();
      parentPort.postMessage({ pages, pixels }, [pixels.buffer]);
    });
    parentPort.postMessage('ready');
  });`;

function textPages(count: number): Uint8Array<ArrayBuffer> {
  const line = "(The quick brown fox jumps over the lazy dog, and then does it all over again until the line is full.) '\n";
  return pdfOfPages(Array.from({ length: count }, () => ({ content: `BT /F1 10 Tf 12 TL 50 800 Td\n${line.repeat(60)}ET` })));
}

async function withEngine<Result>(work: (engine: EngineThread) => Promise<Result>): Promise<Result> {
  const engine = await startEngineThread();
  try {
    return await work(engine);
  } finally {
    await engine.stop();
  }
}

function workerReady(): Promise<number> {
  const start = performance.now();
  return withEngine(async () => performance.now() - start);
}

/** The bytes are posted as they are to the package, which copies them once. */
function firstPageInEngine({ buffer }: Uint8Array<ArrayBuffer>): Promise<number> {
  return withEngine(engine =>
    timed(async () => {
      const { docId } = await engine.call('core.open', { bytes: buffer });
      await engine.call('core.render', { docId, pageId: 1, scale: 1 });
    }),
  );
}

async function firstPageInPackage(bytes: Uint8Array, listsPages: boolean): Promise<number> {
  const workerData = { module: (await compileMuPDFInNode()).module, entry: import.meta.resolve('mupdf') };
  const worker = new Worker(PACKAGE_ALONE, { eval: true, workerData });
  await once(worker, 'message');
  const elapsed = await timed(() => {
    worker.postMessage({ bytes, listsPages });
    return once(worker, 'message');
  });
  await worker.terminate();
  return elapsed;
}

/** Each in a fresh thread, by turns. Opening in the engine lists every page, so the package is timed with and without that. */
async function firstPage(name: string, bytes: Uint8Array<ArrayBuffer>): Promise<Figures> {
  const inEngine = [];
  const inPackage = [];
  const withoutList = [];
  for (let run = 0; run < RUNS; run++) {
    inEngine.push(await firstPageInEngine(bytes));
    inPackage.push(await firstPageInPackage(bytes, true));
    withoutList.push(await firstPageInPackage(bytes, false));
  }
  return {
    [`${name}Ms`]: median(inEngine),
    [`${name}ToPackageRatio`]: median(inEngine) / median(inPackage),
    [`${name}ToPackageWithoutPageListRatio`]: median(inEngine) / median(withoutList),
  };
}

async function thousandPagesListed(engine: EngineThread): Promise<number> {
  const { docId } = await engine.open(numberedPages(1000));
  return medianOf(RUNS, () => timed(() => engine.call('example.rotate', { docId, pageId: 1 })));
}

/** How long sixteen tiles take beside the whole page at the same scale. */
async function tilesToWholePage(engine: EngineThread): Promise<number> {
  const squares = Array.from({ length: 20_000 }, (_, index) => `${(index * 37) % 500} ${(index * 91) % 503} 6 6 re f\n`);
  const { docId } = await engine.open(pdfOfPages([{ size: [512, 512], content: squares.join('') }]));
  const args = { docId, pageId: 1, scale: 4, cache: false };
  const whole = await medianOf(3, () => timed(() => engine.call('core.render', args)));
  const tiles = await timed(async () => {
    for (let tile = 0; tile < 16; tile++) {
      const [x, y] = [(tile % 4) * 128, (tile >> 2) * 128];
      await engine.call('core.render', { ...args, rect: [x, y, x + 128, y + 128] });
    }
  });
  return tiles / whole;
}

async function longSession(engine: EngineThread): Promise<Figures> {
  const { docId, pageCount } = await engine.open(textPages(20));
  const heap = async () => (await engine.call('core.memory', { docId })).engineHeapBytes!;
  const edit = (pageId: number) => engine.call('example.rotate', { docId, pageId });
  const draw = (pageId: number) => engine.call('core.render', { docId, pageId, scale: 0.5 });
  const undo = () => engine.call('core.undo', { docId });
  const save = () => engine.call('core.save', { docId });

  let undoStepsHeld = 0;
  for (let result = await edit(1); !result.historyDropped; result = await edit(1)) undoStepsHeld = result.journal.steps.length;
  const before = await heap();
  const mix = [edit, draw, edit, draw, undo, edit, draw, edit, undo, save];
  for (let call = 0; call < MIXED_CALLS; call++) await mix[call % mix.length]!(1 + (Math.floor(call / 7) % pageCount));
  return { undoStepsHeld, heapBytes: before, heapAfterMixedCallsRatio: (await heap()) / before };
}

export default async function measure(): Promise<Figures> {
  await compileMuPDFInNode();
  return {
    workerReadyMs: await medianOf(RUNS, workerReady),
    ...(await firstPage('firstOf10Pages', textPages(10))),
    ...(await firstPage('firstOf100Pages', textPages(100))),
    ...(await firstPage('firstOf1000Pages', textPages(1000))),
    thousandPagesListedMs: await withEngine(thousandPagesListed),
    sixteenTilesToWholePageRatio: await withEngine(tilesToWholePage),
    ...(await withEngine(longSession)),
  };
}
