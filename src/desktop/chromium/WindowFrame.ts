// The window's size and state: minimised, maximised, full screen, and never smaller than its least size.
import type { Protocol } from 'devtools-protocol';
import type { WindowOptions } from '../types';
import type { Browser } from './launchBrowser';
import { ignoreGone } from './Pipe';

type Bounds = Protocol.Browser.Bounds;

/** The user is taken to have let go of the window's edge after this long. */
const SETTLE_MS = 300;

export class WindowFrame {
  private isFullScreen = false;
  private settling: NodeJS.Timeout | undefined;

  constructor(
    private readonly browser: Browser,
    private readonly options: WindowOptions,
    private readonly onFullScreen: (value: boolean) => void,
  ) {}

  async state(): Promise<Bounds['windowState']> {
    return (await this.read()).bounds.windowState;
  }

  /** The browser goes from one special state to another only through "normal", except from maximised. */
  async enter(windowState: 'minimized' | 'maximized' | 'fullscreen'): Promise<void> {
    const now = await this.state();
    if (now === windowState) return;
    if (now === 'minimized' || now === 'fullscreen') await this.set({ windowState: 'normal' });
    await this.set({ windowState });
  }

  async leave(windowState: 'minimized' | 'maximized' | 'fullscreen'): Promise<void> {
    if ((await this.state()) === windowState) await this.set({ windowState: 'normal' });
  }

  /** The browser tells nothing of its window, but the page notices when its size changes. */
  resized(): void {
    this.read().catch(ignoreGone);
    clearTimeout(this.settling);
    this.settling = setTimeout(() => this.keepLeastSize().catch(ignoreGone), SETTLE_MS).unref();
  }

  private async keepLeastSize(): Promise<void> {
    const { width = 0, height = 0, windowState } = (await this.read()).bounds;
    const { minWidth, minHeight } = this.options;
    if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return;
    await this.set({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  private async set(bounds: Bounds): Promise<void> {
    const { windowId } = await this.read();
    await this.browser.session.send('Browser.setWindowBounds', { windowId, bounds });
    await this.read();
  }

  private async read(): Promise<{ windowId: number; bounds: Bounds }> {
    const window = await this.browser.session.send('Browser.getWindowForTarget', { targetId: this.browser.targetId });
    const isFullScreen = window.bounds.windowState === 'fullscreen';
    if (isFullScreen !== this.isFullScreen) {
      this.isFullScreen = isFullScreen;
      this.onFullScreen(isFullScreen);
    }
    return window;
  }
}
