// Shortcuts are written once, as "Ctrl+Shift+S". On macOS they are shown in that system's signs: ⇧⌘S.

const SIGN = { Alt: '⌥', Shift: '⇧', Ctrl: '⌘' };
const ORDER = ['Alt', 'Shift', 'Ctrl'] as const;
const POINTER_WORD = '[Cc]lick|[Dd]rag|[Ww]heel|[Ss]croll';
const KEY = String.raw`F\d{1,2}|Enter|Delete|Backspace|Tab|Space|Home|End|Escape|${POINTER_WORD}|[A-Za-z0-9=,\-+./[\]]`;
const MODIFIED = String.raw`(?:(?:Ctrl|Alt|Shift)\+)+(?:${KEY})`;

const WHOLE_SHORTCUT = new RegExp(`^(?:${MODIFIED}|F11|Enter)$`);
const SHORTCUT_IN_SENTENCE = new RegExp(String.raw`\b${MODIFIED}(?![A-Za-z0-9])`, 'g');
const WHOLE_POINTER_WORD = new RegExp(`^(?:${POINTER_WORD})$`);
const SHOWN_KEYS: Record<string, string> = { Enter: '↩', '=': '+' };

let mac = /mac/i.test(globalThis.navigator?.platform ?? '');
let watching = false;

export function isMac(): boolean {
  return mac;
}

/** `platform` as the main process names it. */
export function setPlatform(platform: string): void {
  mac = platform === 'darwin';
}

/** A text that is not one whole shortcut stays as it is, and so does one that is in signs already. */
export function keys(shortcut: string, onMac = mac): string {
  if (!onMac || !WHOLE_SHORTCUT.test(shortcut)) return shortcut;
  if (shortcut === 'F11') return '⌃⌘F';
  const key = shortcut.split('+').at(-1) || '+';
  const named = ORDER.filter(modifier => shortcut.includes(`${modifier}+`));
  const signs = named.map(modifier => SIGN[modifier]).join('');
  if (WHOLE_POINTER_WORD.test(key)) return `${signs}-${key.toLowerCase()}`;
  return signs + (SHOWN_KEYS[key] ?? (key.length === 1 ? key.toUpperCase() : key));
}

export function hintText(sentence: string, onMac = mac): string {
  return onMac ? sentence.replace(SHORTCUT_IN_SENTENCE, shortcut => keys(shortcut, true)) : sentence;
}

/** A tooltip's text: "Save (Ctrl+S)". */
export function titleWithShortcut(label: string, shortcut?: string): string {
  return shortcut ? `${label} (${keys(shortcut)})` : label;
}

/** Parts a title from the words in parentheses at its end, where it has such. */
export function splitTitle(title: string): { label: string; hint?: string } {
  const [, label = title, hint] = /^(.*)\(([^()]*)\)$/s.exec(title) ?? [];
  return { label, hint };
}

/** Puts the hints of one element into signs: the text of a "shortcut", and the end of a title. */
function fix(element: Element): void {
  if (element.classList.contains('shortcut')) {
    const written = element.textContent.trim();
    if (keys(written, true) !== written) element.textContent = keys(written, true);
  }
  const { label, hint } = splitTitle(element.getAttribute('title') ?? '');
  if (hint && keys(hint, true) !== hint) element.setAttribute('title', `${label}(${keys(hint, true)})`);
}

/** On macOS, keeps every hint inside `root` in signs for as long as the window lives. */
export function installShortcutHints(root: Element = document.body): void {
  if (!mac || watching) return;
  watching = true;
  fixAll(root);
  const observer = new MutationObserver(mutations => mutations.forEach(fixChanged));
  observer.observe(root, { subtree: true, childList: true, characterData: true, attributeFilter: ['title'] });
}

function fixChanged({ target, addedNodes }: MutationRecord): void {
  const element = target instanceof Element ? target : target.parentElement;
  if (element) fix(element);
  for (const added of addedNodes) if (added instanceof Element) fixAll(added);
}

function fixAll(root: Element): void {
  fix(root);
  root.querySelectorAll('.shortcut, [title]').forEach(fix);
}
