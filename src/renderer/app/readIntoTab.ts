// Hands a file to the engine, with its password, and makes the tab that it will have.
import type { DocumentInfo } from '../../shared/documents';
import { hasCode, PASSWORD_INCORRECT, PASSWORD_REQUIRED } from '../../shared/errorCodes';
import type { FileDescriptor, FileHandle, ViewState } from '../../shared/files';
import { bridge } from '../bridge';
import { engine } from '../state/engine';
import { tabFor, useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { askPassword } from './questions';
import { withDefaultZoom } from './zoom';

export const PLAIN_VIEW: ViewState = { page: 0, zoom: 1, rotation: 0, layout: 'continuous' };

/** Null when the user gives up on the password. */
export async function readIntoTab(file: FileDescriptor, bytes: Promise<ArrayBuffer>): Promise<DocumentTab | null> {
  // Asked for now, so that the answer comes while the engine works. Its failure is met below.
  const remembered = bridge.recent.viewOf(file.handle);
  remembered.catch(() => {});
  const info = await openWithPassword(file, bytes);
  if (!info) return null;
  try {
    const view = await remembered;
    const tab = { info, file: descriptorOf(file), ...PLAIN_VIEW, ...view };
    return view ? tab : withDefaultZoom(tab, useApp.getState().settings.defaultZoom);
  } catch (error) {
    await engine.call('core.close', { docId: info.docId }).catch(console.error);
    throw error;
  }
}

/** Null when the user gives up. */
async function openWithPassword(file: FileDescriptor, reading: Promise<ArrayBuffer>): Promise<DocumentInfo | null> {
  const opened = { docId: '' };
  const source = sourceOf(file.handle, opened);
  let password: string | undefined;
  for (;;) {
    // Moved to the engine, and read anew for the next password: a copy of a large file would need as much memory again.
    const bytes = await (password === undefined ? reading : bridge.readFile(file.handle));
    try {
      const info = await engine.call('core.open', { bytes, password, source });
      opened.docId = info.docId;
      return info;
    } catch (error) {
      if (![PASSWORD_REQUIRED, PASSWORD_INCORRECT].some(code => hasCode(error, code))) throw error;
    }
    const answer = await askPassword(file.name, Boolean(password));
    if (answer === null) return null;
    password = answer;
  }
}

/** The engine client keeps this as long as the document, so it is made where it can't hold on to the file's bytes. */
function sourceOf(firstHandle: FileHandle, opened: { docId: string }) {
  return () => bridge.rereadFile(tabFor(opened.docId)?.file.handle ?? firstHandle, opened.docId);
}

/** A row of the recent files serves as a descriptor, but carries a picture besides. */
function descriptorOf({ handle, name, kind, size, lastModified }: FileDescriptor): FileDescriptor {
  return { handle, name, kind, size, lastModified };
}
