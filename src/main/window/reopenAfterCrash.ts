// After a crash a new window opens, whose start screen offers the work from the recovery snapshots.
import type { Application } from '../../desktop/types';
import type { MainWindow } from './MainWindow';

/** A window that crashes this often in a minute would go on for ever. */
const MOST_CRASHES = 3;
const MINUTE_MS = 60_000;

export function reopenAfterCrash(mainWindow: MainWindow, app: Application): void {
  let crashes: number[] = [];

  function giveUp(error: unknown): void {
    console.error(String(error));
    app.exit(1);
  }

  mainWindow.on('crashed', () => {
    const now = performance.now();
    crashes = [...crashes.filter(time => now - time < MINUTE_MS), now];
    if (crashes.length > MOST_CRASHES) giveUp('The window keeps crashing. Unsaved work is offered at the next start.');
    else mainWindow.open().catch(giveUp);
  });
}
