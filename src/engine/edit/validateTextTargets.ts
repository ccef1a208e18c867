// Lets text editing move and delete text that is refused only for its font, such as the program's own text boxes.
import type { PDFDocument } from 'mupdf';
import type { ObjectDetail } from '../content/pageDetails';
import { understood } from '../content/syntax/vocabulary';
import { isThickened } from '../paragraphs/runs';
import { UnsupportedEditError } from './errors';
import { isInOwnBox, spansAround } from './markedContent';
import { EditSession, type ContentEditOptions } from './session/EditSession';
import { drawsNothing } from './session/mapIds';

type Operation = 'move' | 'delete';

/**
 * isPlainText compares the whole reason with this text. If the wording differs from that of the
 * refusal, no run counts as refused for its font.
 */
const FONT_REFUSAL = 'Unsupported font, Type3 glyph procedure or unmapped code';
const GLYPH_PROCEDURE_OPERATORS = ['d0', 'd1'];

/** A session whose targets have passed the usual checks, or those that the options ask for. */
export function checkedSession(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  operation: Operation,
  options: ContentEditOptions,
): EditSession {
  // By itself `allowUnreadText` counts for deleting only; a move with nothing else allowed keeps
  // the usual checks.
  const optsIn = options.allowShapedText || (operation === 'delete' && options.allowUnreadText);
  const session = new EditSession(doc, pageIndex, ids, optsIn ? undefined : operation, options.model);
  if (optsIn) validateTextTargets(session, operation, options);
  return session;
}

function validateTextTargets(session: EditSession, operation: Operation, options: ContentEditOptions): void {
  // Runs that draw nothing don't count. A box of five runs, one of them empty, is whole once the
  // other four are covered.
  const isCut = (runs: ObjectDetail[]) => runs.some(run => !drawsNothing(run.object) && !session.covers(run));
  const spans = options.allowShapedText ? spansAround(session.model, session.targets) : [];
  const inCutBoxes = new Set(spans.flatMap(({ isOwnBox, runs }) => (isOwnBox && isCut(runs) ? runs : [])));
  const isRefusedForFont = fontRefusals();

  for (const target of session.targets) {
    const { object } = target;
    // Comes before the look at editability, so even a run that could be edited by itself is
    // refused when its box is only partly chosen.
    if (inCutBoxes.has(target)) throw new UnsupportedEditError(operation, object.id, 'Edit the complete logical text span');
    if (object.editability[operation]) continue;
    if (!isRefusedForFont(target) || !hasAllowedFont(target, options))
      throw new UnsupportedEditError(operation, object.id, object.editability.reason ?? 'Unsafe Type3 text deletion');
  }
}

/** Answers whether nothing but its font stands in the way of deleting a run. */
export function fontRefusals(): (run: ObjectDetail) => boolean {
  // Judging a source goes through all its operations, so the answer is kept for the other runs of
  // that source.
  const cleanSources = new Map<ObjectDetail['source'], boolean>();
  return run => {
    const { source } = run;
    if (!cleanSources.has(source)) cleanSources.set(source, isClean(source));
    return cleanSources.get(source)! && isPlainText(run);
  };
}

/**
 * One warning or one unknown operator rules out the text of the whole source, not just the run
 * beside it.
 */
function isClean({ parsed }: ObjectDetail['source']): boolean {
  const isPageOperator = (operator: string) => understood.has(operator) && !GLYPH_PROCEDURE_OPERATORS.includes(operator);
  return parsed.warnings.length === 0 && parsed.operations.every(({ operator }) => isPageOperator(operator));
}

function hasAllowedFont({ object, before }: ObjectDetail, { allowShapedText, allowUnreadText }: ContentEditOptions): boolean {
  const info = before.font?.info;
  if (allowUnreadText) return true;
  // Shaped text passes only in an own box whose font is embedded and has two-byte codes that are
  // the CIDs themselves.
  return Boolean(allowShapedText && isInOwnBox(object) && info?.embedded && info.encoding === 'Identity-H');
}

function isPlainText({ source, object, before, textBlock }: ObjectDetail): boolean {
  if (object.kind !== 'text' || !textBlock || before.maskBBox || object.editability.reason !== FONT_REFUSAL) return false;
  const block = source.parsed.operations.slice(...textBlock);
  // Modes 4 to 7 add glyphs to the clip, which takes effect at the end of the text object. So `7
  // Tr` anywhere in the block rules out its other runs too, whatever their own mode.
  const clips = block.some(({ operator, operands }) => operator === 'Tr' && Number(operands[0]) >= 4);
  // Mode 0 fills and 3 is invisible. Other modes pass only for text that isThickened accepts.
  return !clips && (object.renderMode === 0 || object.renderMode === 3 || isThickened(object));
}
