// How a page's picture lies on its sheet.
import type { Payload } from '../../shared/requests';

/** In points. The picture lies in the middle of the sheet. */
export interface Placement {
  sheet: [width: number, height: number];
  picture: [width: number, height: number];
}

/**
 * A sheet has its page's size; the print system turns it, and for "fit" scales it, to the paper in the printer.
 * Only an upright page that is fitted into a landscape job needs another sheet.
 */
export function placeOnSheet(
  width: number,
  height: number,
  { sizing, landscape }: Pick<NonNullable<Payload<'print-begin'>>, 'sizing' | 'landscape'>,
): Placement {
  if (![width, height].every(length => Number.isFinite(length) && length > 0)) throw new Error('Invalid PDF page dimensions.');
  if (sizing !== 'fit' || !landscape || width >= height) return { sheet: [width, height], picture: [width, height] };
  return { sheet: [height, width], picture: [(width * width) / height, width] };
}
