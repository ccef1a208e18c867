// Files dropped anywhere on the window are opened. Places further in take only their content.
import { bridge } from '../bridge';
import { reportFailure } from '../state/ui';
import { openFiles } from './openDocuments';

/** Also for "dragenter": a file that is let go just as it reaches another element would otherwise be refused. */
export function onWindowDragOver(event: DragEvent): void {
  if (!event.dataTransfer?.types.includes('Files')) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'copy';
}

/**
 * When one of the files is refused, none is opened. A drop is taken once: a place further in that wants it calls
 * `preventDefault` in its own "drop" handler.
 */
export function onWindowDrop(event: DragEvent): void {
  const files = [...(event.dataTransfer?.files ?? [])];
  if (files.length === 0 || event.defaultPrevented) return;
  event.preventDefault();
  Promise.all(files.map(file => bridge.registerDroppedFile(file))).then(openFiles, reportFailure);
}

/** A browser that is a snap can't read every file, so the main process then does. */
export async function readDropped(file: File): Promise<ArrayBuffer> {
  return file.arrayBuffer().catch(async () => bridge.readSource((await bridge.registerDroppedFile(file)).handle));
}
