// How a page's picture lies on its sheet.

export type Sizing = 'fit' | 'actual';

/** In the terms of a style sheet for paged media. */
export interface PrintPageLayout {
  pageRule: string;
  width: string;
  height: string;
  imageFit: 'contain' | 'fill';
}

export function printPageLayout(index: number, widthPt: number, heightPt: number, sizing: Sizing = 'actual'): PrintPageLayout {
  if (![widthPt, heightPt].every(length => Number.isFinite(length) && length > 0))
    throw new Error('Invalid PDF page dimensions.');
  if (sizing === 'fit')
    return { pageRule: `@page page${index}{size:auto;margin:0}`, width: '100%', height: 'auto', imageFit: 'contain' };
  const [width, height] = [`${widthPt}pt`, `${heightPt}pt`];
  return { pageRule: `@page page${index}{size:${width} ${height};margin:0}`, width, height, imageFit: 'fill' };
}

/** In points. The picture lies in the middle of the sheet. */
export interface Placement {
  sheet: [width: number, height: number];
  picture: [width: number, height: number];
}

/**
 * A sheet has its page's size; the print system turns it, and for "fit" scales it, to the paper in the printer.
 * Only an upright page that is fitted into a landscape job needs another sheet.
 */
export function placeOnSheet({ imageFit }: PrintPageLayout, width: number, height: number, landscape: boolean): Placement {
  if (imageFit === 'fill' || !landscape || width >= height) return { sheet: [width, height], picture: [width, height] };
  return { sheet: [height, width], picture: [(width * width) / height, width] };
}
