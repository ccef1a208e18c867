// Starts the undo history afresh by replacing the document with a saved and reopened copy.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { save } from '../../mupdf/saving/save';
import { openPdf } from '../../mupdf/saving/wholeFiles';
import { HISTORY_STEPS } from '../../shared/limits';
import { isDirty, journalOf } from './journal';
import { layerVisibility, setLayerVisibility } from './layerVisibility';
import { assignPageIds, listPages } from './pageIdentity';
import { forgetPageContent, newStateId, type DocumentRecord } from './record';

/** A try costs a whole save, so one that has failed is not repeated after every change. */
export const CHANGES_BETWEEN_TRIES = 25;

/** Objects keep their numbers, by which the window knows annotations and fields. A failure leaves the record untouched. */
export function checkpoint(record: DocumentRecord): void {
  const wasClean = !isDirty(record);
  const before = record.stateIds[journalOf(record).position];
  const pageIds = listPages(record).map(page => page.id);
  const copy = reopen(record.pdf);
  setLayerVisibility(copy, layerVisibility(record.pdf));

  forgetPageContent(record);
  record.pdf.destroy();
  record.pdf = copy;
  record.unread = 0;
  record.knownRepaired = false;
  record.baseObjects = undefined;
  assignPageIds(record, pageIds);

  const stateId = newStateId();
  record.stateIds = [stateId];
  // The file of an earlier revision may still be on its way to the disk.
  for (const [revision, id] of record.stateIdByRevision) if (id === before) record.stateIdByRevision.set(revision, stateId);
  record.alteredBySteps = [];
  if (wasClean) record.savedStateId = stateId;
  record.droppedHistory = true;
}

/** After a change. That change has been made whatever happens here, so a failure only keeps the history a while longer. */
export function checkpointIfDue(record: DocumentRecord, memoryIsShort: boolean, makeCheckpoint: () => void): void {
  if (record.checkpointPause > 0) {
    record.checkpointPause--;
  } else if (memoryIsShort || journalOf(record).steps.length > HISTORY_STEPS) {
    const before = record.pdf;
    attempt(makeCheckpoint);
    if (record.pdf === before) record.checkpointPause = CHANGES_BETWEEN_TRIES;
  }
}

function reopen(pdf: PDFDocument): PDFDocument {
  const opened = openPdf(save(pdf));
  const copy = opened.asPDF();
  if (copy && attempt(() => copy.countPages()) === pdf.countPages() && !copy.wasRepaired()) {
    copy.disableJS();
    return copy;
  }
  opened.destroy();
  throw new Error('History checkpoint failed verification.');
}
