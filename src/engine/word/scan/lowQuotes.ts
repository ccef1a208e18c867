// Reads the opening quotes that older TeX documents draw as closing ones, moved down to the baseline. Where they are drawn, they would
// stand below their line, as a text of their own.
import { point, translate, transformRect } from '../../base/geometry';
import type { PageModel } from '../../content/model';
import { textRuns } from '../../paragraphs/runs';

const LOWERED = new Map([
  ['”', '„'],
  ['’', '‚'],
]);
// In text sizes.
const [LEAST_DROP, MOST_DROP] = [0.4, 0.8];
const CLOSE = 0.3;

/** Changes the model: they get the baseline of the word that they open. */
export function raiseLowQuotes(model: PageModel): void {
  const runs = textRuns(model);
  for (const [index, quote] of runs.entries()) {
    const opening = LOWERED.get(quote.text);
    const next = runs[index + 1]?.glyphs[0];
    if (!opening || !next || quote.glyphs.length > 1) continue;
    const [sign] = quote.glyphs;
    const up = next.origin[1] - sign!.origin[1];
    const gap = next.origin[0] - quote.bbox[2];
    const size = quote.userSize;
    if (up < LEAST_DROP * size || up > MOST_DROP * size || Math.abs(gap) > CLOSE * size) continue;
    const raise = translate(0, up);
    quote.text = sign!.unicode = opening;
    quote.bbox = sign!.bbox = transformRect(quote.bbox, raise);
    sign!.origin = point(sign!.origin, raise);
  }
}
