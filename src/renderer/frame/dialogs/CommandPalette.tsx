// Every command in one list, to be found by its title.
import { List, SearchX } from 'lucide-react';
import { useEffect, useId, useState, type KeyboardEvent } from 'react';
import { flushSync } from 'react-dom';
import { execute } from '../../app/execute';
import { useFrame } from '../../app/frameStore';
import { Dialog } from '../../kit/dialogs/Dialog';
import { EmptyState } from '../../kit/messages';
import { keys } from '../../kit/shortcutHints';
import { host, useHostVersion } from '../../state/host';

export function CommandPalette() {
  useHostVersion();
  const query = useFrame(state => state.paletteQuery);
  const [movedTo, setMovedTo] = useState<number>();
  /** Until then, a screen reader hears of the field, and so that it can be typed in. */
  const [isUsed, setUsed] = useState(false);
  const listId = useId();
  const commands = [...host.commands.values()].filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()));
  const chosen = movedTo ?? bestMatch(commands, query);
  useEffect(() => void document.getElementById(listId + chosen)?.scrollIntoView({ block: 'nearest' }), [listId, chosen]);

  function filter(paletteQuery: string): void {
    useFrame.setState({ paletteQuery });
    setMovedTo(undefined);
    setUsed(true);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const command = commands[chosen];
    if (!command || event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') run(command.id);
    else if (event.key === 'ArrowDown') setMovedTo((chosen + 1) % commands.length);
    else if (event.key === 'ArrowUp') setMovedTo((chosen || commands.length) - 1);
    else return;
    setUsed(true);
    event.preventDefault();
  }

  return (
    <Dialog title="Commands" className="commands" top clickBesideCloses onClose={close}>
      <div className="body">
        <input
          role="combobox"
          aria-label="Search commands"
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={isUsed && commands.length > 0 ? listId + chosen : undefined}
          placeholder="Search commands..."
          spellCheck={false}
          value={query}
          onFocus={event => event.target.select()}
          onChange={event => filter(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <ul id={listId} role="listbox" aria-label="Commands" className="list" tabIndex={-1} hidden={commands.length === 0}>
          {commands.map(({ id, title, shortcut, enabled, icon: Picture = List }, index) => (
            <li
              key={id}
              id={listId + index}
              role="option"
              aria-selected={index === chosen}
              aria-disabled={enabled?.() === false}
              onClick={() => run(id)}
            >
              <Picture />
              <span className="cut">{title}</span>
              {isShared(title) && <span className="muted">{modeOf(id)}</span>}
              {shortcut && <span className="shortcut">{keys(shortcut)}</span>}
            </li>
          ))}
        </ul>
        <div aria-live="polite">{commands.length === 0 && <EmptyState icon={SearchX}>No command has that name.</EmptyState>}</div>
      </div>
    </Dialog>
  );
}

/** Comment and Fill & Sign both have "Add text", and Edit has "Add text box". */
function isShared(title: string): boolean {
  const titles = [...host.commands.values()].map(command => command.title);
  const begins = (one: string, other: string) => `${one} `.startsWith(`${other} `);
  return titles.filter(other => begins(other, title) || begins(title, other)).length > 1;
}

/** The one whose toolbar has it. */
function modeOf(commandId: string): string | undefined {
  return [...host.toolbar].find(([, items]) => items.some(({ command }) => command === commandId))?.[0];
}

/** Who types "Save" or "Line" in full means that, and "Word" means none with "password", though they stand before it. */
function bestMatch(commands: { title: string }[], query: string): number {
  const named = commands.findIndex(({ title }) => title.toLowerCase() === query.toLowerCase());
  const begun = commands.findIndex(({ title }) => ` ${title.toLowerCase()}`.includes(` ${query.toLowerCase()}`));
  return Math.max(0, named < 0 ? begun : named);
}

function close(): void {
  useFrame.setState({ palette: false });
}

function run(commandId: string): void {
  // The command must find the dialog gone and the focus back where it was.
  flushSync(close);
  execute(commandId);
}
