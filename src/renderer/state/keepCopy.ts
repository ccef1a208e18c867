// Writes a recovery copy. What it has to say of its document beside the bytes is told here alone.
import { bridge } from '../bridge';
import { isStillInFile } from './removals';
import type { DocumentTab } from './types';

interface Copy {
  bytes: ArrayBuffer;
  revision: number;
  /** Whether it holds text that was still being typed, beyond its revision. */
  hasUnsent: boolean;
}

/** `id` is the document's own, whose copies go when its tab is closed, or another one. */
export function keepCopy(id: string, { file, info }: Pick<DocumentTab, 'file' | 'info'>, copy: Copy): Promise<void> {
  const [handle, redacted] = [file.handle || undefined, isStillInFile(info.docId)];
  return bridge.recovery.write(id, file.name, handle, copy.bytes, copy.revision, info.encrypted, redacted, copy.hasUnsent);
}
