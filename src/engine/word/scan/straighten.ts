// Reads a scan that lies askew as if it lay straight. Otherwise each line would climb into the next, and be torn there.
import { concat, translate, type Matrix } from '../../base/geometry';
import { median, sum } from '../../base/numbers';
import type { PageModel } from '../../content/model';
import { changeBasis, layoutBasis } from '../../paragraphs/layoutBasis';
import { drawnMatrix, INVISIBLE_MODE, letterCount, textRuns } from '../../paragraphs/runs';

/** In radians. Text that climbs more was turned on purpose. */
const [LEAST_TILT, MOST_TILT] = [0.003, 0.12];
/** Of the page's letters: else the recognised ones are not what it is read by. */
const LEAST_HIDDEN = 0.67;

/** By the recognised words, which lie as the scan does. */
export function straighten(model: PageModel): void {
  const runs = textRuns(model);
  const hidden = runs.filter(run => run.renderMode === INVISIBLE_MODE);
  if (!hidden.length || sum(hidden.map(letterCount)) < LEAST_HIDDEN * sum(runs.map(letterCount))) return;

  const { userToLayout, width, height } = layoutBasis(model);
  const tilt = median(
    hidden.flatMap(run => {
      const [a, b] = concat(drawnMatrix(run), userToLayout);
      return Array<number>(letterCount(run)).fill(Math.atan2(b, a));
    }),
  );
  if (!(Math.abs(tilt) >= LEAST_TILT && Math.abs(tilt) <= MOST_TILT)) return;
  const [cos, sin] = [Math.cos(tilt), Math.sin(tilt)];
  const back: Matrix = [cos, -sin, sin, cos, 0, 0];
  const aroundMiddle = concat(concat(translate(-width / 2, -height / 2), back), translate(width / 2, height / 2));
  changeBasis(model, concat(userToLayout, aroundMiddle));
}
