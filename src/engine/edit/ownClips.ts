// Tells the clips that belong to objects alone from those that they share. Left behind, an own clip would hide what it was made
// to frame; and where a shared one stays, it hides what leaves it.
import type { ClipFrame } from '../../shared/operations/objects';
import { intersect, type Matrix, type Rect } from '../base/geometry';
import type { PageModel } from '../content/model';
import { getPageDetails, type ObjectDetail } from '../content/pageDetails';
import { clipsAround, type SetClip } from './framingClips';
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

/** What holds a clipped object back when it moves. */
export interface Framing {
  clip?: Rect;
  /** Outer ones first. */
  frames: ClipFrame[];
}

/** For each clipped object of the page's own content. Clips that hide nothing don't count: they let go of what leaves them. */
export function framings(model: PageModel): Map<ObjectDetail, Framing> {
  const clips = clipsAround(model);
  const [source] = getPageDetails(model).sources;
  const within = (some: SetClip[]) => {
    const boxes = some.filter(clip => !clip.hidesNothing).map(({ box }) => box);
    return boxes.length > 0 ? boxes.reduce(intersect) : undefined;
  };
  const found = new Map(
    Array.from(clips, ([detail, own]): [ObjectDetail, Framing] => [detail, { clip: within(own), frames: [] }]),
  );
  if (!source || found.size === 0) return found;
  const drawn = drawnBy(model, source);
  for (const state of savedStates(source, drawn)) {
    if (!state.setsClip) continue;
    const members = drawn.slice(state.firstDrawn, state.endDrawn);
    const around = within((clips.get(members[0]!) ?? []).slice(0, state.clipsAround));
    const frame: ClipFrame = { members: members.length, ...(around && { around }) };
    for (const member of members) found.get(member)?.frames.push(frame);
  }
  return found;
}
