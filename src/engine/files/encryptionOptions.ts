// Turns the decision about a document's protection into MuPDF's write options.
import type { WriteOptions } from '../../mupdf/saving/wholeFiles';
import type { EncryptionDecision, EncryptionMethod } from '../../shared/documents';
import {
  OWNER_PASSWORD_INCORRECT,
  OWNER_PASSWORD_REQUIRED,
  USER_PASSWORD_INCORRECT,
  USER_PASSWORD_REQUIRED,
} from '../../shared/errorCodes';
import { CONTROL_CHARACTER, HAS_CONTROL_CHARACTER } from '../../shared/passwordProblem';
import { ALL_PERMISSIONS, isOwnerPassword, USER_RIGHTS, type Protection } from '../document/protection';
import { witnessAnswer } from '../document/witness';

interface Encryption {
  method: EncryptionMethod;
  userPassword: string;
  ownerPassword: string;
  permissions?: number;
}

export function encryptionOptions(protection: Protection, decision: EncryptionDecision | undefined): WriteOptions {
  if (!decision || decision.mode === 'remove') return {};
  const choose = decision.mode === 'keep' ? keptEncryption : newEncryption;
  const { method, userPassword, ownerPassword, permissions } = choose(protection, decision);
  if (CONTROL_CHARACTER.test(userPassword + ownerPassword)) throw new Error(HAS_CONTROL_CHARACTER);
  return {
    encrypt: method,
    'user-password': userPassword,
    // An empty owner password would open the file for everyone, whatever the user password is.
    'owner-password': ownerPassword || userPassword,
    ...(permissions !== undefined && { permissions }),
  };
}

function newEncryption(
  protection: Protection,
  { userPassword = '', ownerPassword = '', permissions }: EncryptionDecision,
): Encryption {
  return {
    method: 'aes-256',
    userPassword,
    ownerPassword,
    permissions: permissions ?? protection.originalPermissions ?? ALL_PERMISSIONS,
  };
}

function keptEncryption(protection: Protection, decision: EncryptionDecision): Encryption {
  const { originalEncryptionMethod: method, knownUserPassword, knownOwnerPassword, protectionWitness } = protection;
  if (!protection.encryptedOriginal) throw new Error('This document has no encryption to keep.');
  if (!method) throw new Error('The original encryption method is unsupported. Choose new protection or remove it.');

  const { userPassword = knownUserPassword, ownerPassword = knownOwnerPassword } = decision;
  if (userPassword === undefined) throw new Error(USER_PASSWORD_REQUIRED);
  if (ownerPassword === undefined) throw new Error(OWNER_PASSWORD_REQUIRED);

  const asUser = witnessAnswer(protectionWitness, userPassword);
  if (asUser === undefined ? userPassword !== knownUserPassword : !(asUser & USER_RIGHTS))
    throw new Error(USER_PASSWORD_INCORRECT);
  if (!isOwnerPassword(protection, ownerPassword)) throw new Error(OWNER_PASSWORD_INCORRECT);

  return { method, userPassword, ownerPassword, permissions: protection.originalPermissions };
}
