// The window's page begins here.
import './kit/styles.css';
import { createRoot } from 'react-dom/client';
import { startWindow } from './app/startWindow';
import { App } from './frame/App';

void startWindow();
createRoot(document.getElementById('root')!).render(<App />);
