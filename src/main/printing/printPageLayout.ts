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

const A4: Placement['sheet'] = [595, 842];

/** A picture that is to be contained gets a sheet of the usual shape, which the print system then scales to the paper in the printer. */
export function placeOnSheet({ imageFit }: PrintPageLayout, width: number, height: number, landscape: boolean): Placement {
  if (imageFit === 'fill') return { sheet: [width, height], picture: [width, height] };
  const sheet: Placement['sheet'] = landscape ? [A4[1], A4[0]] : A4;
  const scale = Math.min(sheet[0] / width, sheet[1] / height);
  return { sheet, picture: [width * scale, height * scale] };
}
