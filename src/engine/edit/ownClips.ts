// Finds the clips that belong to moving objects alone. Left behind, such a clip would hide what it was made to frame.
import { concat, type Matrix } from '../base/geometry';
import type { PageModel } from '../content/model';
import { getPageDetails, type ContentSource, type ObjectDetail } from '../content/pageDetails';
import { drawsNothing } from './session/mapIds';

/** A q … Q that sets a clip or a soft mask, and draws only objects that move in one way. */
export interface ClippedGroup {
  source: ContentSource;
  /** The index of its q, and the transformation in force there. */
  open: number;
  ctm: Matrix;
  members: ObjectDetail[];
}

interface OpenGroup extends Omit<ClippedGroup, 'source'> {
  /** The groups inside it that qualify by themselves. */
  inner: ClippedGroup[];
  setsClip: boolean;
  setsState: boolean;
  /** It draws something that stays or moves otherwise, or it can't take a transformation. */
  isShared: boolean;
}

/** The outermost of them. `moves` has the matrix of every moving object. */
export function ownClips(model: PageModel, moves: ReadonlyMap<ObjectDetail, Matrix>): ClippedGroup[] {
  const clipped = [...moves.keys()].filter(({ before }) => before.clip ?? before.maskBBox);
  const painters = new Map(clipped.map(({ source }) => [source, new Map<number, ObjectDetail>()]));
  if (painters.size === 0) return [];
  for (const detail of getPageDetails(model).objects.values()) {
    if (!drawsNothing(detail.object)) painters.get(detail.source)?.set(detail.object.ops.last, detail);
  }
  return [...painters].flatMap(([source, paintedAt]) => groupsIn(source, paintedAt, moves));
}

function groupsIn(
  source: ContentSource,
  paintedAt: ReadonlyMap<number, ObjectDetail>,
  moves: ReadonlyMap<ObjectDetail, Matrix>,
): ClippedGroup[] {
  let ctm = source.initialCTM;
  let inText = false;
  const groupAt = (open: number): OpenGroup => ({
    open,
    ctm,
    members: [],
    inner: [],
    setsClip: false,
    setsState: false,
    isShared: inText,
  });
  const join = (group: OpenGroup, detail: ObjectDetail) => {
    const matrix = moves.get(detail);
    const movesAlike = matrix && String(matrix) === String(moves.get(group.members[0] ?? detail));
    if (movesAlike && detail.object.ops.first > group.open) group.members.push(detail);
    else group.isShared = true;
  };
  const stack = [groupAt(-1)];

  source.parsed.operations.forEach(({ operator, operands }, index) => {
    const group = stack.at(-1)!;
    const painted = paintedAt.get(index);
    if (painted) join(group, painted);
    if (operator === 'q') stack.push(groupAt(index));
    if (operator === 'W' || operator === 'W*') group.setsClip = true;
    if (operator === 'gs') group.setsState = true;
    if (operator === 'BT' || operator === 'ET') inText = operator === 'BT';
    if (operator === 'cm' && operands.length >= 6)
      ctm = concat(operands.slice(-6).map(value => (typeof value === 'number' ? value : 0)) as Matrix, ctm);
    if (operator !== 'Q' || stack.length === 1) return;

    stack.pop();
    ctm = group.ctm;
    const outer = stack.at(-1)!;
    outer.isShared ||= group.isShared;
    for (const member of group.members) join(outer, member);
    const found = qualifies(group) ? [{ source, open: group.open, ctm, members: group.members }] : group.inner;
    for (const inner of found) outer.inner.push(inner);
  });
  return stack.flatMap(group => group.inner);
}

function qualifies({ members, isShared, setsClip, setsState }: OpenGroup): boolean {
  if (isShared || members.length === 0) return false;
  return setsClip || (setsState && members.some(({ before }) => before.maskBBox));
}
