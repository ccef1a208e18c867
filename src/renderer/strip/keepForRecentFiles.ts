// Gives the picture of a document's first page to the list of recent files.
import { bridge } from '../bridge';
import type { DocumentTab } from '../state/types';

const sent = new Set<string>();

/** The file to keep a picture for. The store is not encrypted, so a protected document has none. */
export function handleToKeepFor({ file, info }: DocumentTab): string | undefined {
  return file.handle && !info.encrypted ? file.handle : undefined;
}

/** Sends each picture once for a file. After a failure, the next paint tries again. */
export function keepForRecentFiles(handle: string, key: string, canvas: HTMLCanvasElement): void {
  const record = `${handle}:${key}`;
  if (sent.has(record) || !canvas.width) return;
  sent.add(record);
  new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/png'))
    .then(async png => bridge.recent.setThumbnail(handle, await png!.arrayBuffer()))
    .catch(() => sent.delete(record));
}
