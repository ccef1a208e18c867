// Adding, replacing, cropping and extracting pictures.
import type { Point, Rect } from '../../../shared/pageSpaces';
import { readDropped } from '../../app/fileDrops';
import { openInspector } from '../../app/panels';
import { bridge } from '../../bridge';
import { inverse, pageSize, transformRect, uToP } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { activeTab } from '../../state/store';
import { takeBackToast } from '../../state/ui';
import { CSS_DPI } from '../../viewer/layout/rows';
import { revealRect } from '../../viewer/viewerHandle';
import { placement, userToHost } from './objectGeometry';
import type { ObjectsController } from './ObjectsController';

/** In pixels, from the top of the crop's bar to the picture's. */
export const BAR_RISE = 46;
const PASTE_HINT = 'Press Ctrl+V to replace this image. Escape cancels.';
const NO_PICTURE = 'Choose a PNG or JPEG image.';
const SIGNATURES = [
  [0x89, 0x50, 0x4e, 0x47],
  [0xff, 0xd8, 0xff],
];
const SAVED_KINDS = { 'image/png': 'png', 'image/jpeg': 'jpeg', 'image/jp2': 'any' } as const;

/** Of dropped or pasted files. */
export function firstPicture(transfer: DataTransfer | null): File | undefined {
  return [...(transfer?.files ?? [])].find(file => file.type === 'image/png' || file.type === 'image/jpeg');
}

interface ReadPicture {
  bytes: Uint8Array<ArrayBuffer>;
  size: [width: number, height: number];
}

async function readPicture(file: Blob): Promise<ReadPicture> {
  const bytes = new Uint8Array(await (file instanceof File ? readDropped(file) : file.arrayBuffer()));
  if (!SIGNATURES.some(signature => signature.every((byte, index) => bytes[index] === byte))) throw new Error(NO_PICTURE);
  return { bytes, size: await sizeInPixels(bytes) };
}

/** From the open dialog; nothing when none is chosen. */
async function chooseFile(): Promise<Blob | undefined> {
  const files = await bridge.openDialog();
  if (files.length === 0) return undefined;
  const picture = files.find(file => file.kind === 'image');
  if (!picture) throw new Error(NO_PICTURE);
  return new Blob([await bridge.readSource(picture.handle)]);
}

/** Upright, as its rotation tag wants it. */
async function sizeInPixels(bytes: Uint8Array<ArrayBuffer>): Promise<[width: number, height: number]> {
  const bitmap = await createImageBitmap(new Blob([bytes])).catch(() => {
    throw new Error('This image is damaged and cannot be read.');
  });
  const { width, height } = bitmap;
  bitmap.close();
  return [width, height];
}

/** Scrolls only as far as it is out of view. */
function reveal({ docId, pageId }: PageGeometry, rect: Rect<'shown'>): void {
  const tab = activeTab();
  const index = tab?.info.docId === docId ? tab.info.pages.findIndex(page => page.id === pageId) : -1;
  if (index >= 0) revealRect(docId, index, rect);
}

export async function addPicture(
  controller: ObjectsController,
  file?: Blob,
  point?: Point<'page'>,
  page = controller.pageInView(),
): Promise<void> {
  const picture = file ?? (await controller.prepare(chooseFile));
  if (!page || !picture) return;
  // One that was pasted or dropped waits for those before it.
  await controller.runBehind(page.docId, async () => placePicture(controller, await readPicture(picture), page, point));
}

async function placePicture(
  controller: ObjectsController,
  { bytes, size }: ReadPicture,
  page: PageGeometry,
  point?: Point<'page'>,
): Promise<void> {
  // It is placed on the page as that is shown, where it stands upright.
  const shown = placement<'shown'>(...size, [0, 0, ...pageSize(page)], point && uToP(page, point));
  const { userToPage } = await controller.readings.read(page);
  await controller.edit({ type: 'insert', bytes, rect: transformRect(inverse(userToPage), shown) }, page);
  openInspector();
  reveal(page, shown);
  controller.set({ addedTo: page });
}

export async function replacePicture(controller: ObjectsController, file?: Blob): Promise<void> {
  const [item] = controller.own();
  const picture = item && (file ?? (await controller.prepare(chooseFile)));
  if (!item || !picture) return;
  await controller.runBehind(item.docId, async () => {
    const { bytes } = await readPicture(picture);
    const page = controller.page();
    if (page?.docId !== item.docId || controller.own()[0]?.id !== item.id) throw new Error('Select the image again.');
    const { fit, allUses } = controller.state;
    await controller.edit({ type: 'replace', id: item.id, bytes, fit, allUses }, page);
  });
}

export function armPaste(controller: ObjectsController): void {
  const [item] = controller.own();
  if (!item) return;
  controller.set({ pasteTarget: { docId: item.docId, id: item.id } });
  controller.context.ui.toast(PASTE_HINT);
}

/** The hint goes too: from now on, Ctrl+V adds a picture. */
export function disarmPaste(controller: ObjectsController): void {
  if (!controller.state.pasteTarget) return;
  controller.set({ pasteTarget: undefined });
  takeBackToast(PASTE_HINT);
}

export async function pastePicture(controller: ObjectsController, file: Blob): Promise<void> {
  const target = controller.state.pasteTarget;
  if (!target) return addPicture(controller, file);
  disarmPaste(controller);
  if (controller.page()?.docId !== target.docId || controller.own()[0]?.id !== target.id) {
    return controller.context.ui.toast('The selection changed. Choose Replace from clipboard again.');
  }
  await replacePicture(controller, file);
}

export function beginCrop(controller: ObjectsController): void {
  const [page, [item]] = [controller.page(), controller.own()];
  if (!page || !item) return;
  const { hitBounds } = item.data;
  const [left, top, right, bottom] = transformRect(page.pageToView, hitBounds);
  const barHeight = BAR_RISE / ((activeTab()?.zoom ?? 1) * CSS_DPI);
  reveal(page, [left, Math.max(0, top - barHeight), right, bottom]);
  controller.set({ crop: { page, item: { ...item, bounds: hitBounds }, rect: hitBounds } });
}

export function cancelCrop(controller: ObjectsController): void {
  controller.set({ crop: undefined });
}

/** When the edit fails, the crop stays open. */
export async function applyCrop(controller: ObjectsController): Promise<void> {
  if (!controller.state.crop) return;
  const { page, item, rect } = controller.state.crop;
  const clip = transformRect(inverse(userToHost(page, item.data.userToPage)), rect);
  await controller.edit({ type: 'crop', id: item.id, clip }, page);
  cancelCrop(controller);
}

export async function extractPicture(controller: ObjectsController): Promise<void> {
  const [item] = controller.own();
  if (!item) return;
  const { docId, pageId, id } = item;
  await controller.prepare(async () => {
    const { bytes, mime, filename } = await controller.context.engine.call('objects.extract', { docId, pageId, id });
    const saved = await bridge.p4b.saveAs({ suggestedName: filename, bytes: bytes.buffer, kind: SAVED_KINDS[mime] });
    if (saved) controller.context.ui.toast(`Saved ${saved.name}.`);
  });
}
