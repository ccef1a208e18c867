// Finds the frames that browsers draw around a word of code, or the name of a key, amid a sentence: they part nothing.
import type { Rect } from '../base/geometry';
import type { Row } from './rows';
import { boxAround } from './runs';
import { indexBy } from './sortedLists';

// In text sizes.
/** A line's height. */
const [LOWEST, HIGHEST] = [0.8, 2];
/** Between the frame and the word in it. Cells and fields are wider than what they hold. */
const ROOM_INSIDE = 0.6;
/** Between the frame and the word beside it: a blank and some room, since a corrected line draws no blanks. */
const ROOM_OUTSIDE = 0.6;
/** In points: the frames of cells share their sides. */
const SAME_SIDE = 1;

export function withoutWordFrames(ruledBoxes: readonly Rect[], rows: readonly Row[]): Rect[] {
  const rowsNear = indexBy(
    rows.filter(row => row.length > 0),
    row => row[0]!.baseline,
  );
  const indexSides = () =>
    indexBy(
      ruledBoxes.flatMap(box => [box[0], box[2]].map(x => ({ x, box }))),
      side => side.x,
    );
  let sidesNear: ReturnType<typeof indexSides> | undefined;
  const touchesOther = (box: Rect) =>
    [box[0], box[2]].some((x, side) =>
      [...(sidesNear ??= indexSides())(x, SAME_SIDE)].some(({ box: other }) => {
        const isBeside = Math.abs(other[side === 0 ? 2 : 0] - x) <= SAME_SIDE;
        return isBeside && other[1] < box[3] && other[3] > box[1];
      }),
    );
  const framesWord = (box: Rect) => {
    const [left, top, right, bottom] = box;
    return [...rowsNear((top + bottom) / 2, (bottom - top) / 2)].some(row => {
      const isInside = (run: Row[number]) => (run.left + run.right) / 2 > left && (run.left + run.right) / 2 < right;
      const inside = row.flatMap(run => run.parts ?? [run]).filter(isInside);
      if (inside.length === 0) return false;
      const { size } = inside[0]!;
      const [from, , to] = boxAround(inside);
      const isClose = (room: number, most: number) => room >= -0.1 * size && room <= most * size;
      const hasHeight = bottom - top >= LOWEST * size && bottom - top <= HIGHEST * size;
      const isBeside = (run: Row[number]) => isClose(left - run.right, ROOM_OUTSIDE) || isClose(run.left - right, ROOM_OUTSIDE);
      return hasHeight && isClose(from - left, ROOM_INSIDE) && isClose(right - to, ROOM_INSIDE) && row.some(run => isBeside(run));
    });
  };
  return ruledBoxes.filter(box => !framesWord(box) || touchesOther(box));
}
