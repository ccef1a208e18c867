// The computer's fonts for letters of form fields and redaction boxes that the app's own lack.
import { useEffect, useState } from 'react';
import { lettersOutsideFieldFonts } from '../../../shared/standardLetters';
import type { Engine } from '../../engine-client/types';
import { systemFontsOf } from './SystemFonts';

/** Answers whether the engine has got new ones. */
export async function sendFieldFonts(engine: Engine, docId: string, text: string): Promise<boolean> {
  const letters = lettersOutsideFieldFonts(text);
  if (!letters) return false;
  // Where it fails, the engine tells which letter it can't draw.
  return systemFontsOf(engine)
    .registerFor(docId, letters, [{ family: 'Helvetica', bold: false, italic: false }])
    .catch(() => false);
}

/** The first letter of a text that is being typed which no font here has. */
export function useLackingLetter(engine: Engine, docId: string, text: string): string | undefined {
  const letters = lettersOutsideFieldFonts(text);
  const [found, setFound] = useState<{ letters: string; lacking?: string }>();
  useEffect(() => {
    if (!letters) return;
    const asking = sendFieldFonts(engine, docId, letters).then(() => engine.call('text.lacking', { docId, text: letters }));
    asking.then(
      lacking => setFound({ letters, lacking: lacking ?? undefined }),
      () => {},
    );
  }, [engine, docId, letters]);
  return found?.letters === letters ? found.lacking : undefined;
}
