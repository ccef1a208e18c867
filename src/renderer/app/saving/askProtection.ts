// What a protected document's saved file is to be protected with.
import type { EncryptionDecision } from '../../../shared/documents';
import {
  hasCode,
  OWNER_PASSWORD_INCORRECT,
  OWNER_PASSWORD_REQUIRED,
  USER_PASSWORD_INCORRECT,
  USER_PASSWORD_REQUIRED,
} from '../../../shared/errorCodes';
import { engine } from '../../state/engine';
import { host } from '../../state/host';
import { toast } from '../../state/ui';
import { encryptionChoice, RESTORED, RESTRICTED } from '../questions';

const CURRENT = { user: 'Current password for opening the document', owner: 'Current owner password' };
const NEW = { user: 'New password for opening the saved copy', owner: 'New owner password' };
const REPEATED = { user: 'Repeat the new password for opening the saved copy', owner: 'Repeat the new owner password' };

const REFUSALS = {
  [USER_PASSWORD_REQUIRED]: 'The password for opening the document is needed. Nothing was saved.',
  [USER_PASSWORD_INCORRECT]: 'The password for opening the document is incorrect. Nothing was saved.',
  [OWNER_PASSWORD_REQUIRED]: 'The owner password is needed. Nothing was saved.',
  [OWNER_PASSWORD_INCORRECT]: 'The owner password is incorrect. Nothing was saved.',
};

/** Null when the user gives up. */
export async function askProtection(docId: string, restored: boolean): Promise<EncryptionDecision | null> {
  const { opensWithoutPassword } = await engine.call('security.status', { docId });
  const mode = await encryptionChoice(restored ? RESTORED : opensWithoutPassword ? RESTRICTED : undefined);
  if (mode === null) return null;
  if (mode === 'remove') return { mode };

  const ask = mode === 'set' ? askNew : askCurrent;
  const userPassword = mode === 'keep' && opensWithoutPassword ? '' : await ask('user', '');
  if (userPassword === null) return null;
  if (mode === 'keep' && (await engine.call('security.checkOwnerPassword', { docId, password: userPassword })))
    return { mode, userPassword, ownerPassword: userPassword };
  const ownerPassword = await ask('owner', userPassword);
  if (ownerPassword === '') toast('Enter an owner password or cancel the save.');
  return ownerPassword ? { mode, userPassword, ownerPassword } : null;
}

function askCurrent(whose: keyof typeof CURRENT): Promise<string | null> {
  return host.ctx.ui.prompt(CURRENT[whose]);
}

/** Asks twice, since nobody could open the file again after a slip. What stays as `offered` has been given twice before. */
async function askNew(whose: keyof typeof NEW, offered: string): Promise<string | null> {
  for (;;) {
    const password = await host.ctx.ui.prompt(NEW[whose], offered);
    if (!password || password === offered) return password;
    const repeated = await host.ctx.ui.prompt(REPEATED[whose]);
    if (repeated === null || repeated === password) return repeated;
    toast('The passwords do not match. Enter them again.');
  }
}

/** The engine refuses passwords with bare codes. Any other failure is answered as it is. */
export function inPlainWords(error: unknown): unknown {
  const sentence = Object.entries(REFUSALS).find(([code]) => hasCode(error, code))?.[1];
  return sentence ? new Error(sentence, { cause: error }) : error;
}
