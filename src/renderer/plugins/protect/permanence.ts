// What was redacted or sanitised is gone for good with the next save, also from the picture in the list of recent files.
import type { OpResult } from '../../../shared/documents';
import { bridge } from '../../bridge';
import type { PluginContext } from '../../host/types';
import { awaitsSave, noteRemoval } from '../../state/removals';
import { tabFor } from '../../state/store';
import { shortenNotices } from '../../state/ui';
import { handleToKeepFor } from '../../strip/keepForRecentFiles';
import { NOT_SAVED_YET } from './redaction/appliedText';

const THUMBNAIL_WIDTH = 180;

const thumbnailRefresh = new Set<string>();

export function makePermanentAtSave(docId: string, { journal }: OpResult): void {
  noteRemoval(docId, journal);
  thumbnailRefresh.add(docId);
}

export function followSaves(context: PluginContext): void {
  context.documents.subscribe('saved', ({ docId }) => {
    if (!awaitsSave(docId)) shortenNotices(docId, NOT_SAVED_YET);
    // The save has deleted the old picture, so a failure leaves none.
    if (thumbnailRefresh.delete(docId)) refreshRecentThumbnail(context, docId).catch(() => {});
  });
  context.documents.subscribe('closed', ({ docId }) => thumbnailRefresh.delete(docId));
}

async function refreshRecentThumbnail({ engine }: PluginContext, docId: string): Promise<void> {
  const tab = tabFor(docId);
  const [handle, page] = [tab && handleToKeepFor(tab), tab?.info.pages[0]];
  if (!handle || !page) return;
  const scale = THUMBNAIL_WIDTH / page.width;
  const { bitmap, width, height } = await engine.call('core.render', { docId, pageId: page.id, scale, dpr: 1, cache: false });
  if (!bitmap) return;
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('bitmaprenderer')!.transferFromImageBitmap(bitmap);
  const png = await canvas.convertToBlob({ type: 'image/png' });
  await bridge.recent.setThumbnail(handle, await png.arrayBuffer());
}
