// MuPDF's warnings and errors, call by call.
import { mupdf } from './library';

const diagnostics: string[] = [];
/** A hostile file can make MuPDF complain without end. */
const MOST_KEPT = 1000;
/** A reference to an object that the file doesn't list is no damage: it means null. */
const NO_SUCH_OBJECT = /cannot find object in xref|out of range/;
const LOST_TEXT = /^ActualText with no position/;
let readErrors = 0;
let lostTexts = 0;
let brokenObjects = 0;
let complaints = 0;
let previous = '';

/** The list that receives whatever MuPDF logs from now on. */
export function captureDiagnostics(): readonly string[] {
  mupdf.setLog((message: string) => {
    if (message.startsWith('read error')) readErrors++;
    if (LOST_TEXT.test(message)) lostTexts++;
    if (message.startsWith('cannot load object') && !NO_SUCH_OBJECT.test(previous)) brokenObjects++;
    previous = message;
    complaints++;
    const countsAnEarlierWarning = !diagnostics.length && message.startsWith('... repeated');
    if (!countsAnEarlierWarning && diagnostics.length < MOST_KEPT) diagnostics.push(message);
  });
  return diagnostics;
}

export function clearDiagnostics(): void {
  forgetLastWarning();
  diagnostics.length = 0;
}

/** MuPDF never repeats its last warning, not even in a later call: so provoke one of another text. */
function forgetLastWarning(): void {
  new mupdf.Device({}).destroy(); // "dropping unclosed device"
}

/** How often data has broken off while it was read. MuPDF then hands out what it has, and only its log tells. */
export const readErrorCount = (): number => readErrors;

/** Also tells whether data broke off during the work, and whether MuPDF dropped text that it read. */
export function watchReading<Result>(work: () => Result): { result: Result; breaksOff: boolean; losesText: boolean } {
  forgetLastWarning();
  const before = [readErrors, lostTexts] as const;
  const result = work();
  return { result, breaksOff: readErrors > before[0], losesText: lostTexts > before[1] };
}

/** How often an object of the file could not be parsed. MuPDF then takes it for null, and only its log tells. */
export const brokenObjectCount = (): number => brokenObjects;

/** Whether MuPDF logs anything during the work. */
export function complainsOf(work: () => unknown): boolean {
  const before = complaints;
  work();
  return complaints > before;
}
