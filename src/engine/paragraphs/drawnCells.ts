// What the lines of a page's tables tell of its text: which of its lines they part, and how wide the cell around one is.
import type { Rect } from '../base/geometry';
import type { PageModel } from '../content/model';
import type { Rule } from '../drawn/drawing';
import { drawnTables } from '../drawn/drawnTables';
import type { AreDivided } from './blocks';
import { drawnRules } from './drawnRules';
import type { Line } from './lines';
import { firstOf, indexBy } from './sortedLists';

export interface DrawnCells {
  areParted: AreDivided;
  /** In layout space, where the page draws both of its sides. */
  around(line: Line): Rect | undefined;
}

/** In text sizes: an underline lies closer below its baseline, and a stroke through the next line closer above that. */
const [UNDERLINE, STRIKE] = [0.1, 0.5];
/** In text sizes: how far above the baseline the middle of most letters is. */
const MIDDLE = 0.3;
/** In points: by so much a cell's border is longer than its text, and an underline is not. */
const OVERHANG = 1;

export function drawnCells(model: PageModel): DrawnCells {
  const rules = drawnRules(model);
  const tables = drawnTables(rules);
  const ofTables = tables.flatMap(table => table.rules);
  const crossNear = indexBy(ofTables.filter(isLevel), ([, y]) => y);
  const sidesNear = indexBy(
    ofTables.filter(rule => !isLevel(rule)),
    ([x]) => x,
  );
  const levelNear = indexBy(
    rules.filter(({ vertical }) => !vertical),
    ({ y0 }) => y0,
  );

  const closed = tables.flatMap(({ cells }) => cells).filter(({ borders }) => borders.left && borders.right);
  const cells = closed.map(({ bbox }) => bbox).sort((a, b) => widthOf(a) - widthOf(b));
  return {
    areParted(above, below) {
      const [from, to] = [Math.max(above.box[0], below.box[0]), Math.min(above.box[2], below.box[2])];
      const x = (from + to) / 2;
      if (from >= to) {
        const isBeside = ([, top, , bottom]: Rect) => [above, below].map(middleOf).some(y => top <= y && y <= bottom);
        return firstOf(sidesNear(x, (from - to) / 2 + OVERHANG), isBeside) !== undefined;
      }
      const top = above.baseline + UNDERLINE * above.mainRun.userSize;
      const bottom = below.baseline - STRIKE * below.mainRun.userSize;
      const between: [number, number] = [(top + bottom) / 2, (bottom - top) / 2];
      return (
        firstOf(crossNear(...between), ([left, , right]) => left <= x && x <= right) !== undefined ||
        firstOf(levelNear(...between), rule => isBorderOf(rule, above, below)) !== undefined
      );
    },
    around(line) {
      const [x, y] = [(line.box[0] + line.box[2]) / 2, middleOf(line)];
      return cells.find(([left, top, right, bottom]) => left <= x && x <= right && top <= y && y <= bottom);
    },
  };
}

const widthOf = ([left, , right]: Rect) => right - left;
const isLevel = (rule: Rect) => widthOf(rule) > rule[3] - rule[1];
const middleOf = ({ baseline, mainRun }: Line) => baseline - MIDDLE * mainRun.userSize;

/** Of whatever: a line across a list has no sides. */
function isBorderOf({ x0: left, x1: right }: Rule, { box: above, mainRun }: Line, { box: below }: Line): boolean {
  const spansShared = left <= Math.max(above[0], below[0]) + OVERHANG && right >= Math.min(above[2], below[2]) - OVERHANG;
  const isLonger = left < Math.min(above[0], below[0]) - OVERHANG || right > Math.max(above[2], below[2]) + OVERHANG;
  // Running text below a table is wider than the cell above it. An underline may be longer than its words by a blank.
  const isOfCell = left < above[0] - mainRun.userSize || right > above[2] + mainRun.userSize;
  return spansShared && (isLonger || isOfCell);
}
