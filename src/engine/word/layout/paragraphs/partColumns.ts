// Parts lines that were read across two cells of a table, or across the gutter between two columns.
import type { WordLine, WordParagraph, WordRun } from '../../../../shared/word/pageLayout';
import { groupBy, stretches } from '../../measures/groups';
import { largest, median, smallest } from '../../measures/numbers';
import { hasInk } from '../../measures/texts';
import type { NextId, Rule } from '../../scan/primitives';
import { isPlainText, remake } from './lineMeasures';
import { cutAt } from './runCuts';

/** One paragraph for each column that the lines reach into. */
export function partColumns(paragraph: WordParagraph, uprightRules: Rule[], nextId: NextId): WordParagraph[] {
  if (paragraph.rtl || !isPlainText(paragraph)) return [paragraph];
  const usualEnd = paragraph.lines.length >= 3 ? median(paragraph.lines.map(({ bbox }) => bbox[2])) : Infinity;
  const walls = paragraph.lines.map(line => [...rulesThrough(line, uprightRules), ...gutterBehind(line, usualEnd)]);
  const pieces = paragraph.lines.flatMap((line, index) => piecesOf(line, walls[index]!));
  if (pieces.length === paragraph.lines.length) return [paragraph];

  const allWalls = walls.flat();
  const columns = groupBy(pieces, ({ bbox }) => wallsBefore(bbox[0] + 1, allWalls));
  return columns.map(lines => ({ ...remake(paragraph, lines, nextId()), align: 'left' }));
}

const wallsBefore = (x: number, walls: number[]) => walls.filter(wall => wall < x).length;

/** Those that run from above the line down to its baseline, between two words. */
function rulesThrough(line: WordLine, rules: Rule[]): number[] {
  const [left, top, right] = line.bbox;
  const crossing = rules.filter(({ x0, y0, y1 }) => x0 > left && x0 < right && y0 <= top + 2 && y1 >= line.baseline);
  return crossing.map(({ x0 }) => x0).filter(x => line.runs.every(run => isBetweenWords(run, x)));
}

function isBetweenWords({ text, x0, x1, xs }: WordRun, x: number): boolean {
  if (x <= x0 + 0.5 || x >= x1 - 0.5) return true;
  return xs !== undefined && /\s/.test(text[xs.findLastIndex(left => left < x - 0.5)] ?? '');
}

/** A line that goes on, after a wide gap, where the other lines of its paragraph end. */
function gutterBehind({ runs }: WordLine, usualEnd: number): number[] {
  const next = runs.findIndex(run => run.x0 > usualEnd);
  const [before, after] = [runs[next - 1], runs[next]];
  return before && after && Math.abs(before.x1 - usualEnd) <= 1 && after.x0 - before.x1 >= after.size ? [usualEnd + 1] : [];
}

function piecesOf(line: WordLine, walls: number[]): WordLine[] {
  if (line.rtl || !walls.length) return [line];
  const cut = { ...line, runs: [...line.runs] };
  for (const x of walls) cutAt(cut, x);
  const columnOf = (run: WordRun) => wallsBefore(run.x0 + 0.5, walls);
  return stretches(cut.runs, (run, [first]) => columnOf(run) === columnOf(first!))
    .filter(runs => runs.some(hasInk))
    .map(runs => ({
      ...line,
      runs,
      bbox: [smallest(runs.map(run => run.x0)), line.bbox[1], largest(runs.map(inkEnd)), line.bbox[3]],
    }));
}

/** After a cut, a run's last space reaches to the next column. */
function inkEnd({ text, xs, x1 }: WordRun): number {
  return xs?.[text.trimEnd().length] ?? x1;
}
