// The person's edits of what pages draw, one after the other, whichever tool makes them.
import { host } from '../../state/host';
import { holdEdit } from '../../state/pendingEdits';

let last: Promise<unknown> = Promise.resolve();

/** Saving waits for the edit. It must not wait for the person, or for another edit: those behind it would wait too. */
export function inTurn<Answer>(docId: string, edit: () => Answer | Promise<Answer>): Promise<Answer> {
  const turn = last
    .then(async () => {
      // It would otherwise become a part of a step that is being recorded.
      await host.whenRecorded();
      return edit();
    })
    .finally(() => release());
  const release = holdEdit(docId, async () => void (await turn));
  last = turn.catch(() => {});
  return turn;
}
