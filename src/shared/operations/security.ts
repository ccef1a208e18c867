// Arguments and results of the operations on a document's protection.
import type { EncryptionMethod } from '../documents';
import type { Permissions } from '../permissions';
import type { OnDocument } from './core';

/** Of the file as it was opened, or as it was last saved. */
export interface SecurityStatus {
  encrypted: boolean;
  method: EncryptionMethod | null;
  permissions: Permissions;
  openedWith: 'user' | 'owner' | null;
  canChangeProtection: boolean;
}

export interface SecurityOperations {
  'security.status'(args: OnDocument): SecurityStatus;
}
