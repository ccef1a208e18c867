// What ends a paragraph for the editor although the lines go on at the same step. Joined across these, a correction would set
// half a page anew, and a deleted line would pull a table's cells into the wrong rows.
import { transformRect } from '../../base/geometry';
import { flattenObjects, type PageModel } from '../../content/model';
import { seenBox } from '../../content/seenBox';
import type { AreDivided } from './blocks';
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

/** Blank lines divide, which a word processor draws as a space; so do the rules between a table's rows. */
export function dividersOf(model: PageModel): AreDivided {
  const rulesNear = indexBy(levelRules(model), rule => rule.y);
  return (above, below) => {
    if (!above.text.trim() || !below.text.trim()) return true;
    const top = above.baseline + UNDERLINE * above.mainRun.userSize;
    const bottom = below.baseline - STRIKE * below.mainRun.userSize;
    return firstOf(rulesNear((top + bottom) / 2, (bottom - top) / 2), rule => runsBetween(rule, above, below)) !== undefined;
  };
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
