// Operations on a document's protection.
import { pToPermissions } from '../../shared/permissions';
import type { HandlerOf, OperationTable } from '../document/operations';
import { isOwnerPassword } from '../document/protection';
import { COVERED_LETTERS, coveredTexts } from '../redaction/coveredLetters';
import { sanitizeDocument } from '../redaction/sanitize/sanitizeDocument';
import { CONTENT_TEXT } from '../sight/shownText';

const status: HandlerOf<'security.status'> = (context, { docId }) => {
  const record = context.get(docId);
  const { encryptedOriginal, originalEncryptionMethod, originalPermissions, openingPasswordRole, knownOwnerPassword } = record;
  return {
    encrypted: encryptedOriginal,
    method: originalEncryptionMethod ?? null,
    permissions: pToPermissions(originalPermissions),
    openedWith: openingPasswordRole ?? null,
    opensWithoutPassword: encryptedOriginal && record.knownUserPassword === '',
    canChangeProtection: !encryptedOriginal || openingPasswordRole === 'owner' || knownOwnerPassword !== undefined,
  };
};

const checkOwnerPassword: HandlerOf<'security.checkOwnerPassword'> = (context, { docId, password }) => {
  const record = context.get(docId);
  if (!record.encryptedOriginal) return true;
  if (!isOwnerPassword(record, password)) return false;
  record.knownOwnerPassword = password;
  return true;
};

const sanitizeScan: HandlerOf<'security.sanitizeScan'> = (context, { docId, options }) =>
  sanitizeDocument(context.get(docId).pdf, options, true);

const sanitize: HandlerOf<'security.sanitize'> = (context, { docId, options }) => {
  let counts = sanitizeDocument(context.get(docId).pdf, options, true);
  if (!Object.values(counts).some(Boolean)) return { changed: false, counts };
  const result = context.mutate(docId, 'Sanitize document', 'all', pdf => (counts = sanitizeDocument(pdf, options)));
  return { ...result, changed: true, counts };
};

const coveredText: HandlerOf<'security.coveredText'> = (context, { docId, pageId }) => {
  const index = context.pageIndex(docId, pageId);
  context.assertRunnable(docId, index);
  return coveredTexts(context.reading(docId, index, CONTENT_TEXT).lines, context.reading(docId, index, COVERED_LETTERS));
};

export const namespace = 'security';
export const ops: OperationTable<typeof namespace> = {
  'security.status': status,
  'security.checkOwnerPassword': checkOwnerPassword,
  'security.sanitizeScan': sanitizeScan,
  'security.coveredText': coveredText,
  'security.sanitize': sanitize,
};
