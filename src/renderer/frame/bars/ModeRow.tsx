// The second row: the modes, and the actions that are there in every mode.
import { Command, FolderOpen, Save, Settings } from 'lucide-react';
import { execute } from '../../app/execute';
import { useFrame } from '../../app/frameStore';
import { IconButton } from '../../kit/Button';
import { SegmentedControl, Toolbar } from '../../kit/groups';
import { host, useHostVersion } from '../../state/host';
import { useApp } from '../../state/store';
import './ModeRow.css';

export function ModeRow() {
  useHostVersion();
  const mode = useApp(state => state.mode);
  const hasTabs = useApp(state => state.tabs.length > 0);
  return (
    <div className="mode-row">
      <SegmentedControl
        label="Modes"
        options={[...host.modes.keys()]}
        value={mode}
        onChange={mode => useApp.setState({ mode })}
      />
      <Toolbar label="File actions">
        <IconButton label="Open files" shortcut="Ctrl+O" onClick={() => execute('view.open')}>
          <FolderOpen />
        </IconButton>
        <IconButton label="Save" shortcut="Ctrl+S" disabled={!hasTabs} onClick={() => execute('view.save')}>
          <Save />
        </IconButton>
        <IconButton label="Command palette" shortcut="Ctrl+K" onClick={() => useFrame.setState({ palette: true })}>
          <Command />
        </IconButton>
        <IconButton label="Settings" onClick={() => useFrame.setState({ settingsOpen: true })}>
          <Settings />
        </IconButton>
      </Toolbar>
    </div>
  );
}
