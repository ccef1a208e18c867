// What a copy of a document in another worker needs to carry on where the original stood.
import type { RecoveryState } from '../../shared/documents';
import { isDirty, journalOf } from './journal';
import { layerVisibility, setLayerVisibility } from './layerVisibility';
import { assignPageIds, listPages } from './pageIdentity';
import type { DocumentRecord } from './record';

export function recoveryState(record: DocumentRecord): RecoveryState {
  const pageIds = listPages(record).map(page => page.id);
  return {
    revision: record.revision,
    pageIds,
    nextPageId: record.nextPageId,
    dirty: isDirty(record),
    encrypted: record.encryptedOriginal,
    encryptionMethod: record.originalEncryptionMethod,
    permissions: record.originalPermissions,
    userPassword: record.knownUserPassword,
    ownerPassword: record.knownOwnerPassword,
    witness: record.protectionWitness?.slice(),
    layers: layerVisibility(record.pdf),
    historySteps: journalOf(record).steps.length,
    blocked: [...record.blocked],
  };
}

/** For a document that has just been opened. A recovery point carries no encryption, so its protection comes from the state. */
export function restore(record: DocumentRecord, state: Partial<RecoveryState>, fromRecoveryPoint: boolean): void {
  const { pageIds, nextPageId = 1, revision = 0, blocked, layers } = state;
  if (pageIds?.length === record.pdf.countPages()) {
    assignPageIds(record, pageIds);
    record.nextPageId = pageIds.reduce((next, id) => Math.max(next, id + 1), nextPageId);
  }
  if (revision > record.revision) {
    record.revision = revision;
    record.stateIdByRevision = new Map([[revision, record.stateIds[0]!]]);
  }
  if (blocked) record.blocked = new Set(blocked);
  if (layers) setLayerVisibility(record.pdf, layers);
  if (fromRecoveryPoint) restoreProtection(record, state);
}

function restoreProtection(record: DocumentRecord, state: Partial<RecoveryState>): void {
  record.encryptedOriginal = state.encrypted === true;
  record.originalEncryptionMethod = state.encryptionMethod;
  record.originalPermissions = state.permissions;
  record.knownUserPassword = state.userPassword;
  record.knownOwnerPassword = state.ownerPassword;
  record.protectionWitness = state.witness?.slice();
}
