// What is saved by keeping what was read of pages: a search after a change, a redaction after the search for it, and the editor.
import type { RedactionOptions } from '../../src/shared/operations/redact';
import { book } from '../support/fixtures/pdfFile';
import { startTestEngine, type TestEngine } from '../support/testEngine';
import { medianOf, timed, type Figures } from './measure';

/**
 * Times the same engine calls with and without earlier reading of the pages, and gives most
 * results as ratios to the slower or plainer case. One engine serves the whole run, while each
 * measurement opens a document of its own, so that nothing read for one document is counted for
 * another. Within a measurement the order of calls is the experiment: what was called before
 * decides what is already known when the clock starts.
 */
const OPTIONS: RedactionOptions = { blackBoxes: true, images: 'pixels', lineArt: 'covered', removeAnnotations: true };
const PAGES = 1000;
/** As many as there is room for. */
const SEARCHED_PAGES = 200;
/**
 * With 1000 pages the query is "page 500", and the run without a search marks its area on page 500
 * too.
 */
const SPEC = { kind: 'literal', query: `page ${PAGES / 2}` } as const;

async function correct(engine: TestEngine, docId: string, pageId: number, from: RegExp, to: string): Promise<void> {
  // The revision read here goes back as expectedRevision, so the paragraphs must be read anew
  // before each commit.
  const { revision, paragraphs } = await engine.call('text.paragraphs', { docId, pageId });
  const { id: paragraphId, text } = paragraphs.find(paragraph => from.test(paragraph.text))!;
  // The pattern has no g flag, so only its first match in the paragraph is replaced.
  const spans = [{ text: text.replace(from, to) }];
  await engine.call('text.commit', { docId, pageId, expectedRevision: revision, paragraphId, spans });
}

async function measureSearch(engine: TestEngine): Promise<Figures> {
  const { docId } = await engine.open(book(SEARCHED_PAGES), { readWhole: true });
  const search = () => timed(() => engine.call('core.search', { docId, query: 'page 77' }));
  const firstSearchMs = await search();
  await correct(engine, docId, 3, /e/, 'a');
  const afterCorrectionMs = await search();
  await engine.call('core.undo', { docId });
  // The third search runs while this object is built, after the undo. Both ratios divide by the
  // first search: 20 ms after 200 ms gives 0.1.
  return {
    firstSearchMs,
    searchAfterCorrectionRatio: afterCorrectionMs / firstSearchMs,
    searchAfterUndoRatio: (await search()) / firstSearchMs,
  };
}

async function applyingMs(engine: TestEngine, isAfterFinding: boolean): Promise<number> {
  const { docId } = await engine.open(book(PAGES), { readWhole: true });
  if (isAfterFinding) {
    const { hits } = await engine.call('redact.find', { docId, spec: SPEC });
    await engine.call('redact.markHits', { docId, hits });
  } else {
    await engine.call('redact.markAreas', { docId, pageId: PAGES / 2, rects: [[40, 40, 300, 100]] });
  }
  // Only the applying is timed; finding and marking are done by then.
  const ms = await timed(() => engine.call('redact.apply', { docId, options: OPTIONS }));
  await engine.call('core.close', { docId });
  return ms;
}

/** Three pages in view are read again after a correction on one of them, and a paragraph on the next is clicked. */
async function measureEditor(engine: TestEngine): Promise<Figures> {
  const { docId } = await engine.open(book(10), { readWhole: true });
  const readMs = async () => {
    for (const pageId of [4, 5, 6]) {
      await engine.call('text.paragraphs', { docId, pageId });
      await engine.call('objects.inspect', { docId, pageId });
    }
    const { paragraphs } = await engine.call('text.paragraphs', { docId, pageId: 5 });
    await engine.call('text.preview', { docId, pageId: 5, paragraphId: paragraphs[0]!.id });
  };
  // This first reading isn't timed. It comes before the corrections, so that each timed one
  // follows a change to page 4 alone.
  await readMs();
  return {
    editorAfterCorrectionMs: await medianOf(9, async () => {
      // /e/ doesn't match the é it leaves behind, so each round finds another e and makes a real
      // change.
      await correct(engine, docId, 4, /e/, 'é');
      return timed(readMs);
    }),
  };
}

export default async function measure(): Promise<Figures> {
  const engine = await startTestEngine();
  const alone = await applyingMs(engine, false);
  return {
    ...(await measureSearch(engine)),
    applyAloneMs: alone,
    applyAfterFindingRatio: (await applyingMs(engine, true)) / alone,
    ...(await measureEditor(engine)),
  };
}
