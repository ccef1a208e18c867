// Chooses a page's layout space: the quarter turn in which its main text reads from left to right.
import { concat, invert, transformRect, translate, type Matrix } from '../base/geometry';
import type { PageModel } from '../content/model';
import { drawnMatrix, letterCount, textRuns, writesVertically } from './runs';

export interface LayoutBasis {
  /** Quarter turns of the reading direction, from user space's +x towards +y. */
  turn: number;
  userToLayout: Matrix;
  layoutToUser: Matrix;
  layoutToPage: Matrix;
  /** Turns an upright text matrix into one that reads in this direction. */
  textToUser: Matrix;
  /** Of the crop box, as seen in this space. */
  width: number;
  height: number;
}

/** From user space, for each turn. Each is its own inverse, and its first two numbers are the reading direction. */
const TURNS: Matrix[] = [
  [1, 0, 0, -1, 0, 0],
  [0, 1, 1, 0, 0, 0],
  [-1, 0, 0, 1, 0, 0],
  [0, -1, -1, 0, 0, 0],
];
const FLIP: Matrix = [1, 0, 0, -1, 0, 0];
const QUARTER = Math.PI / 2;
/** The rise over the run up to which text counts as level. */
export const LEVEL_SLOPE = 0.05;
/** How many times the letters of the shown direction another one needs in order to win. */
const CLEAR_MAJORITY = 1.5;

const chosen = new WeakMap<PageModel, LayoutBasis>();

export function basisFor({ cropBox, userToPage }: Pick<PageModel, 'cropBox' | 'userToPage'>, turn: number): LayoutBasis {
  const linear = TURNS[turn]!;
  const [left, top, right, bottom] = transformRect(cropBox, linear);
  const userToLayout = concat(linear, translate(-left, -top));
  const layoutToUser = invert(userToLayout);
  return {
    turn,
    userToLayout,
    layoutToUser,
    layoutToPage: concat(layoutToUser, userToPage),
    textToUser: concat(FLIP, linear),
    width: right - left,
    height: bottom - top,
  };
}

export function layoutBasis(model: PageModel): LayoutBasis {
  const basis = chosen.get(model) ?? basisFor(model, readingTurn(lettersPerTurn(model), shownTurn(model.userToPage)));
  chosen.set(model, basis);
  return basis;
}

/** For a model that holds only a part of the page. */
export function shareBasis(model: PageModel, part: PageModel): void {
  chosen.set(part, layoutBasis(model));
}

/** For a page that is to be read as if it lay otherwise. */
export function changeBasis(model: PageModel, userToLayout: Matrix): void {
  const layoutToUser = invert(userToLayout);
  chosen.set(model, { ...layoutBasis(model), userToLayout, layoutToUser, layoutToPage: concat(layoutToUser, model.userToPage) });
}

function readingTurn(letters: number[], shown: number): number {
  const most = Math.max(...letters);
  return most > CLEAR_MAJORITY * letters[shown]! ? letters.indexOf(most) : shown;
}

function lettersPerTurn(model: PageModel): number[] {
  const letters = [0, 0, 0, 0];
  for (const run of textRuns(model)) {
    const [a, b] = drawnMatrix(run);
    if (writesVertically(model, run) || !Number.isFinite(a + b) || (a === 0 && b === 0)) continue;
    const angle = Math.atan2(b, a);
    const quarters = Math.round(angle / QUARTER);
    if (Math.abs(angle - quarters * QUARTER) <= Math.atan(LEVEL_SLOPE)) letters[(quarters + 4) % 4]! += letterCount(run);
  }
  return letters;
}

/** The turn that reads to the right on the page as shown. */
function shownTurn([a, , c]: Matrix): number {
  const pointsRight = ([dx, dy]: Matrix) => dx * a + dy * c > 0.5 * Math.hypot(a, c) + 1e-9;
  return Math.max(0, TURNS.findLastIndex(pointsRight));
}
