// Makes a result ready to cross to the window: what is large moves instead of being copied.
import type { DocumentInfo } from '../../shared/documents';
import type { RenderResult } from '../../shared/operations/core';

export interface PackedResult {
  result: unknown;
  transfers: Transferable[];
  /** Frees a result that will not be sent after all. */
  discard?(): void;
}

export async function packResult(method: string, result: unknown, diagnostics: string[]): Promise<PackedResult> {
  switch (method) {
    case 'core.open':
      return { result: diagnostics.length ? { ...(result as DocumentInfo), diagnostics } : result, transfers: [] };
    case 'core.render':
      return packPicture(result as RenderResult);
    case 'attachments.read':
    case 'core.save':
    case 'core.snapshot':
      return { result, transfers: [(result as { bytes: ArrayBuffer }).bytes] };
    default:
      return { result, transfers: [] };
  }
}

/** Sends a copy in either form, since the render cache keeps the pixels themselves. */
async function packPicture(picture: RenderResult): Promise<PackedResult> {
  const { pixels, ...rest } = picture;
  if (!pixels) return { result: picture, transfers: [] };
  if (typeof createImageBitmap !== 'function') {
    const copy = pixels.slice();
    return { result: { ...rest, pixels: copy }, transfers: [copy.buffer] };
  }
  const bitmap = await createImageBitmap(new ImageData(pixels, picture.width, picture.height));
  return { result: { ...rest, bitmap }, transfers: [bitmap], discard: () => bitmap.close() };
}
