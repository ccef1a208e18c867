// What the page says of a field: many forms name theirs "Text1", which tells nothing to someone who doesn't see the words beside it.
import type { TextChar, TextLine } from '../../../../shared/operations/core';
import type { Rect } from '../../../../shared/pageSpaces';
import { quadBounds } from '../../../viewer/quadBounds';

interface Words {
  text: string;
  box: Rect<'shown'>;
}

/** In heights of the line: more than a space, and less than a column's gap or a drawn blank. */
const WIDEST_SPACE = 1;
/** In points. */
const NEAR = 60;
const FARTHEST_ABOVE = 25;
const TOUCH = 3;
/** By so much, a label may begin farther left than its field. */
const INDENT = 12;

/** The stretches of upright text that a wide gap or a row of dots parts. */
export function stretchesOf(lines: TextLine[]): Words[] {
  return lines.filter(({ direction }) => direction[0] > 0.99).flatMap(({ chars }) => stretches(chars));
}

function stretches(chars: TextChar[]): Words[] {
  const found: Words[] = [];
  let open: Words | undefined;
  for (const { c, quad } of chars) {
    if (/[\s._…]/u.test(c)) {
      if (open) open.text += c;
      continue;
    }
    const [x0, y0, x1, y1] = quadBounds(quad);
    if (open && x0 - open.box[2] <= WIDEST_SPACE * (y1 - y0) && x0 >= open.box[0]) {
      open.text += c;
      open.box = [open.box[0], Math.min(open.box[1], y0), Math.max(open.box[2], x1), Math.max(open.box[3], y1)];
    } else found.push((open = { text: c, box: [x0, y0, x1, y1] }));
  }
  return found.map(({ text, box }) => ({ text: text.replace(/[\s._…:]+$/u, '').replace(/\s+/g, ' '), box }));
}

/**
 * The words that stand on the field, else the nearest in its row, else those above it, else words farther off in the row, such as the
 * head of a table's row. A box to tick mostly has them behind it, and all others before.
 */
export function wordsBeside([x0, y0, x1, y1]: Rect<'shown'>, isToggle: boolean, stretches: Words[]): string | undefined {
  const near = stretches.flatMap(({ text, box: [left, top, right, bottom] }) => {
    if (!/\p{L}/u.test(text)) return [];
    const middle = (top + bottom) / 2;
    // Of a tall field, the first row.
    if (middle >= y0 && middle <= Math.min(y1, y0 + 2 * (bottom - top))) {
      if (right <= x0 + TOUCH) return [{ text, distance: x0 - right + (x0 - right > NEAR ? FARTHEST_ABOVE : 0) }];
      return isToggle && left >= x1 - TOUCH ? [{ text, distance: left - x1 }] : [];
    }
    const gap = Math.max(0, y0 - bottom);
    if (isToggle || middle > y0 || gap > FARTHEST_ABOVE || left > x1 || left < x0 - INDENT) return [];
    return [{ text, distance: gap <= TOUCH && left < x0 + INDENT ? gap : NEAR + gap }];
  });
  const [first] = near.sort((a, b) => a.distance - b.distance);
  return first && (!isToggle || first.distance < NEAR) ? first.text : undefined;
}
