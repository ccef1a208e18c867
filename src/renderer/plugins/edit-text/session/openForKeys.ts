// Opens an editor, and types into it what was pressed since the click.
import { holdEdit } from '../../../state/pendingEdits';
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import { whenShown, type TextSession } from './TextSession';

export async function openForKeys(docId: string, open: () => Promise<TextSession | undefined>): Promise<void> {
  const keys = KeysAhead.claim();
  // Whatever settles the document then waits for the keys too.
  const endHold = holdEdit(docId, () => keys.whenTaken());
  try {
    const session = await open();
    const surface = session && (await whenShown(session));
    // A double click is told of behind the end of its press.
    await new Promise(resolve => setTimeout(resolve));
    if (keys.isDoubleClick) surface?.selectWord();
    surface?.type(keys.end());
  } finally {
    // Without an editor they are dropped: they were meant as text, and not as commands of the window.
    keys.end();
    endHold();
  }
}
