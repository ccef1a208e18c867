// Takes one file through an engine of its own: open, draw, read, change, undo, save, open again.
import { deepStrictEqual } from 'node:assert';
import { readFile } from 'node:fs/promises';
import { verifyPdf } from '../../src/main/files/verifyPdf';
import type { DocumentInfo, EncryptionDecision } from '../../src/shared/documents';
import { DAMAGED_FILE, hasCode, messageOf, NOT_SHOWN, PASSWORD_REQUIRED, UNSUPPORTED_FILE } from '../../src/shared/errorCodes';
import { startEngineThread, type EngineThread } from '../support/engineThread';
import type { CorpusFile } from './corpusFiles';
import { checkReadingLeftNoTrace, checkSamePictures } from './noTrace';
import { editInPanels, panelContents } from './panelEdits';
import { hasQpdf, worseInQpdf } from './qpdf';

/** "refused": the engine has said, in one of its own sentences, that it does not open the file. */
export type Verdict = 'ok' | 'refused' | 'FAILED' | 'LOST' | 'HUNG';
/**
 * The remarks are filled in for a failed file as well, with the error's message as the last one.
 */
export interface Outcome {
  verdict: Verdict;
  remarks: string[];
}

/** An engine that says nothing for so long counts as hung. */
const SILENCE_MS = 60_000;
const LONGEST_SIDE = 500;
/**
 * Only these count as a refusal, and only while opening. An error with another code, or one thrown
 * later, is a failure.
 */
const REFUSALS = [DAMAGED_FILE, UNSUPPORTED_FILE, PASSWORD_REQUIRED, 'This file is not a PDF.'];

/**
 * Gives the file its own engine and turns whatever `roundTrip` throws into a verdict, so one bad
 * file doesn't reject the call. Only a failure to start or to stop the engine gets through to the
 * caller.
 */
export async function tryFile(file: CorpusFile): Promise<Outcome> {
  const engine = await startEngineThread();
  const remarks: string[] = [];
  let hasHung = false;
  const stopWatching = onSilence(engine, () => {
    // Set before the engine is stopped, so that the error which ends the round trip is put down to
    // the silence.
    hasHung = true;
    void engine.stop();
  });
  try {
    return { verdict: await roundTrip(engine, file, remarks), remarks };
  } catch (error) {
    // Silence is asked about first, because stopping the engine is then our own doing and must not
    // be counted as a loss.
    const verdict = hasHung ? 'HUNG' : isLost(engine) ? 'LOST' : 'FAILED';
    // `roundTrip` pushes into this same array, so what it had noted before it threw is kept.
    return { verdict, remarks: [...remarks, messageOf(error)] };
  } finally {
    // The watch ends before the engine is stopped, so that it cannot act during the stop. After a
    // hang this is the second stop of the same engine.
    stopWatching();
    await engine.stop();
  }
}

/**
 * Answers "refused" only when opening fails with a known refusal. Every later fault is thrown, and
 * "ok" is reached only when all checks have passed.
 */
async function roundTrip(engine: EngineThread, file: CorpusFile, remarks: string[]): Promise<Verdict> {
  let opened: DocumentInfo;
  try {
    opened = await engine.open(await readFile(file.path), { password: file.password || undefined });
  } catch (error) {
    // A fatal message outweighs the error's code: the error is thrown on, and `tryFile` can report
    // the engine as lost instead of the file as refused.
    if (isLost(engine) || !REFUSALS.some(code => hasCode(error, code))) throw error;
    remarks.push(messageOf(error));
    return 'refused';
  }
  const { docId, pageCount } = opened;
  // Noted before the first check, so that a failed file also shows its page count and whether it
  // was repaired.
  remarks.push(
    pageCount === 1 ? '1 page' : `${pageCount} pages`,
    ...(opened.repaired ? ['repaired'] : []),
    ...(opened.notices ?? []),
  );
  if (new Set(opened.pages.map(page => page.id)).size < pageCount) throw new Error('Two pages have the same id.');

  // These texts are the measure for the reopened file, and their number is the page count it must
  // have.
  const texts = await engine.pageTexts(docId);
  await drawAndRead(engine, opened, remarks);
  // Has to come before the first change, since it holds the document against its file as it was
  // before any edit.
  await checkReadingLeftNoTrace(engine, opened, file);
  await changeAndUndo(engine, opened);
  await editInPanels(engine, opened);

  const encryption = decisionFor(file, opened);
  const saved = new Uint8Array((await engine.call('core.save', { docId, encryption })).bytes);
  await verifyPdf(saved, pageCount, file.password);
  await compareReopened(engine, saved, file, texts, docId);
  // Without qpdf this is false and the check is passed over. Otherwise the saved file is compared
  // with the source file, and only a complaint makes it fail.
  const complaint = hasQpdf && (await worseInQpdf(file.path, saved, file.password));
  if (complaint) throw new Error(`The saved file fares worse in qpdf: ${complaint}`);
  return 'ok';
}

/** Undo must give back the whole file, byte for byte, and what only reads must leave no trace in between. */
async function changeAndUndo(engine: EngineThread, opened: DocumentInfo): Promise<void> {
  const { docId, pages, dirty } = opened;
  const snapshot = async () => Buffer.from((await engine.call('core.snapshot', { docId })).bytes);
  // The first change adds fonts that no page uses, which shifts the bytes of a snapshot. An empty one does so, too.
  await engine.call('core.beginTransaction', { docId, label: 'Nothing' });
  await engine.call('core.endTransaction', { docId });
  const before = await snapshot();

  await engine.call('example.rotate', { docId, pageId: pages[0]!.id });
  // Gets an array that is thrown away, so that a page which cannot be shown is not remarked on a
  // second time.
  await drawAndRead(engine, opened, []);
  const undone = await engine.call('core.undo', { docId });
  if (undone.journal.steps.length !== 1) throw new Error(`One change made these steps: ${undone.journal.steps.join(', ')}`);
  // `dirty` is the state at opening, so undo must restore that mark as well as the bytes.
  if (undone.dirty !== dirty || !before.equals(await snapshot())) throw new Error('Undo did not give the document back.');
}

async function drawAndRead(engine: EngineThread, { docId, pages, outline }: DocumentInfo, remarks: string[]): Promise<void> {
  for (const { id: pageId, index, width, height } of pages) {
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
    // A page that cannot be shown is only noted, index 4 as "page 5 not shown", and its links are
    // still read. Any other error ends the round trip.
    await engine.call('core.render', { docId, pageId, scale, cache: false }).catch((error: unknown) => {
      if (!hasCode(error, NOT_SHOWN)) throw error;
      remarks.push(`page ${index + 1} not shown`);
    });
    await engine.call('core.getLinks', { docId, pageId });
  }
  await engine.call('core.search', { docId, query: 'the' });
  if (outline.length) await engine.call('core.getOutline', { docId });
}

/**
 * Answers undefined for a file that is not encrypted, so that the save gets no decision at all. An
 * encrypted one keeps its two passwords if the owner's is known, and loses its encryption if not.
 */
function decisionFor({ password, ownerPassword }: CorpusFile, { encrypted }: DocumentInfo): EncryptionDecision | undefined {
  if (!encrypted) return undefined;
  return ownerPassword === undefined ? { mode: 'remove' } : { mode: 'keep', userPassword: password, ownerPassword };
}

async function compareReopened(
  engine: EngineThread,
  saved: Uint8Array,
  { password }: CorpusFile,
  texts: string[],
  originalId: string,
): Promise<void> {
  const { docId, pageCount } = await engine.open(saved, { password });
  // Must come before the texts are compared: with pages missing at the end, the search below would
  // find no difference.
  if (pageCount !== texts.length) throw new Error(`${pageCount} of ${texts.length} pages are in the saved file.`);
  const different = (await engine.pageTexts(docId)).findIndex((text, index) => text !== texts[index]);
  if (different >= 0) throw new Error(`Page ${different + 1} has another text in the saved file.`);
  await checkSamePictures(engine, originalId, docId);
  // The original is still open and holds the panel edits, so both sides should show them.
  const inPanels = await panelContents(engine, originalId);
  deepStrictEqual(await panelContents(engine, docId), inPanels, 'The panels show other things in the saved file.');
}

function isLost(engine: EngineThread): boolean {
  return engine.messages.some(message => 'fatal' in message);
}

/** Answers the function that ends the watch. */
function onSilence(engine: EngineThread, act: () => void): () => void {
  let heard = 0;
  const timer = setInterval(() => {
    // Acts when a whole interval has brought no message while the engine was working. With 5
    // messages at one tick and 5 at the next it acts; with 6 it waits on. As silence is only
    // noticed at a tick, it may last almost two intervals. An idle engine is left alone, however
    // quiet it is.
    if (engine.isWorking && engine.messages.length === heard) act();
    heard = engine.messages.length;
  }, SILENCE_MS);
  return () => clearInterval(timer);
}
