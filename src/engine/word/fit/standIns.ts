// Replaces the fonts that few computers have. A word processor would take one of its own choice, often without serifs
// and much wider, and no page would hold its text. Ours is of the same kind, and is stretched to the same width.
import { clamp } from '../../../shared/clamp';
import type { WordParagraph, WordRun } from '../../../shared/word/pageLayout';
import { groupBy } from '../measures/groups';
import { isNear, median, sum } from '../measures/numbers';
import { runsOf } from '../measures/texts';
import { lineHeightOf } from '../scan/wordFonts';
import { faceKey, type LetterWidths } from './LetterWidths';

const LEAST_COVERED = 0.9;
const [NARROWEST, WIDEST] = [0.5, 1.1];
const UNNOTICED = 0.03;

/** Changes the paragraphs. A font stays whose letters the stand-in lacks, as those of signs and of other scripts do. */
export function useStandIns(paragraphs: WordParagraph[], widths: LetterWidths): void {
  const rare = paragraphs.flatMap(runsOf).filter(run => run.standIn);
  const families = groupBy(rare, run => run.font).filter(runs => coveredShare(runs, widths) >= LEAST_COVERED);
  const replaced = new Set(families.map(runs => runs[0]!.font));

  for (const runs of groupBy(families.flat(), faceKey)) {
    const stretch = stretchOf(runs, widths);
    for (const run of runs) Object.assign(run, standInFor(run), { stretch });
  }
  for (const paragraph of paragraphs) if (replaced.has(paragraph.font)) Object.assign(paragraph, standInFor(paragraph));
}

function standInFor({ font, standIn = font }: Pick<WordRun, 'font' | 'standIn'>) {
  return { font: standIn, lineHeight: lineHeightOf(standIn) };
}

function coveredShare(runs: WordRun[], widths: LetterWidths): number {
  const covered = runs.flatMap(run => {
    const face = { ...run, ...standInFor(run) };
    return [...run.text.replace(/\s/g, '')].map(letter => Number(widths.ems(letter, face) !== undefined));
  });
  return sum(covered) / covered.length;
}

/** By whole words, since the spaces of a justified line say nothing about its font. */
function stretchOf(runs: WordRun[], widths: LetterWidths): number {
  const ratios = runs.flatMap(run => {
    const { text, xs, x1, script } = run;
    if (script || xs?.length !== text.length) return [];
    const standIn = { ...run, ...standInFor(run) };
    return [...text.matchAll(/\S{2,}/g)].map(
      ({ 0: word, index }) => ((xs[index + word.length] ?? x1) - xs[index]!) / widths.width(word, standIn),
    );
  });
  const ratio = median(ratios.filter(Number.isFinite));
  return ratio <= 0 || isNear(ratio, 1, UNNOTICED) ? 1 : Math.round(100 * clamp(ratio, NARROWEST, WIDEST)) / 100;
}
