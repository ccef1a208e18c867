// How a line looks from afar, which tells a heading from the text below it.
import { colourGap } from '../base/colours';
import type { PageModel, RGB, TextRun } from '../content/model';
import { fontStyle, letterCount } from './runs';

export interface Look {
  bold: boolean;
  size: number;
  colour: RGB;
}

/** The look of most of its letters; none without letters. */
export function lookOfLine(model: PageModel, runs: readonly TextRun[]): Look | undefined {
  const tally: { look: Look; letters: number }[] = [];
  for (const run of runs) {
    const letters = letterCount(run);
    if (letters === 0) continue;
    const { bold } = fontStyle(model.fonts.get(run.fontKey)!);
    const look = { bold, size: run.userSize, colour: run.fill };
    const same = tally.find(entry => lookChanges(entry.look, look) === 0);
    if (same) same.letters += letters;
    else tally.push({ look, letters });
  }
  return tally.sort((a, b) => b.letters - a.letters)[0]?.look;
}

/** In how many of weight, colour and size they differ. */
export function lookChanges(a: Look | undefined, b: Look | undefined): number {
  if (!a || !b) return 0;
  const sizesDiffer = Math.abs(a.size - b.size) > 0.06 * Math.max(a.size, b.size, 0.01);
  return [a.bold !== b.bold, colourGap(a.colour, b.colour) > 0.25, sizesDiffer].filter(Boolean).length;
}
