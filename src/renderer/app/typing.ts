// Tells what comes late, such as a file that took long to open, whether someone is at work in a document meanwhile.

let work = 0;
let reading = 0;

/** Counts the letters typed in the window so far, and the tabs chosen. What is done in a dialog is an answer to that. */
export const signsOfWork = () => work;

/** Counts what else is done among the pages and panels: presses, turns of the wheel and keys. */
export const signsOfReading = () => reading;

export function countSignsOfWork(): void {
  window.addEventListener('keydown', countKey, { capture: true });
  window.addEventListener('click', countTab, { capture: true });
  for (const type of ['pointerdown', 'wheel']) {
    window.addEventListener(type, countInWorkspace, { capture: true, passive: true });
  }
}

const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'];

function countKey(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, target } = event;
  if (key.length === 1 && !ctrlKey && !metaKey && !isInDialog(target)) work++;
  if (!MODIFIERS.includes(key)) countInWorkspace(event);
}

function countTab({ target }: MouseEvent): void {
  if (isWithin(target, '[role="tab"]') && !isInDialog(target)) work++;
}

function countInWorkspace({ target }: Event): void {
  if (isWithin(target, '.workspace')) reading++;
}

const isWithin = (target: EventTarget | null, selector: string) => Boolean((target as Element).closest?.(selector));
const isInDialog = (target: EventTarget | null) => isWithin(target, '[role="dialog"]');
