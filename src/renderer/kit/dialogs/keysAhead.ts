// What is typed between a command and the dialog that it opens is meant for the dialog.

/** How long a command may take to open one. After that, letters are the window's again. */
const PATIENCE_MS = 3000;

let waiting: { letters: string } | undefined;

export function holdKeysFor<T>(command: Promise<T>): Promise<T> {
  const own = (waiting = { letters: '' });
  const end = () => void (waiting === own && (waiting = undefined));
  setTimeout(end, PATIENCE_MS);
  return command.finally(end);
}

/** Whether it was a letter that a dialog will get. */
export function holdKey(event: KeyboardEvent): boolean {
  if (!waiting || event.defaultPrevented || event.key.length !== 1 || event.ctrlKey || event.metaKey) return false;
  event.preventDefault();
  waiting.letters += event.key;
  return true;
}

/** Once the dialog has given the focus to its field. */
export function typeHeldKeys(): void {
  const letters = waiting?.letters;
  waiting = undefined;
  if (letters) document.execCommand('insertText', false, letters);
}
