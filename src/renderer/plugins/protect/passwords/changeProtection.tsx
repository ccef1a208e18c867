// Adding and removing a password. Both only leave a decision for the document's save, and start that.
import type { EncryptionDecision } from '../../../../shared/documents';
import { unappliedMarksText } from '../../../../shared/plural';
import type { PluginContext } from '../../../host/types';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { errorText } from '../../../kit/errorText';
import { saveProtection } from '../../../state/saveProtection';
import { actions } from '../../../state/windowHooks';
import { tabFor } from '../../../state/store';
import { AddPasswordForm } from './AddPasswordForm';

// Without these, the next save would seem to do what was asked for here.
const NOT_ADDED = 'The password was not added. To protect the file, choose "Add password" again.';
const NOT_REMOVED = 'The password was not removed.';

export async function addPassword(context: PluginContext, docId: string): Promise<void> {
  if (!(await ensureOwner(context, docId))) return;
  const decision = await openDialog<EncryptionDecision>('Add password', close => <AddPasswordForm close={close} />, {
    wide: true,
  });
  if (!decision) return;
  // The name that it has now: Save As may have given it another, and left the first file as it was.
  const added = () => `Password added. ${tabFor(docId)?.file.name} is now encrypted.`;
  await saveWith(context, docId, decision, added, NOT_ADDED);
}

export async function removePassword(context: PluginContext, docId: string): Promise<void> {
  const { engine, ui } = context;
  const { encrypted } = await engine.call('security.status', { docId });
  // Only its tab knows that a restored document was protected.
  const hasPassword = encrypted || tabFor(docId)?.info.encrypted || saveProtection.get(docId)?.mode === 'set';
  if (!hasPassword) return ui.toast('This document has no password.');
  if (!(await ensureOwner(context, docId))) return;
  if (!(await ui.confirm('Remove the password and save? Anyone with the file will be able to open and change it.'))) return;
  const removed = () => 'Password removed. The saved file opens without a password.';
  await saveWith(context, docId, { mode: 'remove' }, removed, NOT_REMOVED);
}

/** Whether the user may change the document's protection. */
async function ensureOwner({ engine, ui }: PluginContext, docId: string): Promise<boolean> {
  if ((await engine.call('security.status', { docId })).canChangeProtection) return true;
  const password = await ui.prompt('Enter the permissions password to change protection');
  if (password === null) return false;
  const isOwner = await engine.call('security.checkOwnerPassword', { docId, password });
  if (!isOwner) ui.toast('That is not the permissions password for this document.');
  return isOwner;
}

/** A document whose file was not written with the decision keeps the one that it had, and the user is told so. */
async function saveWith(
  { documents, engine, ui }: PluginContext,
  docId: string,
  decision: EncryptionDecision,
  doneText: () => string,
  undoneText: string,
): Promise<void> {
  // The window saves the tab in front, and a file that was opened meanwhile is that now.
  if (documents.active()?.docId !== docId) throw new Error('Another document has come to the front. Nothing was saved.');
  const before = saveProtection.get(docId);
  saveProtection.set(docId, decision);
  let isSaved = false;
  try {
    isSaved = (await actions.save?.()) === true;
  } catch (error) {
    throw new Error(`${errorText(error)} ${undoneText}`, { cause: error });
  } finally {
    if (!isSaved && before) saveProtection.set(docId, before);
    else if (!isSaved) saveProtection.delete(docId);
  }
  if (!isSaved) return ui.toast(undoneText);
  // This takes the place of what the save has answered, which had told of them.
  const marks = await engine.call('redact.marks', { docId }).catch(() => []);
  ui.toast(marks.length ? `${doneText()} ${unappliedMarksText(marks.length)}` : doneText());
}
