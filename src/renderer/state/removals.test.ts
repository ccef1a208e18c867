import { expect, test } from 'vitest';
import type { OpResult } from '../../shared/documents';
import { followRemovals, noteRemoval } from './removals';
import { redactionPending } from './sharedObjects';

const APPLY = 'Apply 1 redaction';

/** The history after each change that follows the redaction: the steps, how many are applied, and whether it began anew. */
// prettier-ignore
test.each<{ why: string; then: [steps: string[], position: number, historyDropped?: boolean][]; isPending: boolean }>([
  { why: 'a later change', then: [[['Mark', APPLY, 'Turn'], 3]], isPending: true },
  { why: 'undone', then: [[['Mark', APPLY], 1]], isPending: false },
  { why: 'undone and done again', then: [[['Mark', APPLY], 1], [['Mark', APPLY], 2]], isPending: true },
  { why: 'undone, and another step in its place', then: [[['Mark', APPLY], 1], [['Mark', 'Turn'], 2]], isPending: false },
  { why: 'a history that begins anew', then: [[[], 0, true], [['Turn'], 1], [['Turn'], 0]], isPending: true },
  { why: 'undone before the history begins anew', then: [[['Mark', APPLY], 0], [[], 0, true], [['Turn', 'Turn'], 2]], isPending: false },
])('the next save makes a redaction permanent unless it is undone: $why', ({ why, then, isPending }) => {
  noteRemoval(why, { steps: ['Mark', APPLY], position: 2 });
  for (const [steps, position, historyDropped] of then) {
    followRemovals(why, { journal: { steps, position }, historyDropped } as OpResult);
  }
  expect(redactionPending.has(why)).toBe(isPending);
});
