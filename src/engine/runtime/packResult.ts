// Makes a result ready to cross to the window: what is large moves instead of being copied.
import type { DocumentInfo } from '../../shared/documents';
import { methods } from '../../shared/engineOperations';
import type { RenderResult } from '../../shared/operations/core';

export interface PackedResult {
  result: unknown;
  transfers: Transferable[];
  /** Frees a result that will not be sent after all. */
  discard?(): void;
}

/** The worker must keep none of the bytes that these answer: they are empty here once they are sent. */
// prettier-ignore
const GIVES_BYTES_AWAY = methods([
  'attachments.read', 'core.save', 'core.snapshot', 'export.buildFromImages', 'export.extractPages', 'export.renderPage',
  'objects.extract', 'optimize.reduce', 'pages.combine', 'pages.extract', 'pages.nup', 'pages.split', 'word.build', 'word.page',
]);

export async function packResult(method: string, result: unknown, diagnostics: string[]): Promise<PackedResult> {
  switch (method) {
    case 'core.open':
      return { result: diagnostics.length ? { ...(result as DocumentInfo), diagnostics } : result, transfers: [] };
    case 'core.render':
      return packPicture(result as RenderResult);
    default:
      return { result, transfers: GIVES_BYTES_AWAY.has(method) ? [...buffersIn(result)] : [] };
  }
}

/** Every buffer that a result holds whole. A view of a part of one is copied, since the rest may be in use. */
function buffersIn(value: unknown, found = new Set<ArrayBuffer>()): Set<ArrayBuffer> {
  if (value instanceof ArrayBuffer) found.add(value);
  else if (ArrayBuffer.isView(value)) {
    if (value.byteLength === value.buffer.byteLength) buffersIn(value.buffer, found);
  } else if (value && typeof value === 'object') for (const part of Object.values(value)) buffersIn(part, found);
  return found;
}

/** Sends a copy in either form, since the render cache keeps the pixels themselves. */
async function packPicture(picture: RenderResult): Promise<PackedResult> {
  const { pixels, ...rest } = picture;
  if (!pixels) return packBitmap(rest, picture.bitmap!);
  if (typeof createImageBitmap !== 'function') {
    const copy = pixels.slice();
    return { result: { ...rest, pixels: copy }, transfers: [copy.buffer] };
  }
  return packBitmap(rest, await createImageBitmap(new ImageData(pixels, picture.width, picture.height)));
}

function packBitmap(rest: RenderResult, bitmap: ImageBitmap): PackedResult {
  return { result: { ...rest, bitmap }, transfers: [bitmap], discard: () => bitmap.close() };
}
