// The upright box around four corners.
import type { Quad, Rect, Space } from '../../shared/pageSpaces';

export function quadBounds<S extends Space>([x0, y0, x1, y1, x2, y2, x3, y3]: Quad<S>): Rect<S> {
  return [Math.min(x0, x1, x2, x3), Math.min(y0, y1, y2, y3), Math.max(x0, x1, x2, x3), Math.max(y0, y1, y2, y3)];
}
