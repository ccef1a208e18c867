// The stores of one run, and where each keeps its files in the user-data folder.
import { existsSync, realpathSync, statSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, sep } from 'node:path';
import type { Keyring } from '../../desktop/types';
import type { FileHandle } from '../../shared/files';
import { logFailure } from '../logFailure';
import { BackupStore } from './BackupStore';
import { isReadOnly, realPathOf } from './disk';
import { driveOf } from './drives/driveOf';
import { FileStore } from './FileStore';
import { OpenFiles } from './OpenFiles';
import { RecentStore } from './RecentStore';
import { RecoveryStore } from './recovery/RecoveryStore';
import { SettingsStore } from './SettingsStore';
import { UnsavedStore } from './UnsavedStore';

export interface Stores {
  files: FileStore;
  openFiles: OpenFiles;
  recent: RecentStore;
  settings: SettingsStore;
  recovery: RecoveryStore;
  unsaved: UnsavedStore;
  backups: BackupStore;
  /** Whether the file lies in the user-data folder, where each may be deleted any day. */
  isOurs(path: string): boolean;
  /** Whether the file won't stay: one of ours, or a copy such as that of an attachment, which its mail program deletes later. */
  isPassing(path: string): boolean;
  /** Deletes the backups and the picture of a file. Never fails: the results tell what stays. */
  deleteVersions(path: string): Promise<PromiseSettledResult<void>[]>;
  /** Notes the files as opened now, without waiting for the list. Unknown handles are skipped. */
  rememberRecent(handles: FileHandle[]): void;
}

/** Also clears away, in the background, what a run that was cut short has left. */
export function openStores(userData: string, keyring: Keyring, platform: string): Stores {
  const files = new FileStore();
  const recent = new RecentStore(userData, files);
  const recovery = new RecoveryStore(join(userData, 'recovery'), files, keyring, platform);
  const backups = new BackupStore(join(userData, 'backups'));
  const unsaved = new UnsavedStore(userData, recovery, deleteVersions);
  for (const store of [recent, recovery, backups]) {
    store.tidy().catch(error => logFailure('Files of an earlier run could not be deleted', error));
  }

  async function deleteVersions(path: string): Promise<PromiseSettledResult<void>[]> {
    const names = [...new Set([path, await realPathOf(path)])];
    return Promise.allSettled(names.flatMap(name => [backups.purge(name), recent.deleteThumbnail(name)]));
  }

  function isOurs(path: string): boolean {
    const real = existsSync(userData) ? realpathSync(userData) : userData;
    return [userData, real].some(folder => path.startsWith(join(folder, sep)));
  }

  /** Mail programs put one into the temporary folder, read-only, and Plasma one of a file in a network into the cache. */
  function isCopyOfOthers(path: string): boolean {
    if (path.startsWith(join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), sep))) return true;
    if (!path.startsWith(join(tmpdir(), sep)) || !driveOf(path).isLocal) return false;
    try {
      return isReadOnly(statSync(path).mode);
    } catch {
      return true; // deleted by now
    }
  }

  function rememberRecent(handles: FileHandle[]): void {
    for (const handle of handles.filter(handle => files.has(handle))) {
      recent.touchRecent(handle).catch(error => logFailure('The list of recent files could not be updated', error));
    }
  }

  const settings = new SettingsStore(join(userData, 'settings.json'));
  return {
    files,
    openFiles: new OpenFiles(platform),
    recent,
    settings,
    recovery,
    unsaved,
    backups,
    isOurs,
    isPassing: path => isOurs(path) || isCopyOfOthers(path),
    deleteVersions,
    rememberRecent,
  };
}
