// The requests of the Word export. The place is chosen before the file is built, which may take minutes.
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { Dialogs, System } from '../../desktop/types';
import { saveAtomically } from '../files/writing/saveAtomically';
import { choosePathEndingIn } from '../files/writing/saveDialogs';
import type { Handle } from '../handle';
import { safeFileName } from './exportNames';
import { verifyDocx } from './verifyDocx';

/**
 * What a token stands for. `until` first limits the write, and after it the time in which the file
 * can be shown.
 */
interface Place {
  path: string;
  /** The time up to which it may be used. */
  until: number;
  written: boolean;
}

const MINUTE_MS = 60_000;
const WRITE_WITHIN = 30 * MINUTE_MS;
const SHOW_WITHIN = 60 * MINUTE_MS;

export function registerWordIpc(handle: Handle, dialogs: Dialogs, system: System): void {
  const places = new Map<string, Place>();

  // Expired places stay in the map until the next choice, so every use of a token has to pass this
  // check. The last millisecond still counts.
  function placeInTime(token: string): Place | undefined {
    const place = places.get(token);
    return place && Date.now() <= place.until ? place : undefined;
  }

  handle('word-choose', async ({ suggestedName }) => {
    const path = await choosePathEndingIn(['docx'], dialogs, {
      title: 'Export to Word',
      defaultPath: safeFileName(suggestedName || 'Document.docx'),
      filters: [{ name: 'Word document', extensions: ['docx'] }],
    });
    if (!path) return null;
    // Sweeps out expired places, so the map doesn't grow with each export. Deleting the current
    // key while iterating a Map is allowed.
    for (const token of places.keys()) if (!placeInTime(token)) places.delete(token);
    const token = randomUUID();
    places.set(token, { path, until: Date.now() + WRITE_WITHIN, written: false });
    return { token, name: basename(path) };
  });

  handle('word-write', async ({ token, bytes }) => {
    const place = placeInTime(token);
    // An unknown, an expired and a used token get the same answer.
    if (!place || place.written) throw new Error('Choose where to save the Word file again.');
    // This must come before the `await`: a second request that arrives during the save then finds
    // `written` set and is refused.
    places.set(token, { path: place.path, until: Date.now() + SHOW_WITHIN, written: true }); // one choice, one attempt
    await saveAtomically(place.path, new Uint8Array(bytes), verifyDocx, { isDocument: true });
    return { name: basename(place.path) };
  });

  handle('word-reveal', async ({ token }) => {
    const place = placeInTime(token);
    // Before the write, or after its time, the request does nothing and reports no error.
    if (place?.written) await system.showInFolder(place.path);
  });
}
