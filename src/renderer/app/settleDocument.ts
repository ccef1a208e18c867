// What comes before saving, closing and printing.
import { commandsEnded } from '../state/commandsUnderWay';
import { changesEnded } from '../state/engine';
import { host } from '../state/host';
import { saveEdits, settleEdits } from '../state/pendingEdits';

/** Waits until the document holds all that the user has done to it. False when an editor could not hand its text over. */
export async function settleDocument(docId: string): Promise<boolean> {
  await commandsEnded(docId);
  return settleForStep(docId);
}

/** As `settleDocument`, for a step of a command, which can't wait for itself. */
export async function settleForStep(docId: string): Promise<boolean> {
  return (await settleEdits(docId)) && changesArrived(docId);
}

/** For a step that only changes the document: the engine takes changes in the order in which they are sent, Undo among them. */
export async function settleForChange(docId: string): Promise<boolean> {
  if (!(await settleEdits(docId))) return false;
  await host.whenRecorded();
  return true;
}

/** As `settleDocument`, for what only reads the document, such as saving: editors stay open, and the user can type on. */
export async function settleForReading(docId: string): Promise<boolean> {
  await commandsEnded(docId);
  return (await saveEdits(docId)) && changesArrived(docId);
}

async function changesArrived(docId: string): Promise<true> {
  await host.whenRecorded();
  await changesEnded(docId);
  return true;
}
