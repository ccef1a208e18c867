// What comes before saving, closing and printing.
import { changesEnded } from '../state/engine';
import { host } from '../state/host';
import { settleEdits } from '../state/pendingEdits';

/** Waits until the document holds all that the user has done to it. False when an editor could not hand its text over. */
export async function settleDocument(docId: string): Promise<boolean> {
  if (!(await settleEdits(docId))) return false;
  await host.whenRecorded();
  await changesEnded(docId);
  return true;
}
