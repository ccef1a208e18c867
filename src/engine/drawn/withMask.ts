import type { Image } from 'mupdf';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { lib } from '../../mupdf/library';

export function withMask<Result>(image: Image, work: (mask?: Image) => Result): Result {
  const mask = image.getMask();
  if (!mask) return work();
  lib._wasm_drop_image(mask.pointer); // the package takes one reference too many
  return destroyAfter(mask, work);
}
