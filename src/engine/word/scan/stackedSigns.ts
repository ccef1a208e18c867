// Reads signs that a formula draws as two, one over the other, as the one that they make: congruent triangles are more than similar.
import type { PageModel } from '../../content/model';
import { retell, textRuns } from '../../paragraphs/runs';

const STACKED = new Map([['∼=', '≅']]);
// In text sizes.
const SAME_PLACE = 0.2;
const HIGHEST = 0.6;

/** Changes the model. */
export function joinStackedSigns(model: PageModel): void {
  const glyphs = textRuns(model).flatMap(run => run.glyphs.map(glyph => ({ run, glyph })));
  for (const [index, upper] of glyphs.entries()) {
    const lower = glyphs[index + 1];
    const sign = lower && STACKED.get(upper.glyph.unicode + lower.glyph.unicode);
    if (!sign) continue;
    const [across, up] = [0, 1].map(axis => upper.glyph.origin[axis]! - lower.glyph.origin[axis]!) as [number, number];
    const size = upper.run.userSize;
    if (Math.abs(across) > SAME_PLACE * size || up <= 0 || up > HIGHEST * size) continue;
    [upper.glyph.unicode, lower.glyph.unicode] = ['', sign];
    retell([upper.run, lower.run]);
  }
}
