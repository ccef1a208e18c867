// The clips that a page sets, and which of them hide nothing: the frame around a chart that fits into it. Such a one would only cut
// off what is moved out of it.
import { bounds, contains, expand, intersect, transformRect, type Matrix, type Rect } from '../base/geometry';
import { clipPoints } from '../content/clips';
import type { PageModel } from '../content/model';
import { getPageDetails, type ObjectDetail } from '../content/pageDetails';
import { strokedBox } from '../content/seenBox';
import { PATH_PAINTING } from '../content/syntax/vocabulary';
import { drawnBy } from './savedStates';
import type { EditSession } from './session/EditSession';

export interface SetClip {
  /** The index of its W or W*. */
  operation: number;
  box: Rect;
  hidesNothing: boolean;
}

/** In points, between a clip and what it surrounds: where both end on one pixel, that looks different without the clip. */
const GAP = 1;

/** For each clipped object of the page's own content, the clips around it, outer ones first. */
export function clipsAround(model: PageModel): Map<ObjectDetail, SetClip[]> {
  const around = new Map<ObjectDetail, SetClip[]>();
  const [source] = getPageDetails(model).sources;
  const drawn = source ? drawnBy(model, source) : [];
  if (!source || !drawn.some(({ before }) => before.clip)) return around;
  const saved: SetClip[][] = [];
  let inForce: SetClip[] = [];
  let pending: number | undefined;
  let painted = 0;
  source.parsed.operations.forEach(({ operator }, index) => {
    const detail = drawn[painted]?.object.ops.last === index ? drawn[painted++] : undefined;
    if (detail?.before.clip) {
      inForce.forEach((clip, place) => readClip(clip, detail.before.clips[place]));
      noteHidden(model, detail, inForce);
      around.set(detail, inForce);
    }
    if (operator === 'q') saved.push(inForce);
    else if (operator === 'Q') inForce = saved.pop() ?? inForce;
    else if (operator === 'W' || operator === 'W*') pending = index;
    else if (pending !== undefined && PATH_PAINTING.includes(operator)) {
      // Where the same path is painted too, it is an object's.
      inForce = [...inForce, { operation: pending, box: UNREAD, hidesNothing: operator === 'n' }];
      pending = undefined;
    }
  });
  return around;
}

const UNREAD: Rect = [0, 0, 0, 0];

function readClip(clip: SetClip, content = ''): void {
  if (clip.box !== UNREAD) return;
  const corners = clipPoints(content);
  clip.box = corners.length > 0 ? bounds(corners) : [0, 0, 0, 0];
  const isLevel = corners.every(([x, y], index) => {
    const [nextX, nextY] = corners[(index + 1) % corners.length]!;
    return x === nextX || y === nextY;
  });
  const isRectangle = isLevel && corners.length >= 4 && corners.length <= 5 && !/ [cvy]$/m.test(content);
  clip.hidesNothing &&= isRectangle;
}

function noteHidden(model: PageModel, { object }: ObjectDetail, clips: SetClip[]): void {
  let shown = object.kind === 'path' && object.paint.stroke ? strokedBox(model, object) : object.bbox;
  for (const clip of clips.toReversed()) {
    // A shading fills whatever clip it finds.
    if (object.kind === 'shading' || !contains(expand(clip.box, -GAP), shown)) clip.hidesNothing = false;
    shown = intersect(shown, clip.box);
  }
}

/** Takes off the clips around the objects that hide nothing now, and would hide some of them once they have moved. */
export function openFrames(
  session: EditSession,
  clips: ReadonlyMap<ObjectDetail, SetClip[]>,
  moving: ObjectDetail[],
  matrix: Matrix,
  before = Infinity,
): void {
  for (const detail of moving) {
    const moved = transformRect(detail.object.clipBBox ?? detail.object.bbox, matrix);
    for (const { operation, box, hidesNothing } of clips.get(detail) ?? [])
      if (hidesNothing && operation < before && !contains(box, moved)) session.replaceOperation(detail.source, operation, '\n');
  }
}
