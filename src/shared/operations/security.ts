// Arguments and results of the operations on a document's protection.
import type { EncryptionMethod, OpResult } from '../documents';
import type { Permissions } from '../permissions';
import type { SanitizeCounts, SanitizeOptions } from '../sanitizeKinds';
import type { OnDocument, OnPage } from './core';

/** Of the file as it was opened, or as it was last saved. */
export interface SecurityStatus {
  encrypted: boolean;
  method: EncryptionMethod | null;
  permissions: Permissions;
  openedWith: 'user' | 'owner' | null;
  /** Protected all the same: only what others may do with it is restricted. */
  opensWithoutPassword: boolean;
  canChangeProtection: boolean;
}

export type SanitizeResult = { counts: SanitizeCounts } & ({ changed: false } | ({ changed: true } & OpResult));

export interface SecurityOperations {
  'security.status'(args: OnDocument): SecurityStatus;
  /** The right one is known from then on. */
  'security.checkOwnerPassword'(args: OnDocument & { password: string }): boolean;
  /** Counts what `security.sanitize` would remove. */
  'security.sanitizeScan'(args: OnDocument & { options: SanitizeOptions }): SanitizeCounts;
  /** What lies under white boxes and pictures of a page, line by line. Sanitising leaves it. */
  'security.coveredText'(args: OnPage): string[];
  'security.sanitize'(args: OnDocument & { options: SanitizeOptions }): SanitizeResult;
}
