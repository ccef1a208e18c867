// Turns key presses into commands. Two others take theirs first: KeysAhead.ts those behind a press on a page, for the editor that it
// opens, and keysForDialog.ts the letters behind a command, for the dialog that it opens.
import { shortcutForEvent } from '../host/shortcuts';
import { anyDialogOpen } from '../kit/dialogs/Dialog';
import { holdKeyBehindLetter, holdLetter } from '../kit/dialogs/keysForDialog';
import { isMac } from '../kit/shortcutHints';
import { host } from '../state/host';
import { useApp } from '../state/store';
import { reportFailure } from '../state/ui';
import { isTextField } from '../text-menu/textEntries';
import { run } from './execute';
import { useFrame } from './frameStore';
import { endPresentation } from './windowActions';

/** The field that was typed in since it took the focus. */
let typedIn: EventTarget | null = null;
/** The last event of a pointer that is held down. Until its release, something may be half moved or half drawn. */
let held: PointerEvent | undefined;
const POINTER_EVENTS = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const;

/** Comes before the plugins, which else would get these events first, and may keep them. */
export function followInput(): void {
  const isForField = ({ target }: KeyboardEvent) => takesLetters(target) || anyDialogOpen();
  window.addEventListener('keydown', event => isForField(event) || holdKeyBehindLetter(event), { capture: true });
  window.addEventListener('input', event => (typedIn = event.target), { capture: true });
  window.addEventListener('focusin', () => (typedIn = null), { capture: true });
  window.addEventListener('beforeinput', keepUndoInField, { capture: true });
  window.addEventListener('beforeinput', typeTwoLetters, { capture: true });
  for (const type of POINTER_EVENTS) {
    window.addEventListener(type, event => (held = event.buttons > 0 ? event : undefined), { capture: true });
  }
  window.addEventListener('lostpointercapture', releaseUnheard, { capture: true });
}

/** A release may go to a dialog of the system that came meanwhile. What was dragged then stays where it was last seen. */
function releaseUnheard({ buttons, target }: PointerEvent): void {
  if (held && buttons === 0) target!.dispatchEvent(new PointerEvent('pointerup', held));
}

/** The browser has one list for the whole window, and would go on to undo what was typed in a field that was left long ago. */
function keepUndoInField(event: InputEvent): void {
  if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault();
}

/** Without an input method, the Arabic key for lam and alef types them as one sign, which the letter before doesn't join. */
function typeTwoLetters(event: InputEvent): void {
  if (!/^[\ufef5-\ufefc]$/.test(event.data ?? '') || !event.cancelable) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  const { inputType } = event;
  const data = event.data!.normalize('NFKC');
  // What is typed in may refuse them, or put in less.
  const asMeant = new InputEvent('beforeinput', { inputType, data, bubbles: true, cancelable: true });
  if (event.target!.dispatchEvent(asMeant)) document.execCommand('insertText', false, data);
}

export function onWindowKey(event: KeyboardEvent): void {
  if (event.key === 'Escape' && useApp.getState().presentation) return void endPresentation().catch(reportFailure);
  // There Command does what Ctrl does elsewhere, and Ctrl moves the caret.
  if (isMac() && event.ctrlKey) return;

  const shortcut = shortcutForEvent(event);
  if (shortcut === 'ctrl+k') {
    event.preventDefault();
    return useFrame.setState(({ palette }) => ({ palette: !palette }));
  }
  // The browser would select the window's own words. Lists and pages have taken the key before it comes here.
  if (shortcut === 'ctrl+a' && !isTextField(event.target)) return event.preventDefault();
  if (!anyDialogOpen() && !takesLetters(event.target) && holdLetter(event)) return;
  const commandId = host.keybindings.get(shortcut);
  if (!commandId || anyDialogOpen() || belongsToField(event, commandId)) return;
  if (shortcut.length === 1 && isMeantForPage()) return;
  event.preventDefault();
  // It would take back the step before this one, and the release would then change what is no longer there.
  if (held && isHistoryStep(commandId)) return;
  run(commandId);
}

/**
 * Where one writes on the page, a plain letter is meant as text. One that no field or editor takes would have the next click pan or zoom;
 * and with a tool in hand, nothing would show that it was put away.
 */
function isMeantForPage(): boolean {
  const tool = host.tools.get(host.activeTool ?? '');
  return ['Edit', 'Fill & Sign'].includes(useApp.getState().mode) || (tool?.cursor ?? 'default') !== 'default';
}

const isHistoryStep = (commandId: string) => commandId === 'view.undo' || commandId === 'view.redo';

/** In a drop-down a letter goes to the entry that begins with it. */
function takesLetters(target: EventTarget | null): boolean {
  return isTextField(target) || (target instanceof Element && target.closest('select') !== null);
}

function belongsToField({ key, target, ctrlKey, metaKey }: KeyboardEvent, commandId: string): boolean {
  const isPlain = !ctrlKey && !metaKey;
  if (isPlain && key.length === 1 && takesLetters(target)) return true;
  if (!isTextField(target)) return false;
  if (isPlain) return true;
  // On macOS the application menu hands these to every field. Elsewhere a field has typing to undo, or asks by its mark.
  const { ownUndo = String(target === typedIn) } = target.dataset;
  const hasOwnUndo = isMac() || ownUndo !== 'false';
  return hasOwnUndo && isHistoryStep(commandId);
}
