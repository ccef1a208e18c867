// Opens an editor, and types into it what was pressed since the click.
import { holdEdit } from '../../../state/pendingEdits';
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import type { TextSession } from './TextSession';

/** An editor whose page has gone out of view doesn't appear. */
const LONGEST_WAIT_MILLISECONDS = 5000;

export async function openForKeys(docId: string, open: () => Promise<TextSession | undefined>): Promise<void> {
  const keys = KeysAhead.claim();
  // Whatever settles the document then waits for the keys too.
  const endHold = holdEdit(docId, () => keys.whenTaken());
  try {
    const session = await open();
    const tooLate = new Promise<undefined>(resolve => setTimeout(resolve, LONGEST_WAIT_MILLISECONDS));
    const surface = session && (await Promise.race([session.shown.promise, tooLate]));
    surface?.type(keys.end());
  } finally {
    // Without an editor they are dropped: they were meant as text, and not as commands of the window.
    keys.end();
    endHold();
  }
}
