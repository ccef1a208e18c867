// Who covers words with a comment may believe them gone. They stay in the file, and everybody can read them there.
import type { AnnotationSummary, RGB } from '../../../../shared/operations/annots';
import { contains } from '../../../geometry';
import { engine } from '../../../state/engine';
import { toastOnce } from '../../../state/ui';
import { quadBounds } from '../../../viewer/quadBounds';
import { findItem, type AnnotRef } from './annotationStore';

const ONLY_COVERED = 'This only covers the words. Protect removes them.';
/** Black on white has 21. Yellow, green and red highlighters leave more than this. */
const HARDLY_READABLE = 3.5;

const SHAPES = ['Square', 'Circle', 'Polygon'];
const WHITE: RGB = [1, 1, 1];
const BLACK: RGB = [0, 0, 0];

/** How bright it looks, from 0 to 1. */
function luminance(color: RGB): number {
  const [red, green, blue] = color.map(part => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4)) as RGB;
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

const painted = (ground: RGB, color: RGB, opacity: number) =>
  ground.map((part, at) => part * (1 - opacity) + color[at]! * opacity) as RGB;

/** Whether black words on white paper can hardly be read under it. A highlight lets all that is darker shine through. */
export function hidesWords({
  type,
  color,
  interiorColor,
  opacity,
  fillSign,
}: Pick<AnnotationSummary, 'type' | 'color' | 'interiorColor' | 'opacity' | 'fillSign'>): boolean {
  const isHighlight = type === 'Highlight';
  // A text box's colour is its ground.
  const fill = type === 'FreeText' ? color : SHAPES.includes(type) ? interiorColor : null;
  const cover = isHighlight ? color : fillSign ? null : fill;
  if (!cover) return false;
  const paper = painted(WHITE, cover, opacity);
  const words = isHighlight ? BLACK : painted(BLACK, cover, opacity);
  return (luminance(paper) + 0.05) / (luminance(words) + 0.05) < HARDLY_READABLE;
}

/** Once a document. Comes after the change, and holds nothing up. */
export async function tellIfCovering(ref: AnnotRef): Promise<void> {
  const item = findItem(ref);
  if (!item || !hidesWords(item)) return;
  const { docId, pageId, bounds } = item;
  const text = await engine.call('core.text', { docId, pageId }).catch(() => undefined);
  const letters = text?.lines.flatMap(line => line.chars).filter(({ c }) => c.trim()) ?? [];
  const isCovered = letters.some(({ quad }) => {
    const [x0, y0, x1, y1] = quadBounds(quad);
    return contains(bounds, [(x0 + x1) / 2, (y0 + y1) / 2]);
  });
  // A page without letters is a scan as a rule.
  if (isCovered || !letters.length) toastOnce(docId, ONLY_COVERED);
}
