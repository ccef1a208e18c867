// Tells the user in plain words which changes a reopen could not keep.

const REOPENED_TEXT = 'Pellix PDF had to reopen this file. Your changes are kept; Undo starts fresh from here.';

const CHANGE_NAMES: [RegExp, string][] = [
  [/^forms\./, 'a form entry'],
  [/^annots\./, 'a comment'],
  [/^text\./, 'a text change'],
  [/^objects\./, 'a change to a picture or shape'],
  [/^pages\./, 'a change to the pages'],
  [/^redact\./, 'a redaction mark'],
  [/^outline\./, 'a bookmark change'],
  [/^attachments\./, 'an attachment'],
  [/^metadata\./, 'a change to the properties'],
  [/^security\./, 'a protection change'],
  [/^core\.(undo|redo|gotoHistory)$/, 'an Undo or Redo'],
];

export function changeName(method: string): string {
  return CHANGE_NAMES.find(([pattern]) => pattern.test(method))?.[1] ?? 'a change';
}

/** "a comment (2), a change to the pages" */
export function listChanges(names: string[]): string {
  const counts = new Map<string, number>();
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1);
  return [...counts].map(([name, count]) => (count > 1 ? `${name} (${count})` : name)).join(', ');
}

/** The notice after a reopen; empty when nothing was lost. */
export function reopenedText({ notApplied, undoLost }: { notApplied: string[]; undoLost: boolean }): string {
  if (!notApplied.length) return undoLost ? REOPENED_TEXT : '';
  const advice = notApplied.length === 1 ? 'Please make that change again.' : 'Please make those changes again.';
  const undo = undoLost ? ' Undo starts fresh from here.' : '';
  return `Pellix PDF had to reopen this file. Not applied: ${listChanges(notApplied)}. ${advice}${undo}`;
}
