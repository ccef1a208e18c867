// Runs a long job on a copy of a document in an engine of its own, so that the document stays usable meanwhile.
import type { DocumentInfo } from '../../../shared/documents';
import { createEngineClient } from '../../engine-client/createEngineClient';
import type { EngineClient } from '../../engine-client/types';
import type { PluginContext } from '../../host/types';
import { queueOf } from '../../state/engine';
import { blockedPages, leftOutText } from '../../state/notShown';
import { tabFor } from '../../state/store';

/** The copy has its own `docId` and page ids. `size` is its length in bytes. */
type Job<T> = (client: EngineClient, copy: DocumentInfo, size: number) => T | Promise<T>;

/** The copy holds what is still being typed, and shows the layers that the user has chosen. */
export async function withIsolatedCopy<T>(
  { engine, ui }: Pick<PluginContext, 'engine' | 'ui'>,
  docId: string,
  job: Job<T>,
): Promise<T> {
  const snapshot = await queueOf(docId).read(() => engine.call('core.snapshot', { docId }));
  if (!snapshot) throw new Error('The text that is being edited could not be applied.');
  const { bytes, state } = snapshot;
  const size = bytes.byteLength; // opening moves the bytes to the worker
  const client = createEngineClient();
  const unsubscribe = client.subscribe(event => {
    if (event.type === 'skipped') ui.toast(leftOutText(event.pages.length));
  });
  try {
    const copy = await client.call('core.open', { bytes, restore: { blocked: blockedInCopy(docId), layers: state.layers } });
    return await job(client, copy, size);
  } finally {
    unsubscribe();
    client.terminate();
  }
}

/** A freshly opened document numbers its pages from 1, whatever ids they have here. */
function blockedInCopy(docId: string): number[] {
  const blocked = blockedPages(docId);
  const pages = tabFor(docId)?.info.pages ?? [];
  return pages.filter(page => blocked.includes(page.id)).map(page => page.index + 1);
}
