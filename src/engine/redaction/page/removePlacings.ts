// Takes out the matrices that placed only what was removed: where each letter has one, they would spell the word.
import type { ContentOperation } from '../../content/syntax/parseContent';
import { isDeleted, replaceOperation, type ContentRewrite } from './ContentRewrite';

/** What lies between a q and its Q. */
interface Group {
  matrices: ContentOperation[];
  hasLost: boolean;
  stillDraws: boolean;
}

const DRAWS = new Set(`Tj TJ ' " S s f F f* B B* b b* Do BI sh`.split(' '));

export function removePlacings(rewrite: ContentRewrite): void {
  const open: Group[] = [];
  rewrite.operations.forEach(operation => {
    const group = open.at(-1);
    if (operation.operator === 'q') open.push({ matrices: [], hasLost: false, stillDraws: false });
    else if (!group) return;
    else if (operation.operator === 'cm') group.matrices.push(operation);
    else if (operation.operator === 'Q') close(open);
    else if (!DRAWS.has(operation.operator)) return;
    else if (isDeleted(operation)) group.hasLost = true;
    else group.stillDraws = true;
  });
}

function close(open: Group[]): void {
  const { matrices, hasLost, stillDraws } = open.pop()!;
  if (hasLost && !stillDraws) for (const matrix of matrices) replaceOperation(matrix, '');
  const outer = open.at(-1);
  if (!outer) return;
  outer.hasLost ||= hasLost;
  outer.stillDraws ||= stillDraws;
}
