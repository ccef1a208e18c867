// What a protected document's saved file is to be protected with.
import type { EncryptionDecision } from '../../../shared/documents';
import {
  hasCode,
  OWNER_PASSWORD_INCORRECT,
  OWNER_PASSWORD_REQUIRED,
  USER_PASSWORD_INCORRECT,
  USER_PASSWORD_REQUIRED,
} from '../../../shared/errorCodes';
import { host } from '../../state/host';
import { toast } from '../../state/ui';
import { encryptionChoice } from '../questions';

const PROMPTS = {
  keep: { user: 'Current password for opening the document', owner: 'Current owner password' },
  set: { user: 'New password for opening the saved copy', owner: 'New owner password' },
};

const REFUSALS = {
  [USER_PASSWORD_REQUIRED]: 'The password for opening the document is needed. Nothing was saved.',
  [USER_PASSWORD_INCORRECT]: 'The password for opening the document is incorrect. Nothing was saved.',
  [OWNER_PASSWORD_REQUIRED]: 'The owner password is needed. Nothing was saved.',
  [OWNER_PASSWORD_INCORRECT]: 'The owner password is incorrect. Nothing was saved.',
};

/** Null when the user gives up. */
export async function askProtection(restored: boolean): Promise<EncryptionDecision | null> {
  const mode = await encryptionChoice(restored);
  if (mode === null) return null;
  if (mode === 'remove') return { mode };

  const userPassword = await host.ctx.ui.prompt(PROMPTS[mode].user);
  if (userPassword === null) return null;
  const ownerPassword = await host.ctx.ui.prompt(PROMPTS[mode].owner, mode === 'set' ? userPassword : '');
  if (ownerPassword === '') toast('Enter an owner password or cancel the save.');
  return ownerPassword ? { mode, userPassword, ownerPassword } : null;
}

/** The engine refuses passwords with bare codes. Any other failure is answered as it is. */
export function inPlainWords(error: unknown): unknown {
  const sentence = Object.entries(REFUSALS).find(([code]) => hasCode(error, code))?.[1];
  return sentence ? new Error(sentence, { cause: error }) : error;
}
