// Puts on the runs what the page shows around them: underlines, strike-throughs and links.
import type { WordLine } from '../../../../shared/word/pageLayout';
import { middleY, overlap, overlapX } from '../../measures/boxes';
import { isNear } from '../../measures/numbers';
import { hasInk } from '../../measures/texts';
import type { Link, Rule } from '../../scan/primitives';
import { lineSize } from './lineMeasures';
import { runsWithin } from './runCuts';

/** Answers the rules that mark text. */
export function markLines(lines: WordLine[], rules: Rule[]): Set<Rule> {
  const used = new Set<Rule>();
  const upright = rules.filter(rule => rule.vertical);
  for (const rule of rules.filter(({ vertical, x0, x1 }) => !vertical && x1 - x0 >= 2)) {
    for (const line of lines) {
      const mark = markOf(rule, line);
      if (!mark || isSideOfBox(rule, upright)) continue;
      const marked = runsWithin(line, rule.x0, rule.x1).filter(hasInk);
      // Raised letters have their underline where others would be struck through.
      const isUnderRaised = mark === 'strike' && marked.every(({ script }) => script === 'super');
      for (const run of marked) {
        run[isUnderRaised ? 'underline' : mark] = true;
        used.add(rule);
      }
    }
  }
  return used;
}

/** The foot of a tight cell lies where an underline would. */
function isSideOfBox({ x0, x1, y0: y }: Rule, upright: Rule[]): boolean {
  const reaching = upright.filter(({ y0, y1 }) => y1 - y0 >= 3 && y >= y0 - 2.5 && y <= y1 + 2.5);
  return [x0, x1].every(end => reaching.some(rule => isNear(rule.x0, end, 2.5)));
}

function markOf({ x0, x1, y0, width }: Rule, line: WordLine): 'underline' | 'strike' | undefined {
  if (overlap(x0, x1, line.bbox[0], line.bbox[2]) < 0.6 * (x1 - x0)) return undefined;
  const size = lineSize(line);
  // The first line of a table, under its title.
  if (line.bbox[0] - x0 > size && x1 - line.bbox[2] > size) return undefined;
  if (width > Math.max(2.5, 0.2 * size)) return undefined;
  const emsBelow = (y0 - line.baseline) / size;
  if (emsBelow >= -0.05 && emsBelow <= 0.35) return 'underline';
  return emsBelow >= -0.5 && emsBelow <= -0.15 ? 'strike' : undefined;
}

export function markLinks(lines: WordLine[], links: Link[]): void {
  for (const { rect, uri } of links) {
    for (const line of lines) {
      const middle = middleY(line.bbox);
      if (middle < rect[1] - 2 || middle > rect[3] + 2 || overlapX(line.bbox, rect) < 1) continue;
      for (const run of runsWithin(line, rect[0], rect[2])) run.link = uri;
    }
  }
}
