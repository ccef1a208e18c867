// Tells what comes late, such as a file that took long to open, whether someone has begun to type meanwhile.

let letters = 0;

/** Counts the letters typed in the window so far. What is typed in a dialog is an answer to that. */
export const lettersTyped = () => letters;

export function countLetters(): void {
  window.addEventListener('keydown', countLetter, { capture: true });
}

function countLetter({ key, ctrlKey, metaKey, target }: KeyboardEvent): void {
  if (key.length === 1 && !ctrlKey && !metaKey && !(target as Element).closest?.('[role="dialog"]')) letters++;
}
