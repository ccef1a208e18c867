// Sets a paragraph anew as one of our text boxes, or writes a new box.
import type { PDFDocument } from 'mupdf';
import { TEXT_BOX_PREFIX } from '../../../shared/text/ownBoxes';
import { randomHex } from '../../base/random';
import type { PageModel } from '../../content/model';
import { getTextReflowState } from '../../edit/writing/getTextReflowState';
import { insertText } from '../../edit/writing/insertText';
import { layoutParagraph, type ParagraphLayout } from '../layout/layoutParagraph';
import type { TextEdit } from '../layout/textEdit';
import type { PageState } from '../pageState';
import { layoutBasis } from '../../paragraphs/layoutBasis';
import { INVISIBLE_MODE, paragraphRuns } from '../../paragraphs/runs';
import { storeBox } from '../../paragraphs/storedBoxes';
import { describeBox, type WrittenBox } from './describeBox';
import { inkOf } from './overlap';
import { assertFullScope, removeRuns } from './removeParagraphs';
import { waivedClips } from './waivedClips';
import { runsToWrite } from './writeLayout';

export interface Reflow {
  layout: ParagraphLayout;
  tag: string;
  /** Call it inside a change. Answers the page as it is afterwards. */
  write(pdf: PDFDocument): PageModel;
}

/** Leaves the document alone. What `write` may still refuse, the removal of the old runs, it refuses before it writes anything. */
export async function prepareReflow(state: PageState, edit: TextEdit): Promise<Reflow> {
  const { model, index } = state;
  const { paragraph } = edit;
  const oldRuns = paragraph ? paragraphRuns(paragraph) : [];
  const oldIds = oldRuns.map(run => run.id);
  if (paragraph) assertFullScope(model, [paragraph]);
  const layout = await layoutParagraph(state.pdf, model, edit);

  const tag = paragraph?.boxTag ?? TEXT_BOX_PREFIX + randomHex(32);
  const drawing = getTextReflowState(model, oldIds, waivedClips(model, oldRuns, layout));
  // Text that a scan hides would come to lie on it.
  const look = paragraph?.invisible ? { ...drawing, renderMode: INVISIBLE_MODE } : drawing;
  const runs = runsToWrite(layout, layoutBasis(model)).map(run => ({ ...run, ...look, markTag: tag }));
  const box = runs.length > 0 ? describeBox(state, edit, writtenBox(edit, layout)) : undefined;
  return {
    layout,
    tag,
    write(pdf) {
      const cleared = paragraph ? removeRuns(pdf, model, oldIds) : model;
      storeBox(pdf, index, tag, box);
      return runs.length > 0 ? insertText(pdf, index, runs, { model: cleared }).model : cleared;
    },
  };
}

function writtenBox({ growth }: TextEdit, layout: ParagraphLayout): WrittenBox {
  const autoWidth = growth !== undefined && !layout.wrapped;
  const [left, right] = autoWidth ? inkOf(layout) : [layout.left, layout.left + layout.width];
  const { leading, alignment, numberStop, lines } = layout;
  return { left, right, lastBaseline: lines.at(-1)!.baseline, leading, alignment, numberStop, autoWidth };
}
