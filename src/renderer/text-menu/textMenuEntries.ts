// The rows of the text menu, and how the keys move through them.
import type { TextMenuAction, TextMenuData } from '../../shared/requests';
import { MOST_SUGGESTIONS, NOTHING_KNOWN } from '../../shared/textMenu';

export interface TextMenuEntry {
  id: string;
  kind: 'entry' | 'note' | 'line';
  label: string;
  disabled?: boolean;
  action?: TextMenuAction;
}
export type Step = 1 | -1 | 'first' | 'last';

const EDIT_COMMANDS = [
  ['cut', 'Cut'],
  ['copy', 'Copy'],
  ['paste', 'Paste'],
  ['selectAll', 'Select all'],
] as const;

/** Without data, the edit commands are all there is. */
export function textMenuEntries(data: TextMenuData | null): TextMenuEntry[] {
  const { word, suggestions, can } = data ?? NOTHING_KNOWN;
  const editing = EDIT_COMMANDS.map(([kind, label]) => entry(kind, label, { kind }, !can[kind]));
  if (!word) return editing;
  const replacing = suggestions
    .slice(0, MOST_SUGGESTIONS)
    .map(suggestion => entry(`suggestion:${suggestion}`, suggestion, { kind: 'replace', word: suggestion }));
  return [
    ...(replacing.length ? replacing : [{ id: 'none', kind: 'note', label: 'No suggestions' } as const]),
    { id: 'line:spelling', kind: 'line', label: '' },
    entry('add', 'Add to dictionary', { kind: 'add', word }),
    entry('ignore', 'Ignore', { kind: 'ignore', word }),
    { id: 'line:editing', kind: 'line', label: '' },
    ...editing,
  ];
}

function entry(id: string, label: string, action: TextMenuAction, disabled = false): TextMenuEntry {
  return { id, kind: 'entry', label, action, disabled };
}

export function choosable(entries: TextMenuEntry[]): TextMenuEntry[] {
  return entries.filter(({ kind, disabled }) => kind === 'entry' && !disabled);
}

/** After the last comes the first. */
export function nextEntry(entries: TextMenuEntry[], active: string | null, step: Step): string | null {
  const ids = choosable(entries).map(({ id }) => id);
  const current = ids.findIndex(id => id === active);
  const next = { first: 0, last: -1, 1: (current + 1) % ids.length, [-1]: Math.max(current, 0) - 1 }[step];
  return ids.at(next) ?? null;
}
