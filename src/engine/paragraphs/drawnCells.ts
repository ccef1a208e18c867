// What the lines of a page's tables tell of its text: which lines they part, and how wide the cell around a line is.
import type { Rect } from '../base/geometry';
import type { PageModel } from '../content/model';
import type { Rule } from '../drawn/drawing';
import { drawnTables } from '../drawn/drawnTables';
import type { AreDivided } from './blocks';
import { drawnRules } from './drawnRules';
import type { Line } from './lines';
import { firstOf, indexBy } from './sortedLists';

export interface DrawnCells {
  isRuleBetween: AreDivided;
  /** In layout space, where the page draws both of its sides. */
  around(line: Line): Rect | undefined;
}

/** In text sizes: an underline lies closer below its baseline, and a stroke through the next line closer above that. */
const [UNDERLINE, STRIKE] = [0.1, 0.5];
/** In text sizes: how far above the baseline the middle of most letters is. */
const MIDDLE = 0.3;

const widthOf = ([left, , right]: Rect) => right - left;

export function drawnCells(model: PageModel): DrawnCells {
  const drawn = drawnRules(model);
  const tables = drawnTables(drawn);
  const levelRules = drawn.filter(({ vertical }) => !vertical);
  const anyNear = indexBy(levelRules, ({ y0 }) => y0);
  const rules = tables.flatMap(table => table.rules);
  const closed = tables.flatMap(({ cells }) => cells).filter(({ borders }) => borders.left && borders.right);
  const cells = closed.map(({ bbox }) => bbox).sort((a, b) => widthOf(a) - widthOf(b));
  const isLevel = (rule: Rect) => widthOf(rule) > rule[3] - rule[1];
  const levelNear = indexBy(rules.filter(isLevel), ([, y]) => y);
  const uprightNear = indexBy(
    rules.filter(rule => !isLevel(rule)),
    ([x]) => x,
  );
  const middleOf = ({ baseline, mainRun }: Line) => baseline - MIDDLE * mainRun.userSize;
  return {
    isRuleBetween(above, below) {
      const [from, to] = [Math.max(above.box[0], below.box[0]), Math.min(above.box[2], below.box[2])];
      const x = (from + to) / 2;
      if (from < to) {
        const [top, bottom] = [
          above.baseline + UNDERLINE * above.mainRun.userSize,
          below.baseline - STRIKE * below.mainRun.userSize,
        ];
        const near = levelNear((top + bottom) / 2, (bottom - top) / 2);
        if (firstOf(near, ([left, , right]) => left <= x && x <= right)) return true;
        return firstOf(anyNear((top + bottom) / 2, (bottom - top) / 2), rule => runsBetween(rule, above, below)) !== undefined;
      }
      const isBeside = ([, top, , bottom]: Rect) =>
        [above, below].some(line => top <= middleOf(line) && middleOf(line) <= bottom);
      return firstOf(uprightNear(x, (from - to) / 2 + 1), isBeside) !== undefined;
    },
    around(line) {
      const [x, y] = [(line.box[0] + line.box[2]) / 2, middleOf(line)];
      return cells.find(([left, top, right, bottom]) => left <= x && x <= right && top <= y && y <= bottom);
    },
  };
}

/** In points: by so much a cell's border is longer than its text, and an underline is not. */
const OVERHANG = 1;

function runsBetween({ x0: left, x1: right }: Rule, { box: above, mainRun }: Line, { box: below }: Line): boolean {
  const spansBoth = left <= Math.max(above[0], below[0]) + OVERHANG && right >= Math.min(above[2], below[2]) - OVERHANG;
  const isLonger = left < Math.min(above[0], below[0]) - OVERHANG || right > Math.max(above[2], below[2]) + OVERHANG;
  // Running text below a table is wider than the cell above it. An underline may be longer than its words by a blank.
  const isOfCell = left < above[0] - mainRun.userSize || right > above[2] + mainRun.userSize;
  return spansBoth && (isLonger || isOfCell);
}
