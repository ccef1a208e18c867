// Marks the text whose letters climb, as those of Nastaliq do: its lines can't be told by the heights of their letters.
import type { PlacedLetter } from '../../shared/text/placedLetters';
import { climbs, mayClimb } from '../../shared/text/nastaliq';
import { concat, type Point } from '../base/geometry';
import { flattenObjects, type Glyph, type PageModel, type TextRun } from './model';

/** In user space. */
export interface PlacedGlyph extends PlacedLetter {
  glyph: Glyph;
  /** One unit along its line. */
  along: Point;
}

export function markClimbingText(model: PageModel): void {
  const runs = flattenObjects(model.objects).filter(object => object.kind === 'text');
  const arabic = runs.filter(run => mayClimb(run.actualText ?? run.text));
  // Of one font, a file may hold several parts.
  const fontOf = ({ fontKey }: TextRun) => model.fonts.get(fontKey)?.baseName;
  for (const font of new Set(arabic.map(fontOf))) {
    if (!climbs(arabic.filter(run => fontOf(run) === font).flatMap(placedGlyphs))) continue;
    for (const run of runs) if (fontOf(run) === font) run.climbs = true;
  }
}

export function placedGlyphs(run: TextRun): PlacedGlyph[] {
  const [a, b] = concat(run.textMatrix, run.ctm);
  const length = Math.hypot(a, b) || 1;
  const [dx, dy] = [a / length, b / length];
  const spacing = (run.charSpacing * run.hScale) / 100;
  return run.glyphs.map(glyph => {
    const {
      origin: [x, y],
      advance,
      unicode,
    } = glyph;
    const start = x * dx + y * dy;
    const end = start + Math.abs((advance - spacing) * run.userScale[0]);
    return { text: run.actualText ?? unicode, start, end, baseline: y * dx - x * dy, size: run.userSize, glyph, along: [dx, dy] };
  });
}
