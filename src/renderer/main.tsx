// The window's page begins here.
import './kit/styles.css';
import { createRoot } from 'react-dom/client';
import { followInput } from './app/keyboard';
import { startWindow } from './app/startWindow';
import { App } from './frame/App';
import { giveStrayKeysToViewer, leadKeysToViewer } from './frame/focusViewer';
import mark from './frame/mark.svg';
import { followPresses } from './kit/presses';
import { initializePlugins } from './plugins/initializePlugins';
import { installTextMenu } from './text-menu/installTextMenu';

// The system shows it in the window's frame and in its list of windows.
document.querySelector<HTMLLinkElement>('link[rel="icon"]')!.href = mark;

followPresses();
giveStrayKeysToViewer();
leadKeysToViewer();
installTextMenu();
followInput();
initializePlugins();
void startWindow();
createRoot(document.getElementById('root')!).render(<App />);
