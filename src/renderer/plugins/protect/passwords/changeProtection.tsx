// Adding and removing a password. Both only leave a decision for the document's save, and start that.
import type { EncryptionDecision } from '../../../../shared/documents';
import type { PluginContext } from '../../../host/types';
import { openDialog } from '../../../kit/dialogs/openDialog';
import { actions, saveProtection } from '../../../state/sharedObjects';
import { tabFor } from '../../../state/store';
import { AddPasswordForm } from './AddPasswordForm';

export async function addPassword(context: PluginContext, docId: string): Promise<void> {
  if (!(await ensureOwner(context, docId))) return;
  const decision = await openDialog<EncryptionDecision>('Add password', close => <AddPasswordForm close={close} />, {
    wide: true,
  });
  if (decision && (await saveWith(context, docId, decision))) {
    // The name that it has now: Save As may have given it another, and left the first file as it was.
    context.ui.toast(`Password added. ${tabFor(docId)?.file.name} is now encrypted.`);
  }
}

export async function removePassword(context: PluginContext, docId: string): Promise<void> {
  const { engine, ui } = context;
  const { encrypted } = await engine.call('security.status', { docId });
  // Only its tab knows that a restored document was protected.
  const hasPassword = encrypted || tabFor(docId)?.info.encrypted || saveProtection.get(docId)?.mode === 'set';
  if (!hasPassword) return ui.toast('This document has no password.');
  if (!(await ensureOwner(context, docId))) return;
  if (!(await ui.confirm('Remove the password and save? Anyone with the file will be able to open and change it.'))) return;
  if (await saveWith(context, docId, { mode: 'remove' })) ui.toast('Password removed. The saved file opens without a password.');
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

/** Whether the file was written with the decision. If not, the document keeps the one that it had. */
async function saveWith({ documents }: PluginContext, docId: string, decision: EncryptionDecision): Promise<boolean> {
  // The window saves the tab in front, and a file that was opened meanwhile is that now.
  if (documents.active()?.docId !== docId) throw new Error('Another document has come to the front. Nothing was saved.');
  const before = saveProtection.get(docId);
  saveProtection.set(docId, decision);
  let isSaved = false;
  try {
    isSaved = (await actions.save?.()) === true;
    return isSaved;
  } finally {
    if (!isSaved && before) saveProtection.set(docId, before);
    else if (!isSaved) saveProtection.delete(docId);
  }
}
