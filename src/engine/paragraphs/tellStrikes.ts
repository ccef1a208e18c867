// Of text that is struck twice to look bold, some programs say that the second strike reads as nothing. It is drawn all the same, and
// has to change with the first.
import { distance } from '../base/geometry';
import { Grid } from '../base/Grid';
import type { Glyph, PageModel, TextRun } from '../content/model';
import { STRIKE_REACH } from './lineText';
import { textRuns } from './runs';

/** In points: most letters are smaller. */
const CELL = 12;

/** Makes such strikes read as their letters do. */
export function tellStrikes(model: PageModel): void {
  const runs = textRuns(model);
  const silent = runs.filter(({ actualText, glyphs }) => actualText === '' && glyphs.length > 0);
  if (!silent.length) return;
  const told = new Grid<Glyph>(CELL);
  for (const { actualText, glyphs } of runs) if (actualText !== '') for (const glyph of glyphs) told.add(glyph.bbox, glyph);
  const repeats = ({ glyphs: [first], userSize }: TextRun) =>
    told
      .near(first!.bbox)
      .some(({ unicode, origin }) => unicode === first!.unicode && distance(origin, first!.origin) <= STRIKE_REACH * userSize);
  for (const run of silent.filter(repeats)) {
    delete run.actualText;
    delete run.actualTextSpan;
  }
}
