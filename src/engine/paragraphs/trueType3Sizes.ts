// A Type 3 font may draw its letters at any multiple of the size that is set: bitmap fonts are often set at a tenth of a point.
import type { PageModel } from '../content/model';
import { glyphSpans, textRuns } from './runs';

/** In text sizes: the mean width of a usual font's letters, and the most that is believed. */
const USUAL_WIDTH = 0.5;
const WIDEST = 2.5;

/** Changes the drawn size of such runs to what their letters' widths suggest. */
export function trueType3Sizes(model: PageModel): void {
  for (const { key, subtype } of model.fonts.values()) {
    if (subtype !== 'Type3') continue;
    const runs = textRuns(model).filter(run => run.fontKey === key && run.userSize > 0);
    const widths = runs.flatMap(run => glyphSpans(run).map(([start, end]) => (end - start) / run.userSize));
    const meanWidth = widths.reduce((sum, width) => sum + width, 0) / widths.length;
    if (meanWidth > WIDEST) for (const run of runs) run.userSize *= meanWidth / USUAL_WIDTH;
  }
}
