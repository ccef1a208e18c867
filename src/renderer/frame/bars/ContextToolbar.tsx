// The third row: the tools of the current mode, then the view controls.
import { PanelRight, ZoomIn, ZoomOut } from 'lucide-react';
import { useRef } from 'react';
import { execute } from '../../app/execute';
import type { CommandSpec } from '../../host/types';
import { Button, IconButton } from '../../kit/Button';
import { Toolbar } from '../../kit/groups';
import { titleWithShortcut } from '../../kit/shortcutHints';
import { host, useHostVersion } from '../../state/host';
import { useApp } from '../../state/store';
import './ContextToolbar.css';
import { TOOLBAR_DOCK } from '../toolbarDock';
import { useResize } from '../../kit/useResize';
import { ZoomList } from './ZoomList';

export function ContextToolbar() {
  const inspector = useApp(state => state.inspector);
  return (
    <div className="context-toolbar">
      <ModeTools />
      <div id={TOOLBAR_DOCK} className="toolbar-dock" />
      <Toolbar label="View controls">
        <IconButton label="Zoom out" shortcut="Ctrl+-" onClick={() => execute('view.zoomOut')}>
          <ZoomOut />
        </IconButton>
        <ZoomList />
        <IconButton label="Zoom in" shortcut="Ctrl+=" onClick={() => execute('view.zoomIn')}>
          <ZoomIn />
        </IconButton>
        <hr />
        <IconButton label="Inspector" aria-pressed={inspector} onClick={() => useApp.setState({ inspector: !inspector })}>
          <PanelRight />
        </IconButton>
      </Toolbar>
    </div>
  );
}

function ModeTools() {
  useHostVersion();
  const mode = useApp(state => state.mode);
  const items = (host.toolbar.get(mode) ?? []).filter(item => host.commands.has(item.command));
  const toolbar = useRef<HTMLDivElement>(null);
  useResize(toolbar, fitLabels, items.map(item => item.id).join());
  return (
    <Toolbar ref={toolbar} label={`${mode} tools`}>
      {items.map(({ id, command, label, isFirst }) => (
        <ToolButton key={id} command={host.commands.get(command)!} label={label} isFirst={isFirst} />
      ))}
      {items.length === 0 && (
        <p className="muted cut">
          {mode === 'Edit' ? 'Select an object on the page to edit it.' : `${mode} tools will appear here when installed.`}
        </p>
      )}
    </Toolbar>
  );
}

/** As many labels show as have room. */
function fitLabels(toolbar: HTMLElement): void {
  const buttons = [...toolbar.querySelectorAll<HTMLElement>(':scope > button:has(> svg)')];
  const [first, others] = [buttons.filter(isFirst), buttons.filter(button => !isFirst(button))];
  for (const button of buttons) button.dataset.label = 'unseen';
  for (const button of [...first, ...others]) {
    delete button.dataset.label;
    if (toolbar.scrollWidth <= toolbar.clientWidth) continue;
    button.dataset.label = 'unseen';
    return;
  }
}

const isFirst = (button: HTMLElement) => button.dataset.first !== undefined;

interface ToolButtonProps {
  command: CommandSpec;
  label?: string;
  isFirst?: boolean;
}

function ToolButton({ command, label = command.title, isFirst }: ToolButtonProps) {
  const pressed = useApp(() => command.pressed?.());
  return (
    <Button
      title={titleWithShortcut(command.title, command.shortcut)}
      data-first={isFirst || undefined}
      aria-pressed={pressed}
      onClick={() => execute(command.id)}
    >
      {command.icon && <command.icon />}
      <span>{label}</span>
    </Button>
  );
}
