// Where a person sees an object, which for a stroked or clipped one is less than the model's box.
import { expand, intersect, type Rect } from '../base/geometry';
import type { ContentObject, PageModel, PathObject } from './model';
import { largestStretch, strokeReach } from './operators/paths';
import { getPageDetails } from './pageDetails';

/** The model leaves room for the longest mitre. This is the path with half its line width on each side. */
export function strokedBox(model: PageModel, path: PathObject): Rect {
  const { before } = getPageDetails(model).objects.get(path.id)!;
  return expand(path.bbox, (Math.abs(path.lineWidth) * largestStretch(before.ctm)) / 2 - strokeReach(before));
}

/** In user space, and without what the clip hides. */
export function seenBox(model: PageModel, object: ContentObject): Rect {
  const box = object.kind === 'path' && object.paint.stroke ? strokedBox(model, object) : object.bbox;
  return object.clipBBox ? intersect(box, object.clipBBox) : box;
}
