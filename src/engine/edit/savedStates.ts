// The q … Q of a source's content, and what each of them draws.
import { concat, type Matrix } from '../base/geometry';
import type { PageModel } from '../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { PATH_PAINTING } from '../content/syntax/vocabulary';
import { drawsNothing } from './session/mapIds';

export interface SavedState {
  source: ContentSource;
  /** The indexes of its q and its Q. */
  open: number;
  close: number;
  /** The transformation in force at its q, and how many clips are. */
  ctm: Matrix;
  clipsAround: number;
  setsClip: boolean;
  setsExtState: boolean;
  /** What it draws: a stretch of all that the source draws. */
  firstDrawn: number;
  endDrawn: number;
}

/** All that the source itself draws, in paint order. */
export function drawnBy(model: PageModel, source: ContentSource): ObjectDetail[] {
  const details = [...getPageDetails(model).objects.values()];
  return details.filter(detail => detail.source === source && !drawsNothing(detail.object));
}

/** Those that are closed again and can take a transformation, outer ones first. `drawn` is what the source draws. */
export function savedStates(source: ContentSource, drawn: readonly ObjectDetail[]): SavedState[] {
  const states: SavedState[] = [];
  const stack: SavedState[] = [];
  let ctm = source.initialCTM;
  let clips = 0;
  let clipIsPending = false;
  let inText = false;
  let painted = 0;
  source.parsed.operations.forEach(({ operator, operands }, index) => {
    const state = stack.at(-1);
    if (drawn[painted]?.object.ops.last === index) painted++;
    if (operator === 'q') {
      const outside = { source, open: index, close: Infinity, ctm, clipsAround: clips, firstDrawn: painted, endDrawn: painted };
      const opened = { ...outside, setsClip: false, setsExtState: false };
      stack.push(opened);
      if (!inText) states.push(opened);
    }
    if (operator === 'W' || operator === 'W*') clipIsPending = true;
    if (clipIsPending && PATH_PAINTING.includes(operator)) {
      clipIsPending = false;
      clips++;
      if (state) state.setsClip = true;
    }
    if (operator === 'gs' && state) state.setsExtState = true;
    if (operator === 'BT' || operator === 'ET') inText = operator === 'BT';
    if (operator === 'cm' && operands.length >= 6)
      ctm = concat(operands.slice(-6).map(value => (typeof value === 'number' ? value : 0)) as Matrix, ctm);
    if (operator !== 'Q' || !state) return;
    stack.pop();
    ({ ctm, clipsAround: clips } = state);
    Object.assign(state, { close: index, endDrawn: painted });
  });
  return states.filter(({ close, firstDrawn, endDrawn }) => close < Infinity && firstDrawn < endDrawn);
}
