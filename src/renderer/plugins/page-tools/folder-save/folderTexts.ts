// What is said of names that are taken in a folder, and of files that could not be written there.
import type { PlannedFile, SaveFailure } from '../../../../shared/files';
import { groupedPlural } from '../../../services/pages/pageTexts';

/**
 * Turns the plan of a folder and the failure of a save into the sentences that the user reads.
 * Before saving, the lock of a taken name decides its tag, its note and the lines on files that
 * stay. After a failure, its reason picks the sentence, and the number of saved files goes in
 * front.
 */
type Lock = NonNullable<PlannedFile['locked']>;

/**
 * The end of the sentence for the reasons where a new name beside the old file is the way out.
 */
const KEEP_BOTH = 'so it was not replaced. Keep both saves the new file beside it.';

/**
 * The type asks for a text for each reason, so a new reason doesn't compile without one.
 */
const FAILURES: Record<SaveFailure['reason'], (name: string) => string> = {
  folder: () => 'The folder is missing or cannot be written to. Choose another folder.',
  'read-only': name => `${name} is read-only, ${KEEP_BOTH}`,
  locked: name => `${name} is in use by another program, so it was not replaced. Close it there, or keep both.`,
  'not-a-file': name => `${name} is the name of a folder here, ${KEEP_BOTH}`,
  open: name => `${name} is open in Pellix PDF, ${KEEP_BOTH}`,
  full: name => `There is not enough room on this disk for ${name}. Free some space or choose another folder.`,
  name: name => `${name} is too long a name for this folder. Choose another folder, or a shorter name.`,
  check: name => `${name} did not pass its check after it was written, so it was not kept. Try again.`,
  other: name => `${name} could not be saved. Try again, or choose another folder.`,
};

/**
 * `tag` marks the row in the list, and `reason` continues a sentence that starts with the file's
 * name.
 */
const LOCKS: Record<Lock, { tag: string; reason: string }> = {
  open: { tag: 'Open in Pellix PDF', reason: 'is open in Pellix PDF' },
  'read-only': { tag: 'Read-only', reason: 'is read-only' },
  'not-a-file': { tag: 'A folder has this name', reason: 'is the name of a folder here' },
};

/**
 * Both the Replace button and the names that are sent for replacing depend on this, so they agree.
 */
export const isReplaceable = ({ exists, locked }: PlannedFile) => exists && !locked;

/** "1 file was", "3 files were". */
export function filesWere(count: number): string {
  return groupedPlural(count, 'file was', 'files were');
}

/**
 * With 2 saved and 3 waiting it begins "2 of 5 files were saved." With none saved it gives the
 * reason alone.
 */
export function failureText({ name, reason }: SaveFailure, saved: number, total: number): string {
  const lead = saved
    ? `${saved.toLocaleString()} of ${total.toLocaleString()} files ${saved === 1 ? 'was' : 'were'} saved. `
    : '';
  // The fallback serves a reason that arrives at run time without being in the table.
  return lead + (FAILURES[reason] ?? FAILURES.other)(name);
}

export function takenNote({ exists, locked, numbered }: PlannedFile): { tag: string; note: string } | undefined {
  // Asked before `exists`, because a locked file gets the numbered name whichever button is used.
  if (locked) return { tag: LOCKS[locked].tag, note: `Will be saved as ${numbered}` };
  return exists ? { tag: 'Already there', note: `Keep both saves it as ${numbered}` } : undefined;
}

/** On the files that stay whatever the user chooses. */
export function keptLines(files: PlannedFile[]): string[] {
  // Two groups, so at most two lines, however many files are locked.
  const lockedAs = (...locks: Lock[]) => files.filter(({ locked }) => locked && locks.includes(locked));
  return [
    keptLine(lockedAs('open'), 'are open in Pellix PDF'),
    keptLine(lockedAs('read-only', 'not-a-file'), 'are read-only or are folders'),
  ].filter(line => line !== undefined);
}

function keptLine(files: PlannedFile[], many: string): string | undefined {
  const [first] = files;
  // Ends the empty group, and also tells the compiler that `locked` is set.
  if (!first?.locked) return undefined;
  // A single file is named with its own reason. `many` is worded for the whole group.
  if (files.length === 1) {
    return `${first.name} ${LOCKS[first.locked].reason}, so it will not be replaced. The new file will be saved as ${first.numbered}.`;
  }
  return `${files.length.toLocaleString()} of these files ${many}, so they will not be replaced. The new files will be saved with a number added.`;
}
