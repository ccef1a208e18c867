// The whole window, region by region. Each region reads from the stores only what it shows.
import { useFrame } from '../app/frameStore';
import { classNames } from '../kit/classNames';
import { TooltipLayer } from '../kit/TooltipLayer';
import { useApp } from '../state/store';
import './App.css';
import { ContextToolbar } from './bars/ContextToolbar';
import { Dialogs } from './dialogs/Dialogs';
import { focusViewerAfterClick } from './focusViewer';
import { ModeRow } from './bars/ModeRow';
import { Notices } from './Notices';
import { StartScreen } from './StartScreen';
import { StatusBar } from './bars/StatusBar';
import { TitleBar } from './bars/TitleBar';
import { Workspace } from './Workspace';

export function App() {
  const hasTabs = useApp(state => state.tabs.length > 0);
  const presentation = useApp(state => state.presentation);
  const starting = useFrame(state => state.starting);
  return (
    <>
      <div className={classNames('window', presentation && 'presentation')} onClick={focusViewerAfterClick}>
        <TitleBar />
        <ModeRow />
        {hasTabs ? (
          <>
            <ContextToolbar />
            <Notices />
            <Workspace />
          </>
        ) : starting ? (
          <main className="blank" aria-busy />
        ) : (
          <StartScreen />
        )}
        <StatusBar />
      </div>
      <Dialogs />
      <TooltipLayer />
    </>
  );
}
