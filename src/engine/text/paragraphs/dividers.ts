// What ends a paragraph for the editor although the lines go on at the same step. Joined across these, a correction would set
// half a page anew, and a deleted line would pull a table's cells into the wrong rows.
import { transformRect } from '../../base/geometry';
import { flattenObjects, type PageModel } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import type { AreDivided, FindDividers } from './blocks';
import { layoutBasis } from './layoutBasis';
import type { Line } from './lines';
import { firstOf, indexBy } from './sortedLists';

/** A level line, in layout space. */
interface Rule {
  y: number;
  left: number;
  right: number;
}

/** In points: a filled shape that is higher is a background. */
const THICKEST_RULE = 3;
/** In text sizes: an underline lies closer below its baseline, and a stroke through the next line closer above that. */
const [UNDERLINE, STRIKE] = [0.2, 0.5];
/** In points: by so much a cell's border is longer than its text, and an underline is not. */
const OVERHANG = 1;

/** In text sizes. */
const SAME_ROW = 0.3;
const COLUMN_REACH = 8;
const NARROWEST_TEXT = 12;
const FIGURES = /^[\p{Sc}\s(+\u2212-]*\p{N}[\p{N}\s.,:/'\u2019%\p{Sc})]*$/u;

/** Blank lines divide, which a word processor draws as a space; so do the rules between a table's rows, and figures in each. */
export function dividersOf(model: PageModel): FindDividers {
  const rulesNear = indexBy(levelRules(model), rule => rule.y);
  const isRuled = (above: Line, below: Line) => {
    const top = above.baseline + UNDERLINE * above.mainRun.userSize;
    const bottom = below.baseline - STRIKE * below.mainRun.userSize;
    return firstOf(rulesNear((top + bottom) / 2, (bottom - top) / 2), rule => runsBetween(rule, above, below)) !== undefined;
  };
  return lines => {
    const haveFigures = figureRows(lines);
    return (above, below) => !above.text.trim() || !below.text.trim() || haveFigures(above, below) || isRuled(above, below);
  };
}

/** Answers whether the rows of two lines have figures that stand in one column. */
function figureRows(lines: readonly Line[]): AreDivided {
  const figures = lines.filter(line => FIGURES.test(line.text));
  const figuresNear = indexBy(figures, line => line.baseline);
  const figuresIn = ({ baseline, mainRun }: Line) => [...figuresNear(baseline, SAME_ROW * mainRun.userSize)];
  const startsNear = indexBy(lines, line => line.box[0]);
  // Beside running text, a table may stand that has nothing to do with it.
  const isRunningText = ({ box: [left, , right], baseline, mainRun: { userSize } }: Line) => {
    const isInColumn = (line: Line) => Math.abs(line.baseline - baseline) <= COLUMN_REACH * userSize;
    const widths = [...startsNear(left, OVERHANG)].filter(isInColumn).map(line => line.box[2] - left);
    const longest = Math.max(right - left, ...widths);
    return longest >= NARROWEST_TEXT * userSize && widths.filter(width => width >= 0.85 * longest).length > 0.6 * widths.length;
  };
  const standInRows = (above: Line, below: Line) =>
    figuresIn(above).some(figure => figuresIn(below).some(next => standInColumn(figure, next)));
  return (above, below) => standInRows(above, below) && !isRunningText(above);
}

/** The lines of a contract or a draft are often numbered, and no table for that. */
function standInColumn(above: Line, below: Line): boolean {
  const isEven = [0, 2].some(side => Math.abs(above.box[side]! - below.box[side]!) <= OVERHANG);
  return isEven && Number(below.text) !== Number(above.text) + 1;
}

function levelRules(model: PageModel): Rule[] {
  const { userToLayout } = layoutBasis(model);
  return flattenObjects(model.objects).flatMap(object => {
    if (object.kind !== 'path') return [];
    const [left, top, right, bottom] = transformRect(seenBox(model, object), userToLayout);
    const isRuled = object.paint.stroke || (object.paint.fill && bottom - top <= THICKEST_RULE);
    return isRuled ? [top, bottom].map(y => ({ y, left, right })) : [];
  });
}

function runsBetween({ left, right }: Rule, { box: above }: Line, { box: below }: Line): boolean {
  const spansBoth = left <= Math.max(above[0], below[0]) + OVERHANG && right >= Math.min(above[2], below[2]) - OVERHANG;
  return spansBoth && (left < Math.min(above[0], below[0]) - OVERHANG || right > Math.max(above[2], below[2]) + OVERHANG);
}
