// How a page's picture lies on its sheet.

/** In points. The picture lies in the middle of the sheet, which cuts off what is larger. */
export interface Placement {
  sheet: [width: number, height: number];
  picture: [width: number, height: number];
}

/**
 * A sheet has its page's size; the print system turns it, and for "fit" scales it, to the paper in the printer.
 * Only an upright page that is fitted into a paper which lies across needs another sheet.
 */
export function placeOnSheet(
  [width, height]: [width: number, height: number],
  { scale, liesAcross }: { scale: number; liesAcross: boolean },
): Placement {
  if (!liesAcross || width >= height) return { sheet: [width, height], picture: [width * scale, height * scale] };
  return { sheet: [height, width], picture: [((width * width) / height) * scale, width * scale] };
}
