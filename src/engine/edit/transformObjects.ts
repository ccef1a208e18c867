// Moves, scales and turns objects. Matrices are in user space: what was drawn under C is drawn under C × matrix.
import type { PDFDocument } from 'mupdf';
import type { ObjectTransform } from '../../shared/operations/objects';
import { concat, invert, type Matrix } from '../base/geometry';
import type { ObjectDetail } from '../content/pageDetails';
import { validMatrix } from './argumentChecks';
import { nums, operationText } from './contentText';
import { UnsupportedEditError } from './errors';
import { clipsAround, openFrames } from './framingClips';
import { spansAround } from './markedContent';
import { movedPatterns } from './movedPatterns';
import { ownClips } from './ownClips';
import { isolated } from './rewriteForms';
import type { ContentEditOptions, ContentEditResult, EditSession } from './session/EditSession';
import { checkedSession } from './validateTextTargets';

/** The targets that are still to be moved. */
type Moves = Map<ObjectDetail, Matrix>;

export function transformObjects(
  doc: PDFDocument,
  pageIndex: number,
  ids: readonly string[],
  matrix: Matrix,
  options: ContentEditOptions = {},
): ContentEditResult {
  validMatrix(matrix);
  const transforms = ids.map(id => ({ id, matrix }));
  return transformEach(doc, pageIndex, transforms, options);
}

/** Each object by a matrix of its own, for one reading of the page. */
export function transformEach(
  doc: PDFDocument,
  pageIndex: number,
  transforms: readonly ObjectTransform[],
  options: ContentEditOptions = {},
): ContentEditResult {
  // An id that is given twice keeps its last matrix, so its object still moves once.
  const matrices = new Map(transforms.map(({ id, matrix }) => [id, matrix]));
  // Checked before the session exists, so a bad matrix fails before anything is replaced.
  matrices.forEach(validMatrix);
  const session = checkedSession(doc, pageIndex, [...matrices.keys()], 'move', options);
  const moves: Moves = new Map(session.targets.map(target => [target, matrices.get(target.object.id)!]));
  const clips = clipsAround(session.model);
  // Groups go first. Whatever this step and the text boxes below deal with is taken out of
  // `moves`, and the last loop moves the targets that remain. One left in after its group had
  // moved would be moved twice.
  moveClippedGroups(session, moves, clips);
  for (const [target, matrix] of moves) openFrames(session, clips, [target], matrix);
  if (options.allowShapedText) moveOwnBoxes(session, moves);
  for (const [target, matrix] of moves) {
    const prefix = transformation(target.before.ctm, matrix) + movedPatterns(session, target, matrix);
    session.replace(target, isolated(target, prefix));
  }
  return session.finish();
}

/** The operation that has the effect of the matrix where `ctm` is in force. */
export function transformation(ctm: Matrix, matrix: Matrix): string {
  // `cm` multiplies from the left, so ctm × matrix × inverse ctm, put before ctm, comes to ctm ×
  // matrix. Under a ctm that doubles all lengths, a shift by 10 is thus written as a shift by 5.
  return `${nums(concat(concat(ctm, matrix), invert(ctm)))} cm\n`;
}

function moveClippedGroups(session: EditSession, moves: Moves, clips: ReturnType<typeof clipsAround>): void {
  for (const { source, open, ctm, members } of ownClips(session.model, moves)) {
    const matrix = moves.get(members[0]!)!;
    // The matrix follows the `q` at once, so it holds for everything up to the matching `Q`, and
    // the members need no `cm` of their own.
    session.replaceOperation(source, open, `\nq\n${transformation(ctm, matrix)}`);
    openFrames(session, clips, members, matrix, open);
    for (const member of members) {
      const patterns = movedPatterns(session, member, matrix);
      // Patterns don't follow a `cm`: their matrices start from the initial space of the content
      // stream. A member is rewritten only if it has patterns to move along.
      if (patterns) session.replace(member, isolated(member, patterns));
      moves.delete(member);
    }
  }
}

/** A box has a show for every glyph, and moves as one block. */
function moveOwnBoxes(session: EditSession, moves: Moves): void {
  for (const { source, open, close, runs, isOwnBox } of spansAround(session.model, [...moves.keys()])) {
    if (!isOwnBox) continue;
    const target = runs.find(run => moves.has(run))!;
    const operatorAt = (index: number) => source.parsed.operations[index]?.operator;
    // `q` and `cm` may not stand inside a text object, so the text object has to begin and end
    // within the span: with marks at 10 and 21, BT is at 11 and ET at 20.
    if (close === undefined || operatorAt(open + 1) !== 'BT' || operatorAt(close - 1) !== 'ET')
      throw new UnsupportedEditError('move', target.object.id, 'Cannot isolate the logical text span');
    const prefix = transformation(target.before.ctm, moves.get(target)!);
    // Both marks are written out again between `q` and `Q`, so the marked content stays nested in
    // the saved state and the matrix ends with the box.
    session.replaceOperation(source, open, `\nq\n${prefix}${operationText(source, open)}`);
    session.replaceOperation(source, close, `${operationText(source, close)}\nQ\n`);
    for (const run of runs) moves.delete(run);
  }
}
