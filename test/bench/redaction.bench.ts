// How long finding and redacting take, and what redacted scans cost.
import { destroyAfter } from '../../src/mupdf/destroyAfter';
import { heapBytes } from '../../src/mupdf/library';
import type { RedactionOptions } from '../../src/shared/operations/redact';
import type { Rect } from '../../src/shared/pageSpaces';
import { openPdf } from '../support/fixtures/contentFixture';
import { book } from '../support/fixtures/pdfFile';
import { scannedPages } from '../support/fixtures/scannedPages';
import { startTestEngine, type TestEngine } from '../support/testEngine';
import { medianOf, timed, type Figures } from './measure';

/**
 * Times finding and applying redactions through the engine, on pages of text and then on scanned
 * pages, and sets them against a plain search and against the PDF library alone. Documents are
 * opened and marked outside the timing. For text, each applying is undone, so that one marked
 * document serves several runs; for scans it is applied once and kept, because the heap and the
 * saved file are read from the result.
 */
const OPTIONS: RedactionOptions = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const AREA: Rect<'shown'> = [100, 200, 300, 240];
const MARKED_PAGES = 100;

async function openMarked(engine: TestEngine, file: Uint8Array, markedPages: number): Promise<string> {
  const { docId, pages } = await engine.open(file, { readWhole: true });
  for (const { id: pageId } of pages.slice(0, markedPages))
    await engine.call('redact.markAreas', { docId, pageId, rects: [AREA] });
  return docId;
}

async function applyingMs(engine: TestEngine, docId: string): Promise<number> {
  const ms = await timed(() => engine.call('redact.apply', { docId, options: OPTIONS }));
  // The undo brings the marks back. Without it the next run would have nothing to apply, and the
  // median would mix full runs with empty ones.
  await engine.call('core.undo', { docId });
  return ms;
}

/** The PDF library's own redaction of the same marks. */
async function libraryMs(engine: TestEngine, docId: string): Promise<number> {
  // The document is saved with its marks still on it, so this must follow an undone applying. The
  // library then works on a copy of its own, and the engine's document stays as it was.
  const pdf = openPdf(new Uint8Array((await engine.call('core.save', { docId })).bytes));
  const indexes = [...Array(MARKED_PAGES).keys()];
  const ms = await timed(() => indexes.forEach(index => destroyAfter(pdf.loadPage(index), page => page.applyRedactions())));
  pdf.destroy();
  return ms;
}

async function measureText(engine: TestEngine): Promise<Figures> {
  const docId = await openMarked(engine, book(1000), 1);
  // The same query goes to the search and to the finding, so their ratio shows what finding adds:
  // 300 ms beside 200 ms gives 1.5.
  const query = 'page 777';
  const searchMs = await medianOf(3, () => timed(() => engine.call('core.search', { docId, query })));
  const findMs = await medianOf(3, () => timed(() => engine.call('redact.find', { docId, spec: { kind: 'literal', query } })));
  const hundred = await openMarked(engine, book(MARKED_PAGES), MARKED_PAGES);
  const hundredMs = await medianOf(3, () => applyingMs(engine, hundred));
  return {
    findBesideSearchRatio: findMs / searchMs,
    oneMarkIn1000PagesMs: await medianOf(3, () => applyingMs(engine, docId)),
    textPages100Ms: hundredMs,
    textPages100BesideLibraryRatio: hundredMs / (await medianOf(3, () => libraryMs(engine, hundred))),
  };
}

async function measureScans(engine: TestEngine): Promise<Figures> {
  const file = await scannedPages(MARKED_PAGES, 300);
  const docId = await openMarked(engine, file, MARKED_PAGES);
  // Timed directly and not through applyingMs, whose undo would take away the redacted scans
  // before they are saved.
  const ms = await timed(() => engine.call('redact.apply', { docId, options: OPTIONS }));
  // Read before the save, so that the memory for writing the file isn't counted.
  const heap = heapBytes();
  const { bytes } = await engine.call('core.save', { docId });
  return { scanPageMs: ms / MARKED_PAGES, scansHeapBytes: heap, scansFileRatio: bytes.byteLength / file.length };
}

export default async function measure(): Promise<Figures> {
  const engine = await startTestEngine();
  return { ...(await measureText(engine)), ...(await measureScans(engine)) };
}
