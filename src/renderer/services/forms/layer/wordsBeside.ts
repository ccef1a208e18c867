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
const FARTHEST = 60;
const FARTHEST_ABOVE = 14;
const TOUCH = 3;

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

/** The nearest words in the field's row, else those right above it. A box to tick mostly has them behind it, and all others before. */
export function wordsBeside([x0, y0, x1, y1]: Rect<'shown'>, isToggle: boolean, stretches: Words[]): string | undefined {
  const middle = (y0 + y1) / 2;
  const near = stretches.flatMap(({ text, box: [left, top, right, bottom] }) => {
    if (!/\p{L}/u.test(text)) return [];
    const isInRow = isToggle ? top <= middle && bottom >= middle : bottom >= y0 && top <= Math.min(y1, y0 + 2 * (bottom - top));
    if (isInRow && right <= x0 + TOUCH) return [{ text, distance: x0 - right }];
    if (isInRow && isToggle && left >= x1 - TOUCH) return [{ text, distance: left - x1 }];
    const isAbove = !isToggle && bottom <= y0 + TOUCH && y0 - bottom < FARTHEST_ABOVE && left < x1 && right > x0;
    return isAbove ? [{ text, distance: FARTHEST + y0 - bottom }] : [];
  });
  const [first] = near.sort((a, b) => a.distance - b.distance);
  return first && first.distance < FARTHEST + FARTHEST_ABOVE ? first.text : undefined;
}
