// Tells typewriter fonts by their letters, where not even a name does.
import { spokenFamily } from '../../../shared/text/fontNames';
import type { PageModel } from '../../content/model';
import { textRuns } from '../../paragraphs/runs';

const [NARROW, WIDE] = [/^[ijl.,:;'|!]$/, /^[mwMW@]$/];
/** In thousandths of the size. */
const SAME_WIDTH = 2;

/** Changes the fonts of the model. */
export function markTypewriters(model: PageModel): void {
  const widths = new Map<string, { narrow: Set<number>; wide: Set<number> }>();
  for (const { fontKey, size, charSpacing, glyphs } of textRuns(model)) {
    if (!widths.has(fontKey)) widths.set(fontKey, { narrow: new Set(), wide: new Set() });
    const { narrow, wide } = widths.get(fontKey)!;
    for (const { unicode, advance } of glyphs) {
      const width = Math.round((1000 * (advance - charSpacing)) / size);
      if (NARROW.test(unicode)) narrow.add(width);
      else if (WIDE.test(unicode)) wide.add(width);
    }
  }
  for (const [key, { narrow, wide }] of widths) {
    const font = model.fonts.get(key);
    const all = [...narrow, ...wide];
    if (font && !spokenFamily(font.baseName) && narrow.size && wide.size && Math.max(...all) - Math.min(...all) <= SAME_WIDTH)
      model.fonts.set(key, { ...font, fixedPitch: true });
  }
}
