// What is typed between a command and the dialog that it opens is meant for the dialog. keyboard.ts hands it over: behind a press on
// a page, KeysAhead.ts comes first.

/** How long a command may take to open one. After that, letters are the window's again. */
const PATIENCE_MS = 3000;

/** `text` is there from the first letter on. Until the command has begun, dialogs are those of others. */
let waiting: { text?: string; hasBegun: boolean } | undefined;

/** `begun`: until then the command waits for a document, of which letters can't be meant for anything else. */
export function holdKeysFor<T>(command: Promise<T>, begun: Promise<unknown> = Promise.resolve()): Promise<T> {
  const own: typeof waiting = { hasBegun: false };
  waiting = own;
  const end = () => void (waiting === own && (waiting = undefined));
  void begun.then(() => {
    own.hasBegun = true;
    setTimeout(end, PATIENCE_MS);
  });
  return command.finally(end);
}

/** Whether it was a letter that a dialog will get. */
export function holdLetter(event: KeyboardEvent): boolean {
  if (!waiting || event.defaultPrevented || event.key.length !== 1 || event.ctrlKey || event.metaKey) return false;
  if (event.key === ' ' && waiting.text === undefined) return false; // it presses the button that has the focus
  event.preventDefault();
  waiting.text = (waiting.text ?? '') + event.key;
  return true;
}

/** Behind a letter, Backspace, Enter and the arrows are meant for it too, not for what is selected on the page. */
export function holdKeyBehindLetter(event: KeyboardEvent): void {
  if (waiting?.text === undefined || event.key.length === 1 || event.ctrlKey || event.metaKey) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (event.key === 'Backspace') waiting.text = waiting.text.slice(0, -1);
}

/** Once the dialog has given the focus to its field. */
export function typeHeldKeys(): void {
  if (!waiting?.hasBegun) return;
  const { text } = waiting;
  waiting = undefined;
  if (text) document.execCommand('insertText', false, text);
}
