// Parts text that lies on other text, as after a correction that ran into the next paragraph: it is no one line with it.
import type { Matrix } from '../base/geometry';
import { STRIKE_REACH } from './lineText';
import { isPageRun, MARK_SIZE, type Row } from './rows';
import { dominantOf, leftToRight, lettersOf, type LetterOfRun } from './runs';

/** In text sizes: how much of a text covers other text, before it is no matter of kerning and accents. */
const MOST_COVERED = 3;
/** The share of a letter, and of a text's letters, that lies on others. */
const COVERING = 0.4;

/** A row for each layer, in the order in which they were painted. */
export function layersOf(row: Row, userToLayout: Matrix): Row[] {
  const words = row.filter(run => isPageRun(run) && run.text.trim());
  if (!mayCover(words)) return [row];
  const { size } = dominantOf(words);
  const text = words.filter(run => run.size > MARK_SIZE * size && !run.isLargeSign);
  const letters = new Map(text.map(run => [run, lettersOf(run, userToLayout).filter(letter => letter.text.trim())]));
  const lettersIn = (runs: Row) => runs.flatMap(run => letters.get(run) ?? []);
  const widthOf = (some: LetterOfRun[]) => some.reduce((sum, { start, end }) => sum + end - start, 0);

  const layers: Row[] = [[]];
  for (const piece of piecesAsPainted(row)) {
    const below = lettersIn(layers.at(-1)!);
    const own = lettersIn(piece);
    const covered = widthOf(own.filter(letter => below.some(other => covers(letter, other))));
    if (covered > MOST_COVERED * size && covered > COVERING * widthOf(own)) layers.push([]);
    layers.at(-1)!.push(...piece);
  }
  return layers;
}

/** Runs that were painted one behind the other. Some programs write each letter as one. */
function piecesAsPainted(row: Row): Row[] {
  const pieces: Row[] = [];
  for (const run of row.toSorted((a, b) => a.run.z - b.run.z)) {
    const last = pieces.at(-1)?.at(-1);
    if (last && Math.abs(run.left - last.right) <= run.size) pieces.at(-1)!.push(run);
    else pieces.push([run]);
  }
  return pieces;
}

/** Most rows are done with here, by the boxes of their runs. */
function mayCover(words: Row): boolean {
  let [reach, covered] = [-Infinity, 0];
  for (const { left, right, size } of leftToRight(words)) {
    covered += Math.max(0, Math.min(reach, right) - left) / size;
    reach = Math.max(reach, right);
  }
  return covered > MOST_COVERED;
}

/** Bold text is often struck twice, and no other text for that. */
function covers(a: LetterOfRun, b: LetterOfRun): boolean {
  if (a.text === b.text && Math.abs(a.start - b.start) <= STRIKE_REACH * a.size) return false;
  const shared = Math.min(a.end, b.end) - Math.max(a.start, b.start);
  return shared > COVERING * Math.min(a.end - a.start, b.end - b.start) && shared > 0;
}
