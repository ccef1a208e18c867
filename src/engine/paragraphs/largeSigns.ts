// Sums, unions, integrals and large brackets of formulas hang from the point at which they are drawn, high above the line that
// they stand in. Here they get the baseline of the text beside them.
import type { PageModel } from '../content/model';
import { drawnMatrix, type PlacedRun } from './runs';
import { indexBy } from './sortedLists';

// All in text sizes.
/** How far above its baseline a sign may be hung: the smallest ones, and brackets of three lines. */
const [LEAST_HANG, MOST_HANG] = [0.5, 1.9];
/** How far away the text is at most, with the limits of a sum between them. */
const REACH = 3;

/** How many times deeper than high a font of such signs is. */
const HANGING = 2;
const ROOT = '\u221a';
/** How far apart the baselines of one line lie at most, and how near its next letter stands. */
const [SAME_LINE, BESIDE] = [0.3, 1];

function hangs(model: PageModel, { run }: PlacedRun): boolean {
  const { ascent, descent } = model.fonts.get(run.fontKey)!;
  const [a, b, c, d] = drawnMatrix(run);
  // Files printed by way of PostScript turn both the letters over and the lines that they stand in.
  const [above, below] = a * d < b * c ? [-descent, ascent] : [ascent, -descent];
  return below > HANGING * Math.max(above, 1);
}

/** A root's sign is drawn from its top also in a font whose other signs stand on the line: then nothing stands there with it. */
function isHungRoot(sign: PlacedRun, runs: readonly PlacedRun[]): boolean {
  const { text, size, baseline, left, right } = sign;
  const isBeside = (other: PlacedRun) =>
    Math.abs(other.baseline - baseline) < SAME_LINE * size &&
    Math.max(other.left - right, left - other.right) < BESIDE * size &&
    other.text.trim() !== ROOT;
  return text.trim() === ROOT && !runs.some(isBeside);
}

export function withLargeSignsInLine(model: PageModel, runs: readonly PlacedRun[]): PlacedRun[] {
  const signs = new Set(runs.filter(run => hangs(model, run) || isHungRoot(run, runs)));
  if (signs.size === 0) return [...runs];
  const near = indexBy(
    runs.filter(run => !signs.has(run) && run.text.trim()),
    run => run.baseline,
  );
  return runs.map(sign => {
    if (!signs.has(sign)) return sign;
    const { size, baseline, left, right } = sign;
    const gapTo = (other: PlacedRun) => Math.max(0, other.left - right, left - other.right);
    const beside = [...near(baseline + ((LEAST_HANG + MOST_HANG) / 2) * size, ((MOST_HANG - LEAST_HANG) / 2) * size)]
      .filter(other => other.size >= 0.9 * size && gapTo(other) <= REACH * size)
      .sort((a, b) => gapTo(a) - gapTo(b))[0];
    return beside ? { ...sign, baseline: beside.baseline, isLargeSign: true } : sign;
  });
}
