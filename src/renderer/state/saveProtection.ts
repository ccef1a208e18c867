import type { EncryptionDecision } from '../../shared/documents';

/** By document id: what its next save does with its protection. */
export const saveProtection = new Map<string, EncryptionDecision>();
