// A copy of the pixels under the selection, which follows a gesture while the page itself stays as it is.
import { useLayoutEffect, useRef } from 'react';
import type { Matrix, Rect } from '../../../shared/pageSpaces';
import { multiply, pageSize, pctRect, transformRect } from '../../geometry';
import type { PageGeometry } from '../../host/types';
import { emptyCanvas } from '../images/canvas';

const LONGEST_SIDE = 4096;

interface GesturePreviewProps {
  page: PageGeometry;
  scale: number;
  box: Rect<'page'>;
  matrix: Matrix<'page'>;
  /** The items show only within it. */
  clip?: Rect<'page'>;
}

export function GesturePreview({ page, scale, box, matrix, clip }: GesturePreviewProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const shown = transformRect(page.pageToView, box);
  // Only at the start: the page is drawn anew while the preview still stands.
  useLayoutEffect(() => {
    const copy = canvas.current!;
    copyPixels(copy, shown.map(edge => edge * scale) as Rect<'shown'>);
    return () => emptyCanvas(copy);
  }, [box]);
  const [a, b, c, d, e, f] = multiply(page.pageToView, multiply(matrix, page.viewToPage));
  return (
    <div className="edit-preview" style={{ clipPath: clip && clipAround(page, scale, clip) }}>
      <div style={{ transform: `matrix(${[a, b, c, d, e * scale, f * scale].join()})` }}>
        <canvas ref={canvas} style={pctRect(page, shown)} />
      </div>
    </div>
  );
}

function clipAround(page: PageGeometry, scale: number, clip: Rect<'page'>): string {
  const [left, top, right, bottom] = transformRect(page.pageToView, clip);
  const [width, height] = pageSize(page);
  return `inset(${[top, width - right, height - bottom, left].map(edge => `${edge * scale}px`).join(' ')})`;
}

/** From the page's base image and the tiles over it. The area is in pixels from the page's corner. */
function copyPixels(copy: HTMLCanvasElement, [left, top, right, bottom]: Rect<'shown'>): void {
  const density = Math.min(devicePixelRatio, LONGEST_SIDE / Math.max(right - left, bottom - top));
  copy.width = Math.max(1, Math.round((right - left) * density));
  copy.height = Math.max(1, Math.round((bottom - top) * density));
  const context = copy.getContext('2d');
  context?.setTransform(density, 0, 0, density, -left * density, -top * density);
  for (const source of copy.closest('.page')?.querySelectorAll<HTMLCanvasElement>('.page-picture canvas') ?? []) {
    if (source.width > 0)
      context?.drawImage(source, source.offsetLeft, source.offsetTop, source.offsetWidth, source.offsetHeight);
  }
}
