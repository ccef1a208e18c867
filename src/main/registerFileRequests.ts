// Makes the stores, and answers every request of the page that concerns files.
import { DroppedFile, FileAnswer, type Dialogs, type Keyring, type System } from '../desktop/types';
import { wholeBuffer } from './files/bytes';
import { collectAfter } from './files/collectGarbage';
import { statusOf } from './files/disk';
import { unlessSilent } from './files/drives/onDrive';
import { OPENABLE_EXTENSIONS } from './files/fileKinds';
import { startingNearDocument } from './files/startingNearDocument';
import { openStores, type Stores } from './files/stores';
import { expectSave } from './files/writing/verifyPdf';
import { registerPageFiles } from './folder-saving/registerPageFiles';
import type { FontStore } from './fonts/FontStore';
import type { Handle } from './handle';
import { DocumentSaver } from './save';
import { registerSignStore } from './signatures/registerSignStore';
import { registerP4bIpc } from './tool-files/registerP4bIpc';
import { registerWordIpc } from './tool-files/registerWordIpc';

/** The PDF library can't address a larger one, and to read it first would take long. */
const LARGEST_FILE = 2 ** 31 - 1;

/** What these requests need of the desktop. */
export interface FileRuntime {
  app: { userData: string; platform: string };
  dialogs: Dialogs;
  keyring: Keyring;
  system: System;
}

/** For the first instance only: it clears away what earlier runs have left in the user-data folder. */
export function registerFileRequests(handle: Handle, runtime: FileRuntime, fonts: FontStore): Stores {
  const { app, keyring, system } = runtime;
  const stores = openStores(app.userData, keyring, app.platform);
  const dialogs = startingNearDocument(runtime.dialogs, () => {
    const path = stores.openFiles.first();
    return path && !stores.isPassing(path) ? path : undefined;
  });
  const saver = new DocumentSaver(stores, dialogs);
  registerDocuments(handle, stores, saver, { ...runtime, dialogs });
  registerRecent(handle, stores);
  registerSettings(handle, stores);
  registerRecovery(handle, stores, saver);
  registerFonts(handle, fonts);
  registerPageFiles(handle, dialogs, stores);
  registerP4bIpc(handle, dialogs, path => stores.openFiles.isOpenInTab(path));
  registerWordIpc(handle, dialogs, system);
  registerSignStore(handle, app, keyring);
  return stores;
}

function registerDocuments(handle: Handle, stores: Stores, saver: DocumentSaver, { dialogs, system }: FileRuntime): void {
  const { files, openFiles, rememberRecent } = stores;

  handle('open-dialog', async () => {
    const paths = await dialogs.open({ multiple: true, filters: [{ name: 'PDF and images', extensions: OPENABLE_EXTENSIONS }] });
    return Promise.all(paths.map(path => files.descriptor(path)));
  });
  handle('register-drop', async dropped => {
    if (!(dropped instanceof DroppedFile) || !dropped.path) throw new Error('This file cannot be opened from a drop.');
    return files.descriptor(dropped.path);
  });
  handle('read-file', async file => {
    const path = files.path(file);
    // That of a window that has crashed, say. The old content, shown now, would soon be saved over the new.
    await saver.writeEnded(path);
    await refuseTooLarge(path);
    openFiles.note(path);
    rememberRecent([file]);
    // The browser reads after the fingerprint is taken, so a change in between can only cause a warning, never hide one.
    await files.refreshFingerprint(file);
    void saver.clearLeftovers(path);
    return fileAnswer(path);
  });
  handle('read-source', async file => {
    const path = files.path(file);
    await refuseTooLarge(path);
    return fileAnswer(path);
  });
  handle('file-changed', file => saver.hasFileChanged(file));
  handle('reread-file', ({ handle: file, docId }) => files.reread(file, docId));
  handle('open-files', handles => openFiles.report(files.pathsOf(handles)));
  handle('expect-save', expectSave);
  handle('save-file', request => collectAfter(saver.saveFile(request)));
  handle('reveal', file => system.showInFolder(files.path(file)));
}

const fileAnswer = (path: string) => new FileAnswer(path, reading => unlessSilent(path, reading));

async function refuseTooLarge(path: string): Promise<void> {
  if ((await statusOf(path)).size > LARGEST_FILE) throw new Error('The file is too large to open.');
}

function registerRecent(handle: Handle, { recent }: Stores): void {
  handle('recent-list', () => recent.recent());
  handle('recent-thumbnail', ({ handle: file, png }) => recent.setThumbnail(file, new Uint8Array(png)));
  handle('recent-view', ({ handle: file, state }) => recent.setView(file, state));
  handle('recent-view-of', file => recent.viewOf(file));
  handle('recent-remove', file => recent.removeRecent(file));
}

function registerSettings(handle: Handle, { settings }: Stores): void {
  handle('settings-get', () => settings.settings());
  handle('settings-set', patch => settings.setSettings(patch));
}

function registerRecovery(handle: Handle, { recovery, unsaved }: Stores, saver: DocumentSaver): void {
  handle('recovery-list', () => recovery.recoveryEntries());
  handle('recovery-write', snapshot =>
    collectAfter(recovery.writeRecovery({ ...snapshot, bytes: new Uint8Array(snapshot.bytes) })),
  );
  handle('recovery-unlock', () => recovery.unlock());
  handle('recovery-read', async id => wholeBuffer(await recovery.readRecovery(id)));
  handle('recovery-delete', id => recovery.deleteRecovery(id));
  handle('recovery-unsaved', documents => unsaved.note(documents));
  handle('recovery-lost', () => unsaved.takeLost(saver.writesEnded()));
}

function registerFonts(handle: Handle, fonts: FontStore): void {
  handle('fonts-list', () => fonts.list());
  handle('fonts-read', async face => wholeBuffer(await fonts.read(face)));
}
