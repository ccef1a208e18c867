// MuPDF's warnings and errors, call by call.
import { mupdf } from './library';

const diagnostics: string[] = [];
/** A hostile file can make MuPDF complain without end. */
const MOST_KEPT = 1000;
let readErrors = 0;

/** The list that receives whatever MuPDF logs from now on. */
export function captureDiagnostics(): readonly string[] {
  mupdf.setLog((message: string) => {
    if (message.startsWith('read error')) readErrors++;
    const countsAnEarlierWarning = !diagnostics.length && message.startsWith('... repeated');
    if (!countsAnEarlierWarning && diagnostics.length < MOST_KEPT) diagnostics.push(message);
  });
  return diagnostics;
}

/** MuPDF never repeats its last warning, not even in a later call: so provoke one of another text, then empty the list. */
export function clearDiagnostics(): void {
  new mupdf.Device({}).destroy(); // "dropping unclosed device"
  diagnostics.length = 0;
}

/** How often data has broken off while it was read. MuPDF then hands out what it has, and only its log tells. */
export const readErrorCount = (): number => readErrors;
