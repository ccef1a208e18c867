// Boxes in pixels, and how they turn with the view.
import type { QuarterTurn } from '../../../../shared/pageSpaces';

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface Size {
  width: number;
  height: number;
}

const TOLERANCE = 0.5;

export function boxAt(x: number, y: number, { width, height }: Size): Box {
  return { left: x, top: y, right: x + width, bottom: y + height };
}

export function grown({ left, top, right, bottom }: Box, by: number): Box {
  return { left: left - by, top: top - by, right: right + by, bottom: bottom + by };
}

/** Edges don't count. */
export function hits(a: Box, b: Box): boolean {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

export function within(inner: Box, outer: Box): boolean {
  const { left, top, right, bottom } = grown(outer, TOLERANCE);
  return inner.left >= left && inner.top >= top && inner.right <= right && inner.bottom <= bottom;
}

/** Inside out where the two don't meet. */
export function shared(a: Box, b: Box): Box {
  return {
    left: Math.max(a.left, b.left),
    top: Math.max(a.top, b.top),
    right: Math.min(a.right, b.right),
    bottom: Math.min(a.bottom, b.bottom),
  };
}

export function areaOf({ left, top, right, bottom }: Box): number {
  return Math.max(0, right - left) * Math.max(0, bottom - top);
}

/** From the coordinates of a layer of this size to the screen's directions. */
export function toScreen(box: Box, turn: QuarterTurn, { width, height }: Size): Box {
  const { left, top, right, bottom } = box;
  if (turn === 90) return { left: height - bottom, top: left, right: height - top, bottom: right };
  if (turn === 180) return { left: width - right, top: height - bottom, right: width - left, bottom: height - top };
  if (turn === 270) return { left: top, top: width - right, right: bottom, bottom: width - left };
  return box;
}

export function toLocal(box: Box, turn: QuarterTurn, layer: Size): Box {
  if (turn === 0 || turn === 180) return toScreen(box, turn, layer);
  return toScreen(box, turn === 90 ? 270 : 90, { width: layer.height, height: layer.width });
}

/** The corner, in the layer, of a bar that covers this place of the screen once it is turned back about its centre. */
export function uprightPosition({ x, y }: { x: number; y: number }, bar: Size, turn: QuarterTurn, layer: Size) {
  const { left, top, right, bottom } = toLocal(boxAt(x, y, bar), turn, layer);
  return { left: (left + right - bar.width) / 2, top: (top + bottom - bar.height) / 2 };
}
