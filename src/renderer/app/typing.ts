// Tells what comes late, such as a file that took long to open, whether someone is at work in a document meanwhile.

let signs = 0;

/** Counts the letters typed in the window so far, and the tabs chosen. What is done in a dialog is an answer to that. */
export const signsOfWork = () => signs;

export function countSignsOfWork(): void {
  window.addEventListener('keydown', countLetter, { capture: true });
  window.addEventListener('click', countTab, { capture: true });
}

function countLetter({ key, ctrlKey, metaKey, target }: KeyboardEvent): void {
  if (key.length === 1 && !ctrlKey && !metaKey && !isInDialog(target)) signs++;
}

function countTab({ target }: MouseEvent): void {
  if ((target as Element).closest?.('[role="tab"]') && !isInDialog(target)) signs++;
}

const isInDialog = (target: EventTarget | null) => Boolean((target as Element).closest?.('[role="dialog"]'));
