// The protection that a document counts as having: the opened file's at first, later as last saved.
import type { PDFDocument, PDFObject } from 'mupdf';
import type { EncryptionDecision, EncryptionMethod } from '../../shared/documents';
import { protectionWitness, witnessAnswer } from './witness';

export type PasswordRole = 'user' | 'owner';

export interface Protection {
  encryptedOriginal: boolean;
  /** None also for a protection that the engine cannot write again. */
  originalEncryptionMethod?: EncryptionMethod;
  /** The /P number. */
  originalPermissions?: number;
  openingPassword?: string;
  openingPasswordRole?: PasswordRole;
  knownUserPassword?: string;
  knownOwnerPassword?: string;
  /** A one-page file with the same protection, on which passwords are tested: a wrong one can ruin an open document. */
  protectionWitness?: Uint8Array;
}

/** The bits of MuPDF's answer to a password: it is the one for opening; it grants the owner's rights. */
export const USER_RIGHTS = 2;
export const OWNER_RIGHTS = 4;
export const ALL_PERMISSIONS = -4;

export function isEncrypted(pdf: PDFDocument): boolean {
  const method = pdf.getMetaData('encryption');
  return Boolean(method) && method !== 'None';
}

export function readProtection(pdf: PDFDocument, openingPassword?: string, openingPasswordRole?: PasswordRole): Protection {
  if (!isEncrypted(pdf)) return { encryptedOriginal: false };
  const dictionary = pdf.getTrailer().get('Encrypt');
  return {
    encryptedOriginal: true,
    originalEncryptionMethod: methodOf(dictionary),
    originalPermissions: permissionsOf(dictionary),
    openingPassword,
    openingPasswordRole,
    // Without a question for one, the file has none.
    knownUserPassword: openingPasswordRole === undefined ? '' : openingPasswordRole === 'user' ? openingPassword : undefined,
    knownOwnerPassword: openingPasswordRole === 'owner' ? openingPassword : undefined,
    protectionWitness: protectionWitness(pdf),
  };
}

export function isOwnerPassword({ protectionWitness: witness, knownOwnerPassword }: Protection, password: string): boolean {
  const answer = witnessAnswer(witness, password);
  return answer === undefined ? password === knownOwnerPassword : (answer & OWNER_RIGHTS) !== 0;
}

/** Once a save with this decision has reached the user's file. */
export function adoptDecision(
  protection: Protection,
  { mode, userPassword, ownerPassword, permissions }: EncryptionDecision,
): void {
  if (mode === 'keep') {
    protection.knownUserPassword = userPassword ?? protection.knownUserPassword;
    protection.knownOwnerPassword = ownerPassword ?? protection.knownOwnerPassword;
    return;
  }
  const isSet = mode === 'set';
  protection.encryptedOriginal = isSet;
  protection.originalEncryptionMethod = isSet ? 'aes-256' : undefined;
  protection.originalPermissions = isSet ? (permissions ?? protection.originalPermissions ?? ALL_PERMISSIONS) : undefined;
  protection.knownUserPassword = isSet ? (userPassword ?? '') : undefined;
  protection.knownOwnerPassword = isSet ? (ownerPassword ?? '') : undefined;
  protection.protectionWitness = undefined;
}

function methodOf(dictionary: PDFObject): EncryptionMethod | undefined {
  switch (dictionary.get('V').asNumber()) {
    case 5:
      return 'aes-256';
    case 4:
      return dictionary.get('CF', 'StdCF', 'CFM').asName() === 'AESV2' ? 'aes-128' : 'rc4-128';
    case 2:
      return dictionary.get('Length').asNumber() > 40 ? 'rc4-128' : 'rc4-40';
    case 1:
      return 'rc4-40';
    default:
      return undefined;
  }
}

/** Read as text and made signed: some files write the number unsigned, and `asNumber` would round the rights out of it. */
function permissionsOf(dictionary: PDFObject): number | undefined {
  const permissions = dictionary.get('P').resolve();
  return permissions.isNumber() ? Number(permissions.toString()) | 0 : undefined;
}
