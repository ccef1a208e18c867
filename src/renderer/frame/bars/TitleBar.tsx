// The top row: the program's name, the tabs, and the window's buttons.
import { Minus, Plus, Square, X } from 'lucide-react';
import { closeWindow } from '../../app/closeTab';
import { execute } from '../../app/execute';
import { useFrame } from '../../app/frameStore';
import { bridge } from '../../bridge';
import { IconButton } from '../../kit/Button';
import { classNames } from '../../kit/classNames';
import { useApp } from '../../state/store';
import { reportFailure } from '../../state/ui';
import { Mark } from '../Mark';
import { TabStrip } from './TabStrip';
import './TitleBar.css';

export function TitleBar() {
  const platform = useApp(state => state.platform);
  const fullscreen = useFrame(state => state.fullscreen);
  return (
    <header className={classNames('title-bar', fullscreen && 'fullscreen')} data-platform={platform}>
      <span className="name">
        <Mark size={18} />
        Pellix PDF
      </span>
      <TabStrip />
      <IconButton label="Open files" shortcut="Ctrl+O" onClick={() => execute('view.open')}>
        <Plus />
      </IconButton>
      <div className="window-buttons">
        <IconButton label="Minimize" onClick={() => bridge.window.minimize().catch(reportFailure)}>
          <Minus />
        </IconButton>
        <IconButton label="Maximize" onClick={() => bridge.window.maximize().catch(reportFailure)}>
          <Square size={13} />
        </IconButton>
        <IconButton label="Close window" onClick={() => closeWindow().catch(reportFailure)}>
          <X />
        </IconButton>
      </div>
    </header>
  );
}
