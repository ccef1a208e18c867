// What comes before saving, closing and printing.
import { changesEnded } from '../state/engine';
import { host } from '../state/host';
import { saveEdits, settleEdits } from '../state/pendingEdits';

/** Waits until the document holds all that the user has done to it. False when an editor could not hand its text over. */
export async function settleDocument(docId: string): Promise<boolean> {
  return (await settleEdits(docId)) && changesArrived(docId);
}

/** As `settleDocument`, for what only reads the document, such as saving: editors stay open, and the user can type on. */
export async function settleForReading(docId: string): Promise<boolean> {
  return (await saveEdits(docId)) && changesArrived(docId);
}

async function changesArrived(docId: string): Promise<true> {
  await host.whenRecorded();
  await changesEnded(docId);
  return true;
}
