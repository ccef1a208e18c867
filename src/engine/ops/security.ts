// Operations on a document's protection.
import { pToPermissions } from '../../shared/permissions';
import type { HandlerOf, OperationTable } from '../document/operations';

const status: HandlerOf<'security.status'> = (context, { docId }) => {
  const { encryptedOriginal, originalEncryptionMethod, originalPermissions, openingPasswordRole, knownOwnerPassword } =
    context.get(docId);
  return {
    encrypted: encryptedOriginal,
    method: originalEncryptionMethod ?? null,
    permissions: pToPermissions(originalPermissions),
    openedWith: openingPasswordRole ?? null,
    canChangeProtection: !encryptedOriginal || openingPasswordRole === 'owner' || knownOwnerPassword !== undefined,
  };
};

export const namespace = 'security';
export const ops: Partial<OperationTable<typeof namespace>> = { 'security.status': status };
