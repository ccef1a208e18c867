// The requests by which the page tools save several files into one folder: first a plan, then the files.
import { dirname } from 'node:path';
import type { Dialogs } from '../../desktop/types';
import type { FolderPlan, FolderSaveResult } from '../../shared/files';
import type { Payload } from '../../shared/requests';
import { folderNameOf, FolderTokens } from '../files/FolderTokens';
import type { Stores } from '../files/stores';
import type { Handle } from '../handle';
import { planNames } from './planNames';
import { writeFiles } from './writeFiles';

const MOST_FOLDERS = 50;

export function registerPageFiles(handle: Handle, dialogs: Dialogs, { files, openFiles, isPassing }: Stores): void {
  const tokens = new FolderTokens(MOST_FOLDERS);

  function askForFolder({ title, nearHandle }: Payload<'save-folder'>): Promise<string | undefined> {
    const path = nearHandle && files.has(nearHandle) ? files.path(nearHandle) : undefined;
    const defaultPath = path && !isPassing(path) ? dirname(path) : undefined;
    return dialogs.folder({ title: title || 'Choose a folder for the new files', buttonLabel: 'Save here', defaultPath });
  }

  async function chooseSaveFolder(request: Payload<'save-folder'>): Promise<FolderPlan | null> {
    const folder = request.folder ? tokens.folderOf(request.folder) : await askForFolder(request);
    if (!folder) return null;
    const planned = await planNames(folder, request.names, await openFiles.check());
    return { folder: tokens.rememberFolder(folder), folderName: folderNameOf(folder), files: planned };
  }

  async function saveFilesToFolder(request: Payload<'save-files'>): Promise<FolderSaveResult> {
    const folder = tokens.folderOf(request.folder);
    const { written, failed } = await writeFiles(folder, request.files, request.replace ?? [], {
      isOpen: await openFiles.check(),
    });
    return {
      folderName: folderNameOf(folder),
      files: await Promise.all(written.map(({ path, size }) => files.descriptorOfWritten(path, size))),
      replaced: written.filter(file => file.replaced).length,
      ...(failed && { failed }),
    };
  }

  handle('save-folder', chooseSaveFolder);
  handle('save-files', saveFilesToFolder);
  handle('open-documents', ({ handles }) => openFiles.report(files.pathsOf(handles)));
}
