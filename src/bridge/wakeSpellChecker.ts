// The browser fetches its dictionaries when it is first asked to check a text, and never answers that first question.
// So it is asked about a text of no importance first, as soon as a field that wants checking gets the focus.

/** The browser looks at a new selection within a fraction of this. */
const ASKING_MS = 1000;

export function wakeSpellCheckerOnDemand(): void {
  addEventListener('focusin', onFocus, true);
}

function onFocus({ target }: FocusEvent): void {
  if (!(target instanceof HTMLElement && target.spellcheck && target.matches(':read-write'))) return;
  removeEventListener('focusin', onFocus, true);
  askInFrame();
}

/** A frame has a selection of its own, so the field keeps its focus and its caret. */
function askInFrame(): void {
  const frame = Object.assign(document.createElement('iframe'), { tabIndex: -1, ariaHidden: 'true' });
  frame.style.cssText = 'position: fixed; left: -100px; width: 10px; height: 10px';
  document.body.append(frame);
  const { body } = frame.contentDocument!;
  Object.assign(body, { contentEditable: 'true', textContent: 'a b' });
  body.ownerDocument.getSelection()!.collapse(body.firstChild, 0);
  setTimeout(() => frame.remove(), ASKING_MS);
}
