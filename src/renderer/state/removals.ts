// Which documents have lost content for good with their next save. A redaction or a sanitising counts only while it isn't undone.
import type { Journal, OpResult } from '../../shared/documents';
import { redactionPending } from './sharedObjects';

/** An undo step, by its place in the history. */
interface Step {
  position: number;
  label: string | undefined;
}

interface Removals {
  steps: Step[];
  isApplied: boolean;
}

const removals = new Map<string, Removals>();

/** `journal` is the one after the removal, which is its latest step. */
export function noteRemoval(docId: string, { position, steps }: Journal): void {
  // What was pending before, such as in a restored copy, can't be undone.
  if (redactionPending.has(docId) && !removals.has(docId)) return;
  const earlier = removals.get(docId)?.steps ?? [];
  removals.set(docId, { steps: [...earlier, { position, label: steps[position - 1] }], isApplied: true });
  redactionPending.add(docId);
}

/** Takes every change result. Once the history has been dropped, things stay as they are then. */
export function followRemovals(docId: string, { journal, historyDropped }: OpResult): void {
  const known = removals.get(docId);
  if (!known) return;
  if (historyDropped) return void removals.delete(docId);
  const isApplied = known.steps.some(
    ({ position, label }) => position <= journal.position && journal.steps[position - 1] === label,
  );
  if (isApplied === known.isApplied) return;
  known.isApplied = isApplied;
  if (isApplied) redactionPending.add(docId);
  else redactionPending.delete(docId);
}

/** Also while a save is under way, for which it no longer counts as pending. */
export function isUndone(docId: string): boolean {
  return removals.get(docId)?.isApplied === false;
}
