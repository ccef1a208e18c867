// What redacting and sanitising have removed, and what the document's file still holds. The next save makes that permanent, but
// only while it isn't undone. All others in the window ask here.
import type { Journal, OpResult } from '../../shared/documents';

/** An undo step, by its place in the history. */
interface Step {
  position: number;
  label: string | undefined;
}

interface Removals {
  /** Those that have removed something. Without any, nothing of it can be undone. */
  steps: Step[];
  isUndone: boolean;
  /** Two facts and not two states: what is removed while a save is writing makes both true. */
  awaitsSave: boolean;
  isBeingSaved: boolean;
}

const NONE: Removals = { steps: [], isUndone: false, awaitsSave: false, isBeingSaved: false };

const documents = new Map<string, Removals>();

const removalsOf = (docId: string) => documents.get(docId) ?? NONE;
const change = (docId: string, changes: Partial<Removals>) => documents.set(docId, { ...removalsOf(docId), ...changes });

/** Whether the next save must make something permanent. */
export const awaitsSave = (docId: string) => removalsOf(docId).awaitsSave;

/** Whether the file may still hold what was removed: also while a save is writing. */
export const isStillInFile = (docId: string) => removalsOf(docId).awaitsSave || removalsOf(docId).isBeingSaved;

/** `journal` is the one after the removal, which is its latest step. */
export function noteRemoval(docId: string, { position, steps }: Journal): void {
  const known = removalsOf(docId);
  // What was removed before the history began stays removed, whatever is undone.
  if (known.awaitsSave && !known.steps.length) return;
  change(docId, { steps: [...known.steps, { position, label: steps[position - 1] }], isUndone: false, awaitsSave: true });
}

/** For a restored copy, whose history begins after it. */
export function noteEarlierRemoval(docId: string): void {
  change(docId, { steps: [], isUndone: false, awaitsSave: true });
}

/** Takes every change result. Once the history has been dropped, things stay as they are then. */
export function followRemovals(docId: string, { journal, historyDropped }: OpResult): void {
  const { steps, isUndone } = removalsOf(docId);
  if (!steps.length) return;
  if (historyDropped) return void change(docId, { steps: [], isUndone: false });
  const isApplied = steps.some(({ position, label }) => position <= journal.position && journal.steps[position - 1] === label);
  if (isApplied === isUndone) change(docId, { isUndone: !isApplied, awaitsSave: isApplied });
}

/** For a reopen, after which the history begins anew. `lost` names the changes that it has taken back. */
export function dropLostRemovals(docId: string, lost: string[]): void {
  const { steps, awaitsSave } = removalsOf(docId);
  if (!steps.length) return;
  const taken = lost.filter(name => steps.some(({ label }) => label === name));
  change(docId, { steps: [], isUndone: false, awaitsSave: awaitsSave && taken.length < steps.length });
}

/** `wasAwaited`: what `awaitsSave` was when its bytes were asked for. */
export function saveBegins(docId: string, wasAwaited = awaitsSave(docId)): void {
  change(docId, { isBeingSaved: wasAwaited });
}

/**
 * The engine has made the file's bytes. Answers whether they make something permanent. What is removed from here on they lack, and
 * perhaps also what was removed while they were made, when the document `hasMovedOn` since: that stays for the next save.
 */
export function bytesAreMade(docId: string, hasMovedOn: boolean): boolean {
  if (!hasMovedOn) change(docId, { isBeingSaved: awaitsSave(docId), awaitsSave: false });
  return removalsOf(docId).isBeingSaved;
}

/** Whether what the save under way makes permanent was undone since: then it is on the screen again, and not in the file. */
export const isUndone = (docId: string) => removalsOf(docId).isUndone;

export function saveEnds(docId: string, isPermanent: boolean): void {
  const { isBeingSaved, isUndone, awaitsSave } = removalsOf(docId);
  change(docId, { isBeingSaved: false, awaitsSave: awaitsSave || (isBeingSaved && !isPermanent && !isUndone) });
}

export function forgetRemovals(docId: string): void {
  documents.delete(docId);
}
