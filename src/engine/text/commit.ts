// Applies one edit as one undo step: in place where that can be done, else by setting the text anew.
import type { FontPlan, TextCommitResult, TextEditRequest } from '../../shared/operations/text';
import type { EngineContext } from '../document/context';
import { coversSign } from './copying/leftBehind';
import { changePage } from './editing/changePage';
import { laidLetters, overlapWarning } from './editing/overlap';
import { prepareReflow } from './editing/reflow';
import { removeShadow, SHADOW_REMOVED } from './editing/removeShadow';
import { commitInPlace, DOUBTFUL, OVERLAP, planInPlace, SIGN_LEFT, unlessObjected, type Outcome } from './inPlace';
import { layoutParagraph } from './layout/layoutParagraph';
import { textEdit } from './layout/textEdit';
import { assertEditable, pageState } from './pageState';
import { isArranged, Objection, secondLook } from './secondLook';

const STALE = 'The document changed while this paragraph was open. Cancel and reopen the editor.';
const SCAN_UNCHANGED = 'Only the searchable text layer changed. The visible scan is unchanged.';
const NOT_RIGHT = 'This paragraph could only be written anew as a whole, and would not look right then.';

export async function commit(context: EngineContext, request: TextEditRequest): Promise<TextCommitResult> {
  const started = performance.now();
  const state = pageState(context, request);
  if (state.revision !== request.expectedRevision) throw new Error(STALE);
  const { paragraph } = textEdit(state, request);
  if (paragraph) assertEditable(paragraph);
  const outcome = (await commitInPlace(context, request)) ?? (await commitReflow(context, request));
  // Nobody sees the fonts and the room of such a text.
  const notices = paragraph?.invisible ? [SCAN_UNCHANGED] : outcome.notices;
  return { ...outcome, notices, elapsedMs: performance.now() - started };
}

/** Which fonts the edit would be set in, and where its lines would stand. */
export async function fontPlan(context: EngineContext, request: TextEditRequest): Promise<FontPlan> {
  const plan = await planInPlace(context, request);
  const state = pageState(context, request);
  const edit = textEdit(state, request);
  const told = (notices: string[]) => (edit.paragraph?.invisible ? [] : notices);
  if (plan) return { kept: true, lines: plan.lines, frame: plan.frame, fonts: [], notices: told(plan.notices) };
  const { lines, notices } = await layoutParagraph(state.pdf, state.model, edit);
  const uses = lines
    .flatMap(line => line.runs)
    .map(({ style, font }) => ({
      fontKey: style.fontKey ?? '',
      wanted: style.family ?? '',
      family: font.family,
      source: font.source,
    }));
  return {
    kept: false,
    lines: lines.map(({ start, end, left, right, baseline }) => ({ start, end, x: left, width: right - left, baseline })),
    fonts: [...new Map(uses.map(use => [JSON.stringify(use), use])).values()],
    notices: told(notices),
  };
}

/** `isDoubtful`: it won't look right, and is written all the same. */
async function commitReflow(context: EngineContext, request: TextEditRequest, isDoubtful = false): Promise<Outcome> {
  const state = pageState(context, request);
  const edit = textEdit(state, request);
  const { layout, tag, write } = await prepareReflow(state, edit);
  const collides = overlapWarning(state.model, edit, layout);
  const { paragraph } = edit;
  const leavesSign = paragraph !== undefined && !paragraph.invisible && coversSign(state, paragraph, laidLetters(layout));
  const isTold = collides || leavesSign || isDoubtful;
  const judge = isTold ? undefined : secondLook(context, request.docId, state.index, edit);
  const label = paragraph ? 'Edit paragraph' : 'Add text box';
  let hadShadow = false;
  const change = () => {
    hadShadow = removeShadow(state, paragraph);
    return write(state.pdf);
  };
  const result = unlessObjected(() => changePage(context, request, label, change, judge));
  if (result instanceof Objection) {
    if (isArranged(edit)) return commitReflow(context, request, true);
    throw new Error(NOT_RIGHT);
  }
  const told = [
    collides ? OVERLAP : '',
    leavesSign ? SIGN_LEFT : '',
    isDoubtful ? DOUBTFUL : '',
    hadShadow ? SHADOW_REMOVED : '',
  ];
  const notices = [...layout.notices, ...told.filter(Boolean)];
  return { ...result, tier: 2, notices, overlap: isTold, paragraphId: tag, lineCount: layout.lines.length };
}
