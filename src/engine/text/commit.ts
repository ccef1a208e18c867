// Applies one edit as one undo step: in place where that can be done, else by setting the text anew.
import { attempt } from '../../mupdf/attempt';
import { trapped } from '../../mupdf/library';
import type { OpResult } from '../../shared/documents';
import type { FontPlan, TextCommitResult, TextEditRequest } from '../../shared/operations/text';
import type { PageModel } from '../content/model';
import type { EngineContext } from '../document/context';
import { PAGE_MODEL } from '../document/pageModel';
import { applyCopy } from './copying/applyCopy';
import { coversSign } from './copying/leftBehind';
import { planCopy } from './copying/planCopy';
import { laidLetters, overlapWarning } from './editing/overlap';
import { prepareReflow } from './editing/reflow';
import { removeShadow } from './editing/removeShadow';
import { layoutParagraph } from './layout/layoutParagraph';
import { textEdit, type TextEdit } from './layout/textEdit';
import { assertEditable, pageState, type PageState } from './pageState';
import { paragraphRuns } from '../paragraphs/runs';

const STALE = 'The document changed while this paragraph was open. Cancel and reopen the editor.';
const SCAN_UNCHANGED = 'Only the searchable text layer changed. The visible scan is unchanged.';
const OVERLAP =
  'The text now comes too close to what is below it, or reaches past its box. Move what is below, make the box wider or the text smaller.';
const SIGN_LEFT =
  "A sign or formula among these words can't move with them and stays where it was. Undo the correction, or move the sign to its place.";

type Outcome = Omit<TextCommitResult, 'elapsedMs'>;

export async function commit(context: EngineContext, request: TextEditRequest): Promise<TextCommitResult> {
  const started = performance.now();
  const state = pageState(context, request);
  if (state.revision !== request.expectedRevision) throw new Error(STALE);
  const edit = textEdit(state, request);
  if (edit.paragraph) assertEditable(edit.paragraph);
  const outcome = (await commitInPlace(context, request, state, edit)) ?? (await commitReflow(context, request, state, edit));
  const notices = edit.paragraph?.invisible ? [SCAN_UNCHANGED, ...outcome.notices] : outcome.notices;
  return { ...outcome, notices, elapsedMs: performance.now() - started };
}

/** Which fonts the edit would be set in, and where its lines would stand. */
export async function fontPlan(state: PageState, request: TextEditRequest): Promise<FontPlan> {
  const edit = textEdit(state, request);
  const plan = await attemptLater(() => planCopy(state, edit));
  if (plan) return { kept: true, lines: plan.lines, frame: plan.frame, fonts: [], notices: plan.notices };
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
    notices,
  };
}

/** A correction that can't be planned is no reason to fail: the paragraph is then set anew. */
async function attemptLater<Result>(work: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    if (trapped(error)) throw error;
    return undefined;
  }
}

async function commitInPlace(context: EngineContext, request: TextEditRequest, state: PageState, edit: TextEdit) {
  const { paragraph } = edit;
  const plan = await attemptLater(() => planCopy(state, edit));
  if (!plan || !paragraph) return undefined;
  const leavesSign = plan.runs.size > 0 && plan.leavesSign();
  const notices = [...plan.notices, ...(plan.collides ? [OVERLAP] : []), ...(leavesSign ? [SIGN_LEFT] : [])];
  const facts = { tier: 1 as const, notices, overlap: plan.collides || leavesSign, lineCount: plan.lines.length };
  if (plan.runs.size === 0) return { ...context.result(request.docId, []), ...facts, paragraphId: paragraph.id };

  const newIds = new Set<string>();
  const result = attempt(() =>
    changePage(context, request, 'Edit paragraph', () => {
      removeShadow(state, paragraph);
      const { model, newIds: became } = applyCopy(state.pdf, state, edit, plan);
      // Where only whole runs have gone, those that are left tell.
      for (const run of paragraphRuns(paragraph)) for (const id of became.get(run.id) ?? []) newIds.add(id);
      return model;
    }),
  );
  if (!result) return undefined;
  const after = attempt(() => pageState(context, request));
  const holder = after?.paragraphs.find(found => paragraphRuns(found).some(run => newIds.has(run.id)));
  return { ...result, ...facts, paragraphId: holder?.id };
}

async function commitReflow(
  context: EngineContext,
  request: TextEditRequest,
  state: PageState,
  edit: TextEdit,
): Promise<Outcome> {
  const { layout, tag, write } = await prepareReflow(state, edit);
  const collides = overlapWarning(state.model, edit, layout);
  const { paragraph } = edit;
  const leavesSign = paragraph !== undefined && !paragraph.invisible && coversSign(state, paragraph, laidLetters(layout));
  const result = changePage(context, request, edit.paragraph ? 'Edit paragraph' : 'Add text box', () => {
    removeShadow(state, paragraph);
    return write(state.pdf);
  });
  const notices = [...layout.notices, ...(collides ? [OVERLAP] : []), ...(leavesSign ? [SIGN_LEFT] : [])];
  return { ...result, tier: 2, notices, overlap: collides || leavesSign, paragraphId: tag, lineCount: layout.lines.length };
}

/** `change` answers the page as it has read it in the end, which saves the next call a reading. */
function changePage(
  context: EngineContext,
  { docId, pageId }: TextEditRequest,
  label: string,
  change: () => PageModel,
): OpResult {
  const { pdf } = context.get(docId);
  let model!: PageModel;
  const result = context.mutate(docId, label, [pageId], () => (model = change()));
  context.keepReading(docId, pdf, context.pageIndex(docId, pageId), PAGE_MODEL, model);
  return result;
}
