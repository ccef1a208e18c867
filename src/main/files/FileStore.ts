// The files that the window may touch: it holds their handles, and this store their paths and what it last saw in them.
import { randomUUID } from 'node:crypto';
import { basename, resolve } from 'node:path';
import { FILE_CHANGED } from '../../shared/errorCodes';
import type { FileDescriptor, FileHandle, RereadResult } from '../../shared/files';
import { sha256, wholeBuffer } from './bytes';
import { readWhole, statusOf, unlessMissing } from './disk';
import { kindOf, kindOfFile } from './fileKinds';
import { sameFingerprint, takeFingerprint, type Fingerprint } from './fingerprint';

/** What the window last saw in a file: with `revision` null the bytes it opened, else what a save of `docId` wrote. */
interface Contents {
  sha256: string;
  revision: number | null;
  docId?: string;
}

interface KnownFile {
  path: string;
  /** As the window last read or wrote the file. */
  fingerprint?: Fingerprint;
  contents?: Contents;
  /** The digest of what a save was writing when its drive fell silent. The drive may still put it in place. */
  givenUp?: string;
}

export class FileStore {
  private ownerId = 0;
  private readonly files = new Map<FileHandle, KnownFile>();
  private readonly handles = new Map<string, FileHandle>();

  /** Serves another window from now on: the handles of the one before stop working. */
  setOwner(id: number): void {
    if (id === this.ownerId) return;
    this.ownerId = id;
    this.files.clear();
    this.handles.clear();
  }

  /** One handle per path, whether or not a file is there. */
  remember(given: string): FileHandle {
    const path = resolve(given);
    let handle = this.handles.get(path);
    if (!handle) {
      handle = randomUUID();
      this.handles.set(path, handle);
      this.files.set(handle, { path });
    }
    return handle;
  }

  has(handle: FileHandle): boolean {
    return this.files.has(handle);
  }

  path(handle: FileHandle): string {
    return this.known(handle).path;
  }

  /** Handles that this window was not given are skipped. */
  pathsOf(handles: FileHandle[]): string[] {
    return handles.flatMap(handle => this.files.get(handle)?.path ?? []);
  }

  async descriptor(path: string): Promise<FileDescriptor> {
    const { isFile, size, mtimeMs } = await statusOf(path);
    if (!isFile) throw new Error('Choose a file.');
    const kind = await kindOfFile(path);
    if (!kind) throw new Error('Choose a PDF or supported image file.');
    return { handle: this.remember(path), name: basename(path), kind, size, lastModified: mtimeMs };
  }

  /** For a file that could not be looked at yet. */
  undescribed(path: string, size = 0): FileDescriptor {
    return { handle: this.remember(path), name: basename(path), kind: kindOf(path) ?? 'pdf', size, lastModified: Date.now() };
  }

  /** Describes a PDF file that was just written. That it is gone again, or cannot be looked at, does not undo the write. */
  async descriptorOfWritten(path: string, size: number): Promise<FileDescriptor> {
    try {
      return await this.descriptor(path);
    } catch {
      return this.undescribed(path, size);
    }
  }

  /** Takes the file as it is now for what the window knows. A file that still holds what a save wrote keeps its revision. */
  async refreshFingerprint(handle: FileHandle): Promise<void> {
    const file = this.known(handle);
    const fingerprint = await takeFingerprint(file.path);
    file.fingerprint = fingerprint;
    if (file.contents?.sha256 !== fingerprint.sha256) file.contents = { sha256: fingerprint.sha256, revision: null };
  }

  /** Records what a save has written. Reading the file for it would take what another program has written since for our own. */
  noteSaved(handle: FileHandle, written: Fingerprint, docId: string | undefined, revision: number | undefined): void {
    const file = this.known(handle);
    const isNamed = docId !== undefined && revision !== undefined;
    file.fingerprint = written;
    file.contents = isNamed ? { sha256: written.sha256, revision, docId } : undefined;
  }

  /** The file again, while it holds exactly what the document knows of it. Never hides a change from `changedSinceOpen`. */
  async reread(handle: FileHandle, docId: string): Promise<RereadResult> {
    const { path, contents } = this.known(handle);
    if (!contents || (contents.revision !== null && contents.docId !== docId)) throw new Error(FILE_CHANGED);
    const bytes = await unlessMissing(readWhole(path));
    if (!bytes || (await sha256(bytes)) !== contents.sha256) throw new Error(FILE_CHANGED);
    return { bytes: wholeBuffer(bytes), revision: contents.revision };
  }

  /** Whether the file has changed since this window read or wrote it. One that it never read counts as unchanged. */
  differsFromKnown(handle: FileHandle, present: Fingerprint | null): boolean {
    const { fingerprint, givenUp } = this.known(handle);
    return fingerprint !== undefined && !sameFingerprint(fingerprint, present) && (!present || present.sha256 !== givenUp);
  }

  /** If these bytes turn up in the file after all, they are our own. */
  noteGivenUp(path: string, written: Fingerprint): void {
    this.known(this.remember(path)).givenUp = written.sha256;
  }

  private known(handle: FileHandle): KnownFile {
    const file = this.files.get(handle);
    if (!file) throw new Error('This file is no longer available. Open it again.');
    return file;
  }
}
