// How the program comes to its end: the window first, then the last words, then the exit code.
import { Emitter } from './Emitter';
import type { ApplicationEvents, AppWindow } from './types';

export class Lifetime extends Emitter<ApplicationEvents> {
  /** The window that is open now. */
  private window: AppWindow | undefined;
  isEnding = false;
  private reportEnd!: (code: number) => void;
  readonly ended = new Promise<number>(resolve => (this.reportEnd = resolve));

  /** `shutDown` ends whatever the runtime has started. */
  constructor(private readonly shutDown: () => Promise<void>) {
    super();
  }

  adopt(window: AppWindow): void {
    this.window = window;
    window.on('closed', ({ crashed }) => {
      this.window = undefined;
      if (!crashed && !this.isEnding) queueMicrotask(() => this.emit('window-all-closed'));
    });
  }

  quit(): void {
    if (this.isEnding) return;
    this.emit('before-quit');
    if (this.window) this.window.close();
    else this.exit(0);
  }

  exit(code: number): void {
    if (this.isEnding) return;
    this.isEnding = true;
    this.window?.destroy();
    void this.shutDown()
      .then(() => Promise.all(this.emit('will-quit')))
      .catch(console.error)
      .then(() => this.reportEnd(code));
  }
}
