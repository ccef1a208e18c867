// Saves a document: decides where it goes, keeps the version that was there, writes it, and brings the stores up to date.
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { Dialogs } from '../desktop/types';
import type { FileDescriptor, FileHandle, SaveFailure } from '../shared/files';
import { Queues } from '../shared/Queues';
import type { Payload } from '../shared/requests';
import { sha256 } from './files/bytes';
import { BACKUP_CAP } from './files/BackupStore';
import { isDiskFull, statusOf, unlessMissing } from './files/disk';
import { kindOf } from './files/fileKinds';
import { fingerprintAtPath, sameFingerprint, takeContents, type Fingerprint } from './files/fingerprint';
import type { Stores } from './files/stores';
import { checkDestination, deleteLeftovers, saveAtomically } from './files/writing/saveAtomically';
import { SaveError, SilentDriveError } from './files/writing/SaveError';
import { choosePathEndingIn, chooseUnopenedPath, PDF_FILTER, warn } from './files/writing/saveDialogs';
import { verifyPdf } from './files/writing/verifyPdf';
import { logFailure } from './logFailure';

export type SaveRequest = Payload<'save-file'>;

interface Target {
  path: string;
  /** Whether the user has just named the path in the dialog. */
  isChosen: boolean;
  /** The handle of the document's own file, while nobody has agreed to overwrite a change in it. */
  mustBeUnchanged?: FileHandle;
}

/** Of backups and recovery copies. */
const OWN_NAME = /-\d+-[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.pdf$/;
const HOUR_MS = 3_600_000;
/** The failures that another place would mend. */
const CANNOT_BE_REPLACED: unknown[] = ['read-only', 'locked', 'folder'] satisfies SaveFailure['reason'][];

/** The user has thought better of it while the file was being written. */
class DeclinedError extends SaveError {}

export class DocumentSaver {
  /** One per target path. Dialogs stay outside. */
  private readonly saveQueues = new Queues();

  constructor(
    private readonly stores: Stores,
    private readonly dialogs: Dialogs,
  ) {}

  /** Null when the user cancels. */
  async saveFile(request: SaveRequest): Promise<FileDescriptor | null> {
    let target: Target | null | undefined;
    try {
      target = await this.decideTarget(request);
      return target && (await this.writeInTurn(target, request));
    } catch (error) {
      if (error instanceof DeclinedError) return null;
      if (target?.isChosen || !(error instanceof SaveError) || !CANNOT_BE_REPLACED.includes(error.reason)) throw error;
      logFailure(`${target?.path ?? 'A file'} could not be replaced`, error);
      const answer = await warn(this.dialogs, {
        message: 'This file cannot be replaced.',
        detail: error.message,
        buttons: ['Save As', 'Cancel'],
      });
      return answer === 'Save As' ? this.saveFile({ ...request, saveAs: true }) : null;
    }
  }

  private writeInTurn(target: Target, request: SaveRequest): Promise<FileDescriptor> {
    return this.saveQueues.run(target.path, async () => {
      const written = await this.write(target, request);
      return this.afterWriting(target.path, request, written);
    });
  }

  private async decideTarget(request: SaveRequest): Promise<Target | null> {
    const { files, openFiles } = this.stores;
    const { handle } = request;
    if (request.saveAs || request.hasSignatures || !handle) return this.chooseTarget(request);
    const path = files.path(handle);
    // The picture that a document was made from stays a picture, and an earlier version gives way to later ones.
    if (kindOf(path) !== 'pdf' || this.stores.isOurs(path)) return this.chooseTarget(request);

    // In the queue, or a save that is under way would look like another program's change.
    const present = await this.saveQueues.run(path, () => fingerprintAtPath(path).catch(outOfReach));
    const answer = files.differsFromKnown(handle, present) ? await this.askAboutOutsideChange(present !== null) : undefined;
    if (answer === 'Cancel') return null;
    if (answer === 'Save As') return this.chooseTarget(request, true);
    if (await openFiles.isOpenInTab(path, path)) {
      const next = await warn(this.dialogs, { ...openInOtherTab(basename(path)), buttons: ['Choose another name', 'Cancel'] });
      return next === 'Cancel' ? null : this.chooseTarget(request, answer !== undefined);
    }
    return { path, isChosen: false, mustBeUnchanged: answer ? undefined : handle };
  }

  /** Whether another program has replaced the file. One that is gone, or can't be reached, has no newer content to show. */
  async hasFileChanged(handle: FileHandle): Promise<boolean> {
    const { files } = this.stores;
    const path = files.path(handle);
    const present = await this.saveQueues.run(path, () => fingerprintAtPath(path).catch(() => null));
    return present !== null && files.differsFromKnown(handle, present);
  }

  private askAboutOutsideChange(isThere: boolean) {
    return warn(this.dialogs, {
      message: isThere ? 'This file changed outside Pellix PDF.' : 'This file was deleted, moved or renamed outside Pellix PDF.',
      detail: 'Choose where to save your changes.',
      buttons: ['Save As', isThere ? 'Overwrite' : 'Save here again', 'Cancel'],
    });
  }

  private async chooseTarget(request: SaveRequest, knowsOfChange = false): Promise<Target | null> {
    const { handle, suggestedName, copiedAt } = request;
    const { files, openFiles } = this.stores;
    const ownPath = handle && files.has(handle) ? files.path(handle) : undefined;
    const defaultPath = proposedPath(ownPath, suggestedName, ownPath !== undefined && this.stores.isPassing(ownPath));
    const path = await chooseUnopenedPath(
      this.dialogs,
      () => choosePathEndingIn(['pdf'], this.dialogs, { title: 'Save PDF As', defaultPath, filters: [PDF_FILTER] }),
      // Where another document is just being saved, that one's tab is not yet known to have the file.
      async chosen => (chosen !== ownPath && this.saveQueues.has(chosen)) || openFiles.isOpenInTab(chosen, ownPath),
      openInOtherTab,
    );
    if (path && copiedAt && !(await this.mayReplaceNewer(path, copiedAt))) return this.chooseTarget(request);
    // The dialog's question about replacing it sounds as if it still held what was opened here.
    if (path && path === ownPath && !copiedAt && !knowsOfChange && (await this.hasFileChanged(handle!))) {
      const answer = await this.askAboutOutsideChange(true);
      if (answer !== 'Overwrite') return answer === 'Save As' ? this.chooseTarget(request, true) : null;
    }
    return path ? { path, isChosen: true } : null;
  }

  /** The dialog has asked only about the name, and who restores an old copy may have forgotten what was done since. */
  private async mayReplaceNewer(path: string, copiedAt: number): Promise<boolean> {
    const present = await statusOf(path).catch(() => undefined);
    if (!present || present.mtimeMs <= copiedAt) return true;
    const answer = await warn(this.dialogs, {
      message: `${basename(path)} is newer than the restored copy.`,
      detail: 'It was changed after the copy was made. Replacing it removes those changes.',
      buttons: ['Replace', 'Choose another name'],
      defaultId: 1,
    });
    return answer === 'Replace';
  }

  private async write({ path, mustBeUnchanged }: Target, request: SaveRequest): Promise<Fingerprint> {
    const { files, backups, unsaved } = this.stores;
    // A save that cannot succeed must not push out an older backup.
    const { path: realPath } = await checkDestination(path);
    const previous = await unlessMissing(takeContents(path, request.redactionApplied ? 0 : BACKUP_CAP));
    const before = previous && previous.fingerprint;
    if (mustBeUnchanged && files.differsFromKnown(mustBeUnchanged, before)) {
      throw new Error('The file changed again while saving. Use Save As or retry.');
    }
    // Made while the new file is written, and whole before that replaces anything.
    const backup = previous?.bytes && !request.redactionApplied ? backups.retainPrevious(realPath, previous.bytes) : undefined;
    const backupEnded = backup?.catch(() => {});
    const verify = (written: Buffer) => verifyPdf(written, request.expectedPageCount, request.verificationPassword);
    const bytes = new Uint8Array(request.bytes);
    const written: Fingerprint = { size: bytes.length, sha256: await sha256(bytes) };
    const { recoveryId: id, savedRevision: revision, redactionApplied } = request;
    const writing = saveAtomically(path, bytes, verify, {
      isDocument: true,
      beforeRename: async () => {
        await backup?.catch(error => this.allowWithoutBackup(error));
        if (!sameFingerprint(before, await fingerprintAtPath(path))) {
          throw new SaveError('The destination changed during save. The original is unchanged. Use Save As or retry.');
        }
        if (id === undefined || revision === undefined) return;
        await unsaved.noteSave({ id, revision, path, sha256: written.sha256, redactionApplied }).catch(console.error);
      },
    });
    try {
      await writing;
    } catch (error) {
      if (error instanceof SilentDriveError) files.noteGivenUp(path, written);
      throw error;
    } finally {
      await backupEnded;
    }
    return written;
  }

  private async allowWithoutBackup(error: unknown): Promise<void> {
    logFailure('No backup could be kept', error);
    const reason = isDiskFull(error)
      ? 'There is not enough space for it in the data folder of Pellix PDF.'
      : 'The folder "backups" in the data folder of Pellix PDF cannot be written.';
    const answer = await warn(this.dialogs, {
      message: 'No backup of this file can be kept.',
      detail: `${reason} The file itself can be saved.`,
      buttons: ['Save without backup', 'Cancel'],
    });
    if (answer === 'Cancel') throw new DeclinedError();
  }

  writeEnded(path: string): Promise<void> {
    return this.saveQueues.run(path, () => {});
  }

  /** Settles when no file is being written any more. */
  writesEnded(): Promise<void> {
    return this.saveQueues.ended();
  }

  /** Deletes the copies that killed saves have left beside a file. A younger one may belong to a save on another computer. */
  async clearLeftovers(path: string): Promise<void> {
    await this.saveQueues.run(path, () => deleteLeftovers(path, HOUR_MS)).catch(console.error);
  }

  /** The file is saved by now, and no failure here may say otherwise. */
  private async afterWriting(path: string, request: SaveRequest, written: Fingerprint): Promise<FileDescriptor> {
    const { files, openFiles, rememberRecent } = this.stores;
    const saved = await files.descriptorOfWritten(path, request.bytes.byteLength);
    openFiles.note(path);
    files.noteSaved(saved.handle, written, request.recoveryId, request.savedRevision);
    rememberRecent([saved.handle]);
    await deleteLeftovers(path).catch(logLateFailure);
    if (request.redactionApplied) await this.deleteEarlierVersions(path, request.recoveryId);
    else await this.retireOutdated(path, request);
    return saved;
  }

  private async retireOutdated(path: string, { recoveryId, savedRevision, verificationPassword }: SaveRequest): Promise<void> {
    const { recent, recovery } = this.stores;
    if (verificationPassword) await recent.deleteThumbnail(path).catch(logLateFailure);
    if (recoveryId && savedRevision !== undefined)
      await recovery.deleteRecoveryUpTo(recoveryId, savedRevision).catch(logLateFailure);
  }

  /** Nothing may keep what a redaction has removed; the user must know when something does. */
  private async deleteEarlierVersions(path: string, recoveryId: string | undefined): Promise<void> {
    const { deleteVersions, recovery } = this.stores;
    const [versions, copies] = await Promise.all([
      deleteVersions(path),
      Promise.allSettled([recoveryId && recovery.purge(recoveryId)]),
    ]);
    const results = [...versions, ...copies];
    const failures = results.filter(result => result.status === 'rejected');
    if (!failures.length) return;
    for (const { reason } of failures) logLateFailure(reason);
    await warn(this.dialogs, {
      message: 'Earlier versions of this file could not be deleted.',
      detail:
        `${basename(path)} is saved with its redactions. But a backup, a recovery snapshot or a preview picture ` +
        'in the data folder of Pellix PDF may still show what was removed.',
      buttons: ['OK'],
    }).catch(logLateFailure);
  }
}

/** Under the same path or another one of the file, such as a link. */
const openInOtherTab = (name: string) => ({
  message: `${name} is open in another tab.`,
  detail: 'Saving here would replace that document. Choose another name, or close that tab first.',
});

/**
 * The window knows no paths and suggests only a name. The dialog starts beside the document's own file, or in the home folder for one
 * that won't stay. The name of an earlier version may tell nothing.
 */
function proposedPath(ownPath: string | undefined, suggestedName = '', isPassing: boolean): string {
  const name = basename(suggestedName || ownPath || 'Untitled.pdf');
  if (isPassing) return join(homedir(), OWN_NAME.test(name) ? 'Earlier version.pdf' : name);
  return ownPath ? join(dirname(ownPath), name) : name;
}

/** The drive may have been taken off, or its network be gone. */
function outOfReach(error: unknown): never {
  throw error instanceof SaveError
    ? error
    : new SaveError('The file cannot be reached. Use Save As.', { reason: 'folder', cause: error });
}

const logLateFailure = (error: unknown) => logFailure('The file was saved, but a step after that failed', error);
