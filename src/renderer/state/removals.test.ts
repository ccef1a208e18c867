import { expect, test } from 'vitest';
import type { OpResult } from '../../shared/documents';
import { awaitsSave, bytesAreMade, followRemovals, isStillInFile, noteRemoval, saveBegins, saveEnds } from './removals';

const APPLY = 'Apply 1 redaction';

/** The history after a change: the steps, how many are applied, and whether it began anew. */
const history = (steps: string[], position: number, historyDropped?: boolean) => (docId: string) =>
  followRemovals(docId, { journal: { steps, position }, historyDropped } as OpResult);
const undone = history(['Mark', APPLY], 1);
const redone = history(['Mark', APPLY], 2);
const removed = (docId: string) => noteRemoval(docId, { steps: ['Mark', APPLY, APPLY], position: 3 });
const made = (docId: string) => void bytesAreMade(docId, false);
const madeLate = (docId: string) => void bytesAreMade(docId, true);
const written = (docId: string) => saveEnds(docId, true);
const failed = (docId: string) => saveEnds(docId, false);

// prettier-ignore
test.each<{ why: string; then: ((docId: string) => void)[]; isPending: boolean; isInFile?: boolean }>([
  { why: 'a later change', then: [history(['Mark', APPLY, 'Turn'], 3)], isPending: true },
  { why: 'undone', then: [undone], isPending: false },
  { why: 'undone and done again', then: [undone, redone], isPending: true },
  { why: 'undone, and another step in its place', then: [undone, history(['Mark', 'Turn'], 2)], isPending: false },
  { why: 'a history that begins anew', then: [history([], 0, true), history(['Turn'], 1), history(['Turn'], 0)], isPending: true },
  { why: 'undone before the history begins anew', then: [history(['Mark', APPLY], 0), history([], 0, true), history(['Turn', 'Turn'], 2)], isPending: false },
  { why: 'while its bytes are made', then: [saveBegins], isPending: true },
  { why: 'while it is being written', then: [saveBegins, made], isPending: false, isInFile: true },
  { why: 'written', then: [saveBegins, made, written], isPending: false },
  { why: 'not written', then: [saveBegins, made, failed], isPending: true },
  { why: 'never made', then: [saveBegins, failed], isPending: true },
  { why: 'undone while it is being written', then: [saveBegins, made, undone, failed], isPending: false },
  { why: 'another one while it is being written', then: [saveBegins, made, removed, written], isPending: true },
  { why: 'perhaps another one while its bytes were made', then: [saveBegins, removed, madeLate, written], isPending: true },
])('the next save makes a redaction permanent unless it is undone: $why', ({ why, then, isPending, isInFile = isPending }) => {
  noteRemoval(why, { steps: ['Mark', APPLY], position: 2 });
  for (const happen of then) happen(why);
  expect([awaitsSave(why), isStillInFile(why)]).toEqual([isPending, isInFile]);
});
