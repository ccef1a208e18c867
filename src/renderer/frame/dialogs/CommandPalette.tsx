// Every command in one list, to be found by its title.
import { List } from 'lucide-react';
import { useId, useState, type KeyboardEvent } from 'react';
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
  const [chosen, setChosen] = useState(0);
  const listId = useId();
  const commands = [...host.commands.values()].filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()));

  function filter(paletteQuery: string): void {
    useFrame.setState({ paletteQuery });
    setChosen(0);
  }

  function onKeyDown(event: KeyboardEvent): void {
    const command = commands[chosen];
    if (!command || event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') run(command.id);
    else if (event.key === 'ArrowDown') moveTo((chosen + 1) % commands.length);
    else if (event.key === 'ArrowUp') moveTo((chosen || commands.length) - 1);
    else return;
    event.preventDefault();
  }

  function moveTo(index: number): void {
    setChosen(index);
    document.getElementById(listId + index)?.scrollIntoView({ block: 'nearest' });
  }

  return (
    <Dialog title="Commands" className="commands" top onClose={close}>
      <div className="body">
        <input
          role="combobox"
          aria-label="Search commands"
          aria-expanded
          aria-controls={listId}
          aria-activedescendant={listId + chosen}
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
              {shortcut && <span className="shortcut">{keys(shortcut)}</span>}
            </li>
          ))}
        </ul>
        {commands.length === 0 && <EmptyState>No command has that name.</EmptyState>}
      </div>
    </Dialog>
  );
}

function close(): void {
  useFrame.setState({ palette: false });
}

function run(commandId: string): void {
  // The command must find the dialog gone and the focus back where it was.
  flushSync(close);
  execute(commandId);
}
