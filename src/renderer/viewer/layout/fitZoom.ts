// The zoom at which a page fits the viewer.
import type { DocumentTab } from '../../state/types';
import { CSS_DPI, displayedSize, MARGIN, PAGE_GAP, type Size } from './rows';
import { clampZoom } from './zoomSteps';

/**
 * Sizes are taken at zoom 1, so room divided by size is the zoom: 952 / 800 for an 800-pixel page
 * in a 1000-pixel viewer. A missing page falls back to the first, an empty document to 1.
 */
export function fitZoom({ info, page, rotation, layout }: DocumentTab, fit: 'width' | 'page', viewer: Size): number {
  const shown = info.pages[page] ?? info.pages[0];
  if (!shown) return 1;
  const { width, height } = displayedSize(shown, rotation, CSS_DPI);
  const room = viewer.width - 2 * MARGIN;
  const byWidth = layout === 'two-page' || layout === 'cover' ? (room - PAGE_GAP) / (2 * width) : room / width;
  return clampZoom(fit === 'page' ? Math.min(byWidth, (viewer.height - 2 * MARGIN) / height) : byWidth);
}
