// Corrects a paragraph in place, in the way that looks right on its page.
import { attempt } from '../../mupdf/attempt';
import { trapped } from '../../mupdf/library';
import type { OpResult } from '../../shared/documents';
import type { TextCommitResult, TextEditRequest } from '../../shared/operations/text';
import type { EngineContext } from '../document/context';
import type { Reading } from '../document/readings';
import { paragraphRuns } from '../paragraphs/runs';
import { applyCopy } from './copying/applyCopy';
import { planCopy, type CopyPlan } from './copying/planCopy';
import { changePage } from './editing/changePage';
import { removeShadow } from './editing/removeShadow';
import { lineByLine, textEdit, type TextEdit } from './layout/textEdit';
import { pageState, type PageState } from './pageState';
import { Objection, secondLook, type Judge } from './secondLook';
import { tryOut } from './tryOut';

export const OVERLAP =
  'The text now comes too close to what is below it, or reaches past its box. Move what is below, make the box wider or the text smaller.';
export const SIGN_LEFT =
  "A sign or formula among these words can't move with them and stays where it was. Undo the correction, or move the sign to its place.";
const DOUBTFUL = 'The corrected text may not look right. Look at it, and undo the correction if it does not.';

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
  const flowing = await correctionFor(context, request);
  if (!flowing) return undefined;
  if (flowing.plan.runs.size === 0)
    return { ...context.result(request.docId, []), ...factsOf(flowing), paragraphId: request.paragraphId };
  const write = async (correction: Correction, judge?: Judge) => {
    const written = writeCorrection(context, request, correction, judge);
    return written && { ...written, ...factsOf(correction) };
  };
  const { result, isDoubtful } = await inBestWay(context, request, flowing, write);
  return result && isDoubtful ? { ...result, notices: [...result.notices, DOUBTFUL], overlap: true } : result;
}

/** The same without changing anything. */
export async function planInPlace(context: EngineContext, request: TextEditRequest): Promise<CopyPlan | undefined> {
  const flowing = await correctionFor(context, request);
  if (!flowing) return undefined;
  const { docId, paragraphId = '' } = request;
  const { pdf, index } = flowing.state;
  // Taken while the person types, the look at the page as it was doesn't keep them waiting when they apply the text.
  secondLook(context, docId, index, flowing.edit);
  const known = context.reading(docId, index, FLOWS_WELL);
  // Only where words flow on is there another way.
  if (keepsLines(flowing) || known.has(paragraphId)) return flowing.plan;
  const write = async ({ state, edit }: Correction, judge?: Judge) => judge && tryOut(state, request, edit, judge);
  const { correction } = await inBestWay(context, request, flowing, write);
  if (correction === flowing) context.keepReading(docId, pdf, index, FLOWS_WELL, new Set([...known, paragraphId]));
  return correction.plan;
}

/** The paragraphs whose words were seen to flow on well, so that not each letter that is typed needs a trial. */
const FLOWS_WELL: Reading<ReadonlySet<string>> = {
  name: 'paragraphs that flow well',
  of: 'content',
  kept: 'work',
  sizeOf: ({ size }) => 100 * size,
  make: () => new Set(),
};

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

/**
 * Writes a correction as its words flow; or else line by line, where the fewest words move. When neither looks right, it is doubtful,
 * and written as it flows.
 */
async function inBestWay<Result>(
  context: EngineContext,
  request: TextEditRequest,
  flowing: Correction,
  write: (correction: Correction, judge?: Judge) => Promise<Result>,
): Promise<{ correction: Correction; result: Result; isDoubtful?: true }> {
  // A plan that warns needs nobody to look.
  const judge = factsOf(flowing).overlap ? undefined : secondLook(context, request.docId, flowing.state.index, flowing.edit);
  const result = await unlessObjected(write(flowing, judge));
  if (!(result instanceof Objection)) return { correction: flowing, result };

  // The page is as it was, and has to be read again.
  const byLine = keepsLines(flowing) ? undefined : await correctionFor(context, request, lineByLine);
  if (byLine && !factsOf(byLine).overlap) {
    const judge = secondLook(context, request.docId, byLine.state.index, byLine.edit);
    const result = await unlessObjected(write(byLine, judge));
    if (!(result instanceof Objection)) return { correction: byLine, result };
  }
  const correction = (await correctionFor(context, request))!;
  return { correction, result: await write(correction), isDoubtful: true };
}

async function unlessObjected<Result>(work: Promise<Result>): Promise<Result | Objection> {
  try {
    return await work;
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
): (Pick<Outcome, 'paragraphId'> & OpResult) | undefined {
  const newIds = new Set<string>();
  const change = () => {
    removeShadow(state, edit.paragraph);
    const { model, newIds: became } = applyCopy(state.pdf, state, edit, plan);
    // Where only whole runs have gone, those that are left tell.
    for (const run of paragraphRuns(edit.paragraph!)) for (const id of became.get(run.id) ?? []) newIds.add(id);
    return model;
  };
  try {
    const result = changePage(context, request, 'Edit paragraph', change, judge);
    const after = attempt(() => pageState(context, request));
    const holder = after?.paragraphs.find(found => paragraphRuns(found).some(run => newIds.has(run.id)));
    return { ...result, paragraphId: holder?.id };
  } catch (error) {
    if (error instanceof Objection || trapped(error)) throw error;
    return undefined;
  }
}
