// The levels that zooming in and out goes through. 1 is 100 %.
import { clamp } from '../../../shared/clamp';
import { MAX_ZOOM, MIN_ZOOM } from '../../../shared/limits';

const ZOOM_STEPS = [
  0.1, 0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5, 6, 8, 12, 16, 24, 32, 48, 64,
];

export function clampZoom(zoom: number): number {
  return clamp(zoom, MIN_ZOOM, MAX_ZOOM);
}

/** The next level above (1) or below (-1). A zoom that is all but on a level counts as that level. */
export function stepZoom(current: number, direction: 1 | -1): number {
  const slack = Math.abs(current) * 0.001;
  if (direction > 0) return ZOOM_STEPS.find(step => step > current + slack) ?? MAX_ZOOM;
  return ZOOM_STEPS.findLast(step => step < current - slack) ?? MIN_ZOOM;
}
