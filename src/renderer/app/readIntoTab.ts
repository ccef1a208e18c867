// Reads a file into the engine, with its password, up to the tab that it will have.
import type { DocumentInfo } from '../../shared/documents';
import { hasCode, PASSWORD_INCORRECT, PASSWORD_REQUIRED } from '../../shared/errorCodes';
import type { FileDescriptor, FileHandle, ViewState } from '../../shared/files';
import { bridge } from '../bridge';
import { prepareWorker } from '../engine-client/windowWorkers';
import { engine } from '../state/engine';
import { tabFor, useApp } from '../state/store';
import type { DocumentTab } from '../state/types';
import { takeFirstFile } from './firstRequests';
import { askPassword } from './questions';
import { withDefaultZoom } from './zoom';

export const PLAIN_VIEW: ViewState = { page: 0, zoom: 1, rotation: 0, layout: 'continuous' };

/** For how long one file may hold up those behind it: on a slow drive, or with content that the engine is long at. */
const PATIENCE_MS = 2000;

export interface Reading {
  /** Null when the user gives up on the password. */
  tab: Promise<DocumentTab | null>;
  /** False once it has taken too long. The time in which a password is asked for doesn't count. */
  endsSoon: Promise<boolean>;
}

/** Those that take too long. Who asks for such a file again waits for the same one. */
const late = new Map<FileHandle, Reading>();

export function readIntoTab(file: FileDescriptor): Reading {
  return late.get(file.handle) ?? begin(file);
}

function begin(file: FileDescriptor): Reading {
  let end!: (isSoon: boolean) => void;
  const endsSoon = new Promise<boolean>(resolve => (end = resolve));
  const giveUp = () => {
    late.set(file.handle, reading);
    end(false);
  };
  let timer = setTimeout(giveUp, PATIENCE_MS);
  async function ask(afterWrongOne: boolean): Promise<string | null> {
    clearTimeout(timer);
    const answer = await askPassword(file.name, afterWrongOne);
    if (!late.has(file.handle)) timer = setTimeout(giveUp, PATIENCE_MS);
    return answer;
  }
  function settle(): void {
    clearTimeout(timer);
    late.delete(file.handle);
    end(true);
  }
  const reading: Reading = { tab: read(file, ask), endsSoon };
  reading.tab.then(settle, settle);
  return reading;
}

type AskPassword = (afterWrongOne: boolean) => Promise<string | null>;

async function read(file: FileDescriptor, ask: AskPassword): Promise<DocumentTab | null> {
  prepareWorker(); // it starts while the file is read
  const bytes = takeFirstFile(file.handle) ?? bridge.readFile(file.handle);
  // Asked for now, so that the answer comes while the engine works. Its failure is met below.
  const remembered = bridge.recent.viewOf(file.handle);
  remembered.catch(() => {});
  const info = await openWithPassword(file, bytes, ask);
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
async function openWithPassword(
  file: FileDescriptor,
  reading: Promise<ArrayBuffer>,
  ask: AskPassword,
): Promise<DocumentInfo | null> {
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
    const answer = await ask(Boolean(password));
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
