// Whether runs of text can be removed and written again at the end of the page, and what the new text must then repeat.
import type { PDFObject } from 'mupdf';
import { get, isPresent, nameOf } from '../../base/pdfObjects';
import type { PageModel } from '../../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../../content/pageDetails';
import { isThickened } from '../../paragraphs/runs';
import { ContentEditError } from '../errors';
import { layersAround } from '../markedContent';

/** Its fields are those of an `InsertTextSpec`. */
export interface TextReflowState {
  /** Content that sets the clips in force, in user space. */
  clip: string;
  renderMode: 0 | 3;
  /** Outermost first. They are objects of the model's document. */
  layers: PDFObject[];
}

const PLAIN_BLENDING = ['Normal', 'Compatible'];

/** The clips that are `waived` are neither compared nor repeated. */
export function getTextReflowState(
  model: PageModel,
  ids: readonly string[],
  waived: ReadonlySet<string> = new Set(),
): TextReflowState {
  const { objects } = getPageDetails(model);
  let common: TextReflowState | undefined;
  for (const id of ids) {
    const state = reflowStateOf(objects.get(id), waived);
    common ??= state;
    if (!areAlike(state, common)) throw new ContentEditError('Text spans have different clipping or rendering states');
  }
  return common ?? { clip: '', renderMode: 0, layers: [] };
}

function reflowStateOf(detail: ObjectDetail | undefined, waived: ReadonlySet<string>): TextReflowState {
  if (detail?.object.kind !== 'text') throw new ContentEditError('Expected text for paragraph reflow');
  const { maskBBox, fillAlpha, strokeAlpha, extStates, clips } = detail.before;
  const renderMode = isThickened(detail.object) ? 0 : detail.before.renderMode;
  if (renderMode !== 0 && renderMode !== 3) throw new ContentEditError('Stroked and clipping text cannot be reflowed');
  if (maskBBox || fillAlpha !== 1 || strokeAlpha !== 1)
    throw new ContentEditError('Transparent or masked text cannot be reflowed');
  for (let source: ContentSource | undefined = detail.source; source; source = source.parent?.source) {
    if (source.parent && isPresent(get(source.ref, 'Group')))
      throw new ContentEditError('Text inside a transparency group cannot be reflowed');
    const states = get(source.resources, 'ExtGState');
    if ([...new Set(extStates)].some(name => blends(get(states, name))))
      throw new ContentEditError('Text with a blending mode cannot be reflowed');
  }
  return { clip: clips.filter(clip => !waived.has(clip)).join(''), renderMode, layers: layersAround(detail) };
}

export function blends(extState: PDFObject): boolean {
  const mode = get(extState, 'BM');
  return isPresent(mode) && !PLAIN_BLENDING.includes(nameOf(mode));
}

function areAlike(a: TextReflowState, b: TextReflowState): boolean {
  return a.clip === b.clip && a.renderMode === b.renderMode && String(a.layers) === String(b.layers);
}
