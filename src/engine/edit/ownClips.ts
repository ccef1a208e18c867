// Tells the clips that belong to objects alone from those that they share. Left behind, an own clip would hide what it was made
// to frame; and where a shared one stays, it hides what leaves it.
import type { ClipFrame } from '../../shared/operations/objects';
import { bounds, intersect, type Matrix, type Rect } from '../base/geometry';
import { clipPoints } from '../content/clips';
import type { PageModel } from '../content/model';
import { getPageDetails, type ObjectDetail } from '../content/pageDetails';
import { drawnBy, savedStates, type SavedState } from './savedStates';

/** A q … Q that sets a clip or a soft mask, and draws only objects that move in one way. */
export interface ClippedGroup extends SavedState {
  members: ObjectDetail[];
}

/** The outermost of them. `moves` has the matrix of every moving object. */
export function ownClips(model: PageModel, moves: ReadonlyMap<ObjectDetail, Matrix>): ClippedGroup[] {
  const clipped = [...moves.keys()].filter(({ before }) => before.clip ?? before.maskBBox);
  return [...new Set(clipped.map(({ source }) => source))].flatMap(source => {
    const drawn = drawnBy(model, source);
    const movesAlike = (state: SavedState) => {
      const first = drawn[state.firstDrawn]!;
      const matrix = moves.get(first);
      if (!matrix || first.object.ops.first < state.open) return false;
      const way = String(matrix);
      for (let index = state.firstDrawn + 1; index < state.endDrawn; index++)
        if (String(moves.get(drawn[index]!)) !== way) return false;
      return true;
    };
    let end = -1;
    return savedStates(source, drawn).flatMap(state => {
      if (state.open < end || !(state.setsClip || state.setsExtState) || !movesAlike(state)) return [];
      const members = drawn.slice(state.firstDrawn, state.endDrawn);
      if (!state.setsClip && !members.some(({ before }) => before.maskBBox)) return [];
      end = state.close;
      return { ...state, members };
    });
  });
}

/** For each clipped object of the page's own content, the frames around it, outer ones first. */
export function clipFrames(model: PageModel): Map<ObjectDetail, ClipFrame[]> {
  const frames = new Map<ObjectDetail, ClipFrame[]>();
  const [source] = getPageDetails(model).sources;
  const drawn = source ? drawnBy(model, source) : [];
  if (!source || !drawn.some(({ before }) => before.clip)) return frames;
  const boxes = new Map<string, Rect>();
  function boxOf(clip: string): Rect {
    const box = boxes.get(clip) ?? bounds(clipPoints(clip));
    boxes.set(clip, box);
    return box;
  }
  for (const state of savedStates(source, drawn)) {
    if (!state.setsClip) continue;
    const members = drawn.slice(state.firstDrawn, state.endDrawn);
    const around = members[0]!.before.clips.slice(0, state.clipsAround).map(boxOf);
    const frame: ClipFrame = { members: members.length, ...(around.length > 0 && { around: around.reduce(intersect) }) };
    for (const member of members) frames.set(member, [...(frames.get(member) ?? []), frame]);
  }
  return frames;
}
