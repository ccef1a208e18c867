// The reader's own check: draw, read, change, undo, save, open again.
import { deepStrictEqual } from 'node:assert';
import { verifyPdf } from '../../../src/main/files/writing/verifyPdf';
import type { DocumentInfo, EncryptionDecision } from '../../../src/shared/documents';
import { hasCode, NOT_SHOWN } from '../../../src/shared/errorCodes';
import type { EngineThread } from '../../support/engineThread';
import type { CorpusFile } from '../frame/corpusFiles';
import type { FileTrial } from '../frame/FileTrial';
import { JudgedFile } from '../frame/JudgedFile';
import { checkReadingLeftNoTrace, checkSamePictures, LONGEST_SIDE } from './noTrace';
import { compareInOtherReaders } from './otherReaders';
import { editInPanels, panelContents } from './panelEdits';

/**
 * Puts one opened document through a full round trip, then compares the saved file in other
 * readers when the name ends in .pdf. The order matters. Page texts are taken first as the measure
 * for the saved file, and the check that reading left no trace must run before the first change. A
 * rotation is then undone, but the panel edits stay in the document, so they are part of what is
 * saved. The saved bytes are verified, reopened beside the document that is still open, and judged
 * against the original file.
 */
export async function checkSaving(trial: FileTrial): Promise<void> {
  await trial.attempt('read, change, undo, save and reopen', () => roundTrip(trial));
  if (/\.pdf$/i.test(trial.file.name)) await trial.attempt('compare in other readers', () => compareInOtherReaders(trial));
}

async function roundTrip(trial: FileTrial): Promise<void> {
  const { engine, file, info: opened } = trial;
  const { docId, pageCount, pages } = opened;
  // Later calls address a page by its id alone. Three pages with the ids 4, 4 and 7 make a set of
  // two, which is less than three and fails.
  if (new Set(pages.map(page => page.id)).size < pageCount) throw new Error('Two pages have the same id.');

  const texts = await engine.pageTexts(docId);
  await drawAndRead(engine, opened);
  await checkReadingLeftNoTrace(engine, opened, file);
  await changeAndUndo(engine, opened);
  await editInPanels(engine, opened);

  const encryption = decisionFor(file, opened);
  const saved = new Uint8Array((await engine.call('core.save', { docId, encryption })).bytes);
  // Works on a copy, so that nothing done to its buffer can reach `saved`, which is reopened and
  // written to disk below.
  await verifyPdf(saved.slice(), pageCount, file.password);
  await compareReopened(engine, saved, file, texts, docId);
  await new JudgedFile(await trial.write(saved), pages, file.password).assertNoWorseThan(trial.original);
}

/** Undo must give back the whole file, byte for byte, and what only reads must leave no trace in between. */
async function changeAndUndo(engine: EngineThread, opened: DocumentInfo): Promise<void> {
  const { docId, pages, dirty } = opened;
  const snapshot = async () => Buffer.from((await engine.call('core.snapshot', { docId })).bytes);
  // The first change adds fonts that no page uses, which shifts the bytes of a snapshot. An empty one does so, too.
  await engine.call('core.beginTransaction', { docId, label: 'Nothing' });
  await engine.call('core.endTransaction', { docId });
  // Taken after the empty transaction, so that the only difference undo has to take back is the
  // rotation.
  const before = await snapshot();

  await engine.call('example.rotate', { docId, pageId: pages[0]!.id });
  await drawAndRead(engine, opened);
  const undone = await engine.call('core.undo', { docId });
  // The undone step is still listed, so exactly one is expected: the rotation. The empty
  // transaction must not have added one.
  if (undone.journal.steps.length !== 1) throw new Error(`One change made these steps: ${undone.journal.steps.join(', ')}`);
  if (undone.dirty !== dirty || !before.equals(await snapshot())) throw new Error('Undo did not give the document back.');
}

async function drawAndRead(engine: EngineThread, { docId, pages, outline }: DocumentInfo): Promise<void> {
  for (const { id: pageId, width, height } of pages) {
    // Shrinks large pages but enlarges none: 1000 by 250 gives 500 / 1000 = 0.5, while 300 by 200
    // stays at 1.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
    await engine.call('core.render', { docId, pageId, scale, cache: false }).catch((error: unknown) => {
      if (!hasCode(error, NOT_SHOWN)) throw error;
    });
    await engine.call('core.getLinks', { docId, pageId });
  }
  await engine.call('core.search', { docId, query: 'the' });
  if (outline.length) await engine.call('core.getOutline', { docId });
}

function decisionFor({ password, ownerPassword }: CorpusFile, { encrypted }: DocumentInfo): EncryptionDecision | undefined {
  if (!encrypted) return undefined;
  // Encryption can be kept only when the owner password is known, because the decision has to
  // carry it. Otherwise the file is saved without encryption.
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
  if (pageCount !== texts.length) throw new Error(`${pageCount} of ${texts.length} pages are in the saved file.`);
  // The page counts must agree before this, as only pages of the reopened file are looked through.
  // The result is -1 when all texts match; an index of 2 is reported as page 3.
  const different = (await engine.pageTexts(docId)).findIndex((text, index) => text !== texts[index]);
  if (different >= 0) throw new Error(`Page ${different + 1} has another text in the saved file.`);
  await checkSamePictures(engine, originalId, docId);
  // Read from the open document now and not before the edits, since the saved file must show the
  // edited panels.
  const inPanels = await panelContents(engine, originalId);
  deepStrictEqual(await panelContents(engine, docId), inPanels, 'The panels show other things in the saved file.');
}
