// The straight lines that a page's content draws, as its model tells them.
import type { Path } from 'mupdf';
import { expansion } from '../base/boxes';
import { concat, transformRect, type Rect } from '../base/geometry';
import { flattenObjects, type PageModel } from '../content/model';
import { getPageDetails } from '../content/pageDetails';
import type { PathBuilder } from '../content/PathBuilder';
import type { Rule } from '../drawn/drawing';
import { emptyDrawing, sortPath, walkPath } from '../drawn/sortPath';
import { layoutBasis } from './layoutBasis';

/** That draw such lines: the fullest forms have half as many. More are those of a plan, for which it would take seconds. */
const MOST_STEPS = 10_000;

/** In layout space. */
export function drawnRules(model: PageModel): Rule[] {
  const { objects } = getPageDetails(model);
  const all = flattenObjects(model.objects).filter(object => object.kind === 'path');
  if (all.length > MOST_STEPS) return [];
  const paths = all.filter(({ id }) => !objects.get(id)!.path!.hasCurves);
  if (paths.reduce((sum, { segments }) => sum + segments, 0) > MOST_STEPS) return [];
  const { userToLayout, width, height } = layoutBasis(model);
  const drawing = emptyDrawing();
  for (const { id, paint, fill, stroke, lineWidth, clipBBox } of paths) {
    const { path, before } = objects.get(id)!;
    const clip: Rect = clipBBox ? transformRect(clipBBox, userToLayout) : [0, 0, width, height];
    const subpaths = walkPath(pathOf(path!), userToLayout);
    if (paint.fill) sortPath(subpaths, { color: fill }, clip, drawing);
    const thickness = lineWidth * expansion(concat(before.ctm, userToLayout));
    if (paint.stroke) sortPath(subpaths, { color: stroke, stroke: thickness }, clip, drawing);
  }
  return drawing.rules;
}

/** Of a path without curves. */
function pathOf(path: PathBuilder): Pick<Path, 'walk'> {
  return {
    walk(pen) {
      for (const { operator, points } of path.segments()) {
        if (operator === 'm') pen.moveTo?.(...points[0]!);
        else if (operator === 'l') pen.lineTo?.(...points[0]!);
        else pen.closePath?.();
      }
    },
  };
}
