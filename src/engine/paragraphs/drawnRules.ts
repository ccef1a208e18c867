// The straight lines that a page's content draws, as its model tells them.
import type { Path } from 'mupdf';
import { expansion } from '../base/boxes';
import { concat, transformRect, type Point, type Rect } from '../base/geometry';
import { flattenObjects, type PageModel } from '../content/model';
import { getPageDetails } from '../content/pageDetails';
import type { Rule } from '../drawn/drawing';
import { emptyDrawing, sortPath, walkPath } from '../drawn/sortPath';
import { layoutBasis } from './layoutBasis';

/** That draw the paths of a page: more are those of a plan, for which it would take seconds. The fullest forms have half as many. */
const MOST_STEPS = 10_000;

/** In layout space. */
export function drawnRules(model: PageModel): Rule[] {
  const paths = flattenObjects(model.objects).filter(object => object.kind === 'path');
  if (paths.reduce((sum, { segments }) => sum + segments, 0) > MOST_STEPS) return [];
  const { userToLayout, width, height } = layoutBasis(model);
  const { objects } = getPageDetails(model);
  const drawing = emptyDrawing();
  for (const { id, paint, fill, stroke, lineWidth, clipBBox } of paths) {
    const { pathCommands = '', before } = objects.get(id)!;
    const clip: Rect = clipBBox ? transformRect(clipBBox, userToLayout) : [0, 0, width, height];
    const subpaths = walkPath(pathOf(pathCommands), userToLayout);
    if (paint.fill) sortPath(subpaths, { color: fill }, clip, drawing);
    const thickness = lineWidth * expansion(concat(before.ctm, userToLayout));
    if (paint.stroke) sortPath(subpaths, { color: stroke, stroke: thickness }, clip, drawing);
  }
  return drawing.rules;
}

/** From one segment a line, as content states them. */
function pathOf(commands: string): Pick<Path, 'walk'> {
  return {
    walk(pen) {
      let last: Point = [0, 0];
      for (const line of commands.split('\n')) {
        const parts = line.split(' ');
        const operator = parts.pop();
        const [x1 = 0, y1 = 0, x2 = x1, y2 = y1, x3 = x2, y3 = y2] = parts.map(Number);
        if (operator === 'm') pen.moveTo?.(x1, y1);
        else if (operator === 'l') pen.lineTo?.(x1, y1);
        else if (operator === 'c' || operator === 'y') pen.curveTo?.(x1, y1, x2, y2, x3, y3);
        else if (operator === 'v') pen.curveTo?.(...last, x1, y1, x2, y2);
        else if (operator === 'h') pen.closePath?.();
        last = [x3, y3];
      }
    },
  };
}
