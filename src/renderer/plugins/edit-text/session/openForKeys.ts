// Opens an editor, and types into it what was pressed since the click.
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import { whenShown, type TextSession } from './TextSession';

export async function openForKeys(keys: KeysAhead, open: () => Promise<TextSession | undefined>): Promise<void> {
  keys.claim();
  try {
    const session = keys.isOver ? undefined : await open();
    const surface = session && (await whenShown(session));
    // A double click is told of behind the end of its press.
    await new Promise(resolve => setTimeout(resolve));
    await KeysAhead.whenComposed();
    if (keys.isDoubleClick) surface?.selectWord();
    keys.end(surface);
  } finally {
    keys.end();
  }
}
