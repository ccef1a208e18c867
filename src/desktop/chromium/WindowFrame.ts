// The window's size and state: minimised, maximised, full screen, and never smaller than its least size.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { WindowOptions } from '../types';
import type { Browser } from './launchBrowser';
import { ignoreGone } from './Pipe';

type Bounds = Protocol.Browser.Bounds;
type Size = Record<'width' | 'height', number>;

/** The user is taken to have let go of the window's edge after this long, and surely after the second. */
const SETTLE_MS = [300, 1800];
/** Of a screen: the rest is for the window's title and the desktop's panels. */
const MOST_OF_SCREEN = 0.85;

export class WindowFrame {
  private isFullScreen = false;
  private settling: NodeJS.Timeout | undefined;
  private settledAt = '';
  /** How often the least size was asked for there. */
  private requests = 0;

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

  async leave(windowState: 'maximized' | 'fullscreen'): Promise<void> {
    if ((await this.state()) === windowState) await this.set({ windowState: 'normal' });
  }

  /** Resolves when a minimised window is back, or when that takes too long. */
  async whenBack(): Promise<void> {
    for (let look = 0; look < 20 && (await this.state()) === 'minimized'; look++) await sleep(50);
  }

  /** The browser tells nothing of its window, but the page notices when its size changes. */
  resized(screen: Size): void {
    this.read().catch(ignoreGone);
    clearTimeout(this.settling);
    this.settling = setTimeout(() => this.keepWithinLimits(screen).catch(ignoreGone), SETTLE_MS[this.requests ? 1 : 0]).unref();
  }

  /**
   * A window manager refuses while the user holds the edge, and always for windows side by side. So two refusals are obeyed.
   * Beyond the end of a small screen, or of one that enlarges everything, would lie the buttons of dialogs.
   */
  private async keepWithinLimits(screen: Size): Promise<void> {
    const { width = 0, height = 0, windowState } = (await this.read()).bounds;
    const { options } = this;
    const minWidth = Math.min(options.minWidth, screen.width);
    const minHeight = Math.min(options.minHeight, Math.floor(screen.height * MOST_OF_SCREEN));
    // Xfce lets the first size, or a point less, reach beyond a small screen. Any other is the user's own wish.
    const isFirstSize = options.show && Math.abs(width - options.width) < 2 && Math.abs(height - options.height) < 2;
    const most = isFirstSize && (width > screen.width || height > screen.height) ? MOST_OF_SCREEN : Infinity;
    const wanted = {
      width: Math.max(minWidth, Math.min(width, Math.floor(screen.width * most))),
      height: Math.max(minHeight, Math.min(height, Math.floor(screen.height * most))),
    };
    const size = `${width} × ${height}`;
    if (size !== this.settledAt) this.requests = 0;
    this.settledAt = size;
    const isRight = wanted.width === width && wanted.height === height;
    if (windowState !== 'normal' || isRight || this.requests === SETTLE_MS.length) return;
    this.requests++;
    await this.set(wanted);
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
