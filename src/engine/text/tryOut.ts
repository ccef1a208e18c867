// Tries a correction on a copy of its page, which leaves no trace in the document.
import { trapped } from '../../mupdf/library';
import type { TextEditRequest } from '../../shared/operations/text';
import type { TextStyle } from '../../shared/text/paragraphs';
import { copyOfPage } from '../document/pageCopy';
import { paragraphRuns, textRuns } from '../paragraphs/runs';
import { applyCopy } from './copying/applyCopy';
import { planCopy } from './copying/planCopy';
import { lineByLine, textEdit, type TextEdit } from './layout/textEdit';
import { readPage, type PageState } from './pageState';
import { Objection, type Judge } from './secondLook';

/** Fails with the judge's objection. */
export async function tryOut(state: PageState, request: TextEditRequest, edit: TextEdit, judge: Judge): Promise<void> {
  const copy = copyOfPage(state.pdf, state.index);
  try {
    const there = readPage(copy, 0);
    const asked = requestThere(state, there, request, edit);
    if (!asked) return;
    const sameEdit = edit.keepsLines ? lineByLine(textEdit(there, asked)) : textEdit(there, asked);
    const plan = await planCopy(there, sameEdit);
    if (!plan) return;
    applyCopy(copy, there, sameEdit, plan);
    judge(copy, there.index);
  } catch (error) {
    // Another failure says nothing of how the page would look.
    if (error instanceof Objection || trapped(error)) throw error;
  } finally {
    copy.destroy();
  }
}

/** Fonts and paragraphs have other names there, but come in the same order. */
function requestThere(
  here: PageState,
  there: PageState,
  request: TextEditRequest,
  { paragraph }: TextEdit,
): TextEditRequest | undefined {
  const place = textRuns(here.model).indexOf(paragraph!.lines[0]!.runs[0]!);
  const run = textRuns(there.model)[place];
  const id = run && there.paragraphs.find(found => paragraphRuns(found).includes(run))?.id;
  const [keys, keysThere] = [here, there].map(({ model }) => [...model.fonts.keys()]);
  const inFontsThere = <Style extends Partial<TextStyle>>(style?: Style) =>
    style?.fontKey === undefined ? style : { ...style, fontKey: keysThere![keys!.indexOf(style.fontKey)] };
  const spans = request.spans.map(({ text, style }) => ({ text, style: inFontsThere(style) }));
  return id === undefined ? undefined : { ...request, paragraphId: id, spans, style: inFontsThere(request.style) };
}
