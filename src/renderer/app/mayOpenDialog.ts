// When a dialog opens that is about the document in front, and doesn't name it.
import { openDialogs } from '../kit/dialogs/Dialog';
import { queueOf } from '../state/engine';
import { useApp } from '../state/store';
import { isTextField } from '../text-menu/textEntries';
import { signsOfWork } from './typing';

/**
 * Once all is done that was asked of the document before. False when text was refused, or when the person has gone on meanwhile: the
 * dialog would be about the document that they see by then, and take the keys from where they are writing.
 */
export async function mayOpenDialog(docId: string): Promise<boolean> {
  const queue = queueOf(docId);
  const [workBefore, fieldBefore] = [signsOfWork(), document.activeElement];
  const dialogsBefore = openDialogs(); // the palette also opens over them
  const ready = queue.ask(() => true);
  const hasToWait = queue.hasWaiting;
  if (!(await ready) || useApp.getState().activeId !== docId) return false;
  const { activeElement } = document;
  const isWriting = signsOfWork() > workBefore && activeElement !== fieldBefore && isTextField(activeElement);
  const isAnswering = openDialogs().some(dialog => !dialogsBefore.includes(dialog));
  return !hasToWait || !(isWriting || isAnswering);
}
