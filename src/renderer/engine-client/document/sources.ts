// Finds bytes of a document for another worker to open: the kept snapshot, the kept original, or the file on disk.
import type { RereadResult } from '../../../shared/files';
import type { ReopenSource } from '../workers/ReopenSource';
import type { ClientDocument } from './ClientDocument';
import type { KeptCopy } from './KnownBytes';
import { forWorker, type Bytes } from '../workers/Bytes';

/** Bytes that are too large to be kept can still be used. */
export function copyIfPossible(bytes: ArrayBuffer): ArrayBuffer | undefined {
  try {
    return bytes.slice(0);
  } catch {
    return undefined;
  }
}

/** Whether a version of the document has the page as it is now. */
export function holds(doc: ClientDocument, { pages, revision }: { pages?: number[]; revision: number }, pageId: number): boolean {
  return pages !== undefined && pages.includes(pageId) && doc.unchangedSince(pageId, revision);
}

/** For a twin: the bytes that the document was opened from. */
export async function originalBytes(doc: ClientDocument): Promise<Bytes | undefined> {
  if (doc.known.original) return forWorker(doc.known.original);
  if (!doc.known.diskOriginal) return undefined;
  const file = await reread(doc);
  if (file?.revision === null) return file.bytes;
  doc.known.diskOriginal = false;
  return undefined;
}

/** For a scout: the cheapest bytes that hold the page as it is now, unless only the document's worker has them. */
export async function bytesWith(doc: ClientDocument, pageId: number): Promise<ReopenSource | undefined> {
  const kept = keptBytesWith(doc, pageId);
  if (kept) return kept;
  const onDisk = doc.known.diskOriginal ? { revision: 0, pages: doc.known.openPages } : savedVersion(doc);
  if (!onDisk || !holds(doc, onDisk, pageId)) return undefined;
  const file = await fileSource(doc);
  return file?.revision === onDisk.revision ? file : undefined;
}

export function keptBytesWith(doc: ClientDocument, pageId: number): ReopenSource | undefined {
  return keptSources(doc).find(source => holds(doc, source, pageId));
}

/** For a reopen: the bytes that lack the least. */
export async function newest(doc: ClientDocument): Promise<ReopenSource | undefined> {
  const file = await fileSource(doc);
  const sources = keptSources(doc);
  // Of equal revisions the first is taken. A change of protection takes no revision, and only the file is sure to have it.
  if (file && doc.known.savedPassword !== undefined) sources.unshift(file);
  else if (file) sources.push(file);
  return sources.sort((a, b) => b.revision - a.revision)[0];
}

/** For the recovery copy of a lost document. That is opened without a password, and must not bring back what a save replaced. */
export function remains(doc: ClientDocument): ReopenSource | undefined {
  return keptSources(doc).find(({ revision, password }) => !password && revision >= (doc.known.savedRevision ?? 0));
}

function keptSources(doc: ClientDocument): ReopenSource[] {
  const sources = doc.known.copy ? [copySource(doc.known.copy)] : [];
  if (doc.known.original) sources.push(openedSource(doc, doc.known.original, false));
  return sources;
}

function copySource(copy: KeptCopy): ReopenSource {
  return { ...copy, transfer: false };
}

function openedSource({ open, known }: ClientDocument, bytes: Bytes, transfer: boolean): ReopenSource {
  return { bytes, transfer, revision: 0, pages: known.openPages, password: open.password, mime: open.mime };
}

function savedVersion({ known: { savedRevision: revision, pagesAt } }: ClientDocument) {
  return revision === undefined ? undefined : { revision, pages: pagesAt.get(revision) };
}

/** The file on disk, when it is the one that was opened or one that this document wrote. */
async function fileSource(doc: ClientDocument): Promise<ReopenSource | undefined> {
  const file = await reread(doc);
  if (!file) return undefined;
  const { bytes, revision } = file;
  if (revision === null) return doc.known.diskOriginal ? openedSource(doc, bytes, true) : undefined;
  const marked = revision === doc.known.savedRevision;
  if (!marked && !doc.known.saves.has(revision)) return undefined;
  const written = marked ? undefined : doc.known.saves.get(revision);
  const password = (written ?? doc.known.savedPassword ?? doc.open.password) || undefined;
  return { bytes, transfer: true, revision, pages: doc.known.pagesAt.get(revision), password };
}

async function reread(doc: ClientDocument): Promise<RereadResult | undefined> {
  try {
    return await doc.source?.();
  } catch {
    return undefined;
  }
}
