// The one window of the application: made on demand, made anew after a crash, and closed only when the interface agrees.
import { Emitter } from '../../desktop/Emitter';
import type { AppWindow, Desktop, Stoppable, WindowOptions } from '../../desktop/types';
import { CHANNEL_PREFIX } from '../../shared/bridgeMessages';
import type { events } from '../../shared/requests';
import { START_PAGE } from '../installProtocol';
import { askWhenUnresponsive } from './askWhenUnresponsive';
import { bridgeScript } from './bridgeScript';

interface MainWindowEvents {
  /** Before its page loads. */
  created(window: AppWindow): void;
  crashed(): void;
  'ready-to-end'(): void;
}

export class MainWindow extends Emitter<MainWindowEvents> {
  current: AppWindow | undefined;
  /** The interface in the current window has asked `startup`. Before that it holds no work, and hears no event. */
  rendererReady = false;
  private started = false;
  private opening: Promise<void> | undefined;
  private closeAllowed = false;
  /** A quit has begun, and has not yet been turned into a close request. */
  private quitting = false;
  /** The close request that is waiting for its answer came from a quit. */
  private quitAfterClose = false;
  /** Something to show has come while the window was on its way out. */
  private isWantedAgain = false;
  /** The whole program is being ended, and no crash is mended any more. */
  private isEnding = false;

  constructor(
    private readonly desktop: Desktop,
    private readonly options: WindowOptions,
  ) {
    super();
    const { app } = desktop;
    app.on('before-quit', () => (this.quitting = true));
    app.on('activate', () => this.show());
    app.on('window-all-closed', () => {
      if (this.isWantedAgain || this.opening) return void this.open().catch(console.error);
      // A hidden window is the smoke test's, which ends the run itself.
      if (options.show && (app.platform !== 'darwin' || this.quitting)) app.quit();
    });
  }

  /** Opens the first window, and resolves when its page has loaded. */
  start(): Promise<void> {
    this.started = true;
    return this.open();
  }

  /** Brings the window forward, or opens one. */
  show(): void {
    if (!this.options.show || !this.started) return;
    if (this.current && this.closeAllowed) this.isWantedAgain = true;
    else (this.current?.show() ?? this.open()).catch(console.error);
  }

  /** Makes a window unless one is being made. */
  open(): Promise<void> {
    this.opening ??= this.create().finally(() => (this.opening = undefined));
    return this.opening;
  }

  send<E extends keyof typeof events>(event: E, ...payload: (typeof events)[E]['payload']): void {
    this.current?.send(CHANNEL_PREFIX + event, ...payload);
  }

  /** The interface has closed its tabs, as it was asked to. */
  answerClose(): void {
    if (!this.quitAfterClose) return this.close();
    this.allowClosing();
    this.desktop.app.quit();
  }

  /** Resolves when the interface has done what it must before the program is ended without a question. */
  async announceEnd(): Promise<void> {
    this.isEnding = true;
    if (!this.rendererReady) return;
    this.send('ending');
    await new Promise<void>(resolve => this.on('ready-to-end', resolve));
  }

  /** Asks nobody. */
  close(): void {
    this.allowClosing();
    this.current?.close();
  }

  private allowClosing(): void {
    this.closeAllowed = true;
    this.quitAfterClose = false;
    this.rendererReady = false; // what arrives from now on waits for the next window
  }

  private async create(): Promise<void> {
    const [window, script] = await Promise.all([this.desktop.windows.create(this.options), bridgeScript()]);
    this.current = window;
    this.closeAllowed = false;
    this.quitAfterClose = false;
    this.quitting = false;
    this.isWantedAgain = false;
    window.on('close', event => this.askBeforeClosing(event));
    window.on('fullscreen', value => this.send('fullscreen', value));
    window.on('closed', ({ crashed }) => {
      this.current = undefined;
      this.rendererReady = false;
      if (crashed) this.emit(this.isEnding ? 'ready-to-end' : 'crashed');
    });
    if (this.options.show) askWhenUnresponsive(window, this.desktop.dialogs);
    this.emit('created', window);
    await window.load(START_PAGE, script);
  }

  private askBeforeClosing(event: Stoppable): void {
    if (this.closeAllowed || !this.rendererReady || !this.options.show) return;
    event.preventDefault();
    this.quitAfterClose = this.quitting;
    this.quitting = false;
    this.show(); // it may ask, and docks close minimised and covered windows, too
    this.send('close-requested');
  }
}
