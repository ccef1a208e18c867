// Corrects a paragraph in place, in the way that looks right on its page.
import { attempt } from '../../mupdf/attempt';
import { trapped } from '../../mupdf/library';
import type { OpResult } from '../../shared/documents';
import type { TextCommitResult, TextEditRequest } from '../../shared/operations/text';
import type { EngineContext } from '../document/context';
import { paragraphRuns } from '../paragraphs/runs';
import { applyCopy } from './copying/applyCopy';
import { planCopy, type CopyPlan } from './copying/planCopy';
import { changePage } from './editing/changePage';
import { removeShadow, SHADOW_REMOVED } from './editing/removeShadow';
import { lineByLine, textEdit, type TextEdit } from './layout/textEdit';
import { pageState, type PageState } from './pageState';
import { hasCells, isArranged, Objection, secondLook, type Judge } from './secondLook';

export const OVERLAP =
  'The text now comes too close to what is below it, or reaches past its box. Move what is below, make the box wider or the text smaller.';
export const SIGN_LEFT =
  "A sign or formula among these words can't move with them and stays where it was. Undo the correction, or move the sign to its place.";
export const DOUBTFUL = 'The corrected text may not look right. Look at it, and undo the correction if it does not.';

const OLD_ENDS = /[\n\u2028]/g;

export type Outcome = Omit<TextCommitResult, 'elapsedMs'>;

/** A paragraph's new text as its own letters can be set, and the page as it was read for that. */
interface Correction {
  state: PageState;
  edit: TextEdit;
  plan: CopyPlan;
}

/** Nothing when the paragraph must be set anew. */
export async function commitInPlace(context: EngineContext, request: TextEditRequest): Promise<Outcome | undefined> {
  const planned = await plannedCorrection(context, request);
  if (!planned) return undefined;
  if (planned.plan.runs.size === 0)
    return { ...context.result(request.docId, []), ...factsOf(planned), paragraphId: request.paragraphId };
  const write = (correction: Correction, judge?: Judge) => {
    const facts = factsOf(correction);
    const written = writeCorrection(context, request, correction, judge);
    if (!written) return undefined;
    const { hadShadow, ...result } = written;
    return { ...result, ...facts, notices: [...facts.notices, ...(hadShadow ? [SHADOW_REMOVED] : [])] };
  };
  const first = unlessObjected(() => write(planned, judgeOf(context, request, planned)));
  if (!(first instanceof Objection)) return first;

  // The page is as it was, and has to be read again. Line by line, the fewest words move.
  const byLine = keepsLines(planned) || isArranged(planned.edit) ? undefined : await correctionFor(context, request, lineByLine);
  if (byLine && !factsOf(byLine).overlap) {
    const second = unlessObjected(() => write(byLine, judgeOf(context, request, byLine)));
    if (!(second instanceof Objection)) return second;
  }
  const doubtful = write((await plannedCorrection(context, request))!);
  return doubtful && { ...doubtful, notices: [...doubtful.notices, DOUBTFUL], overlap: true };
}

/** The same without changing anything. */
export async function planInPlace(context: EngineContext, request: TextEditRequest): Promise<CopyPlan | undefined> {
  const planned = await plannedCorrection(context, request);
  // Taken while the person types, the look at the page as it was doesn't keep them waiting when they apply the text.
  if (planned) judgeOf(context, request, planned);
  return planned?.plan;
}

/** As its words flow; but line by line where a row of cells would else be torn, or a word can't be drawn on another line. */
async function plannedCorrection(context: EngineContext, request: TextEditRequest): Promise<Correction | undefined> {
  const flowing = await correctionFor(context, request);
  if (flowing && !tearsRow(flowing)) return flowing;
  const byLine = await correctionFor(context, request, lineByLine);
  return byLine && !factsOf(byLine).overlap ? byLine : flowing;
}

function tearsRow({ edit: { typed, paragraph }, plan }: Correction): boolean {
  const { lines } = paragraph!;
  const texts = Array.from(
    typed.matchAll(/\S[^\n\u2028]*/g),
    ({ 0: text, index }) => [index, index + text.trimEnd().length] as const,
  );
  const isInOneLine = ([start, end]: readonly [number, number]) =>
    plan.lines.some(line => line.start <= start && line.end >= end);
  return texts.length === lines.length && texts.some((text, index) => hasCells(lines[index]!) && !isInOneLine(text));
}

/** A correction that can't be planned is no reason to fail: the paragraph is then set anew. */
async function correctionFor(
  context: EngineContext,
  request: TextEditRequest,
  change = (edit: TextEdit) => edit,
): Promise<Correction | undefined> {
  const state = pageState(context, request);
  const edit = change(textEdit(state, request));
  try {
    const plan = await planCopy(state, edit);
    return plan && { state, edit, plan };
  } catch (error) {
    if (trapped(error)) throw error;
    return undefined;
  }
}

/** Whether each line begins where an old one did. */
function keepsLines({ edit: { typed }, plan: { lines } }: Correction): boolean {
  const ends = typed.match(OLD_ENDS) ?? [];
  const isOldEnd = (start: number, index: number) => typed.slice(lines[index]!.end, start).search(OLD_ENDS) >= 0;
  return lines.length === ends.length + 1 && lines.slice(1).every(({ start }, index) => isOldEnd(start, index));
}

/** Where the plan itself warns, nobody has to look. */
function judgeOf(context: EngineContext, { docId }: TextEditRequest, correction: Correction): Judge | undefined {
  return factsOf(correction).overlap ? undefined : secondLook(context, docId, correction.state.index, correction.edit);
}

export function unlessObjected<Result>(work: () => Result): Result | Objection {
  try {
    return work();
  } catch (error) {
    if (error instanceof Objection) return error;
    throw error;
  }
}

function factsOf({ plan }: Correction): Pick<Outcome, 'tier' | 'notices' | 'overlap' | 'lineCount'> {
  const warnings = [...(plan.collides ? [OVERLAP] : []), ...(plan.runs.size > 0 && plan.leavesSign() ? [SIGN_LEFT] : [])];
  return { tier: 1, notices: [...plan.notices, ...warnings], overlap: warnings.length > 0, lineCount: plan.lines.length };
}

/** Nothing when the page refuses the change. */
function writeCorrection(
  context: EngineContext,
  request: TextEditRequest,
  { state, edit, plan }: Correction,
  judge: Judge | undefined,
): (Pick<Outcome, 'paragraphId'> & OpResult & { hadShadow: boolean }) | undefined {
  const newIds = new Set<string>();
  let hadShadow = false;
  const change = () => {
    hadShadow = removeShadow(state, edit.paragraph);
    const { model, newIds: became } = applyCopy(state.pdf, state, edit, plan);
    // Where only whole runs have gone, those that are left tell.
    for (const run of paragraphRuns(edit.paragraph!)) for (const id of became.get(run.id) ?? []) newIds.add(id);
    return model;
  };
  try {
    const result = changePage(context, request, 'Edit paragraph', change, judge);
    const after = attempt(() => pageState(context, request));
    const holder = after?.paragraphs.find(found => paragraphRuns(found).some(run => newIds.has(run.id)));
    return { ...result, paragraphId: holder?.id, hadShadow };
  } catch (error) {
    if (error instanceof Objection || trapped(error)) throw error;
    return undefined;
  }
}
