// A window without a browser: it keeps what it was told, and a test plays the page and the user.
import { Emitter } from '../Emitter';
import type { AppWindow, EditCommand, MenuParameters, WindowEvents, WindowOptions } from '../types';

export class FakeWindow extends Emitter<WindowEvents> implements AppWindow {
  url: string | undefined;
  isClosed = false;
  timesShown = 0;
  readonly state = { minimized: false, maximized: false, fullScreen: false };
  readonly sent: [channel: string, ...payload: unknown[]][] = [];
  readonly edits: EditCommand[] = [];
  readonly replacements: string[] = [];
  /** What a test says is at the caret. */
  atCaret: MenuParameters = {
    isEditable: false,
    misspelledWord: '',
    suggestions: [],
    can: { cut: false, copy: false, paste: false, selectAll: false },
  };

  constructor(
    readonly pageId: number,
    readonly options: WindowOptions,
    private readonly loading: () => Promise<void>,
  ) {
    super();
  }

  async load(url: string): Promise<void> {
    await this.loading();
    this.url = url;
    this.emit('loaded');
  }

  send(channel: string, ...payload: unknown[]): void {
    this.sent.push([channel, ...payload]);
  }

  async show(): Promise<void> {
    this.state.minimized = false;
    this.timesShown++;
  }

  async minimize(): Promise<void> {
    this.state.minimized = true;
  }

  async setMaximized(value: boolean): Promise<void> {
    this.state.maximized = value;
  }

  async isMaximized(): Promise<boolean> {
    return this.state.maximized;
  }

  async setFullScreen(value: boolean): Promise<void> {
    if (value === this.state.fullScreen) return;
    this.state.fullScreen = value;
    this.emit('fullscreen', value);
  }

  close(): void {
    let isStopped = false;
    this.emit('close', { preventDefault: () => (isStopped = true) });
    if (!isStopped) this.destroy();
  }

  destroy(): void {
    this.end({ crashed: false });
  }

  crash(): void {
    this.end({ crashed: true });
  }

  async edit(command: EditCommand): Promise<void> {
    this.edits.push(command);
  }

  async menuParameters(): Promise<MenuParameters> {
    return this.atCaret;
  }

  async replaceMisspelling(word: string): Promise<void> {
    this.replacements.push(word);
  }

  private end(how: { crashed: boolean }): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.emit('closed', how);
  }
}
