// Opens an editor, and types into it what was pressed since the click.
import { KeysAhead } from '../../../viewer/edit-overlay/KeysAhead';
import { whenShown, type TextSession } from './TextSession';

export async function openForKeys(keys: KeysAhead, open: () => Promise<TextSession | undefined>): Promise<void> {
  keys.claim();
  try {
    const session = keys.isOver ? undefined : await open();
    const surface = session && (await whenShown(session));
    // How many clicks there were is told behind the end of a press.
    await new Promise(resolve => setTimeout(resolve));
    await KeysAhead.whenComposed();
    if (keys.clicks === 2) surface?.selectWord();
    if (keys.clicks === 3) surface?.selectParagraph();
    keys.end(surface);
  } finally {
    keys.end();
  }
}
