// The application's window: one browser with one page, from its loading to its end.
import { setTimeout as sleep } from 'node:timers/promises';
import { COVERED_EVENT, type PageNotice, type Shortcut } from '../../shared/bridgeMessages';
import { Emitter } from '../Emitter';
import type { ChromiumSpellChecker } from '../spelling/ChromiumSpellChecker';
import { raiseInPlasma } from '../linux/raiseInPlasma';
import { findBubblesInFront } from '../linux/windowList';
import { PageSpelling } from '../spelling/PageSpelling';
import type { AppWindow, EditCommand, MenuParameters, WindowEvents, WindowOptions } from '../types';
import { toAppUrl, toBrowserUrl } from './addresses';
import { interceptRequests, type RequestRules } from './interceptRequests';
import type { Browser } from './launchBrowser';
import { PageLine, type PageListener } from './PageLine';
import { ignoreGone } from './Pipe';
import { watchResponse } from './watchResponse';
import { WindowFrame } from './WindowFrame';

/** What the rest of the runtime has settled for every window. */
export interface WindowRules extends RequestRules {
  refusesPermissions: boolean;
  spellChecker: ChromiumSpellChecker;
  request: PageListener['request'];
  shortcut(shortcut: Shortcut): void;
}

const LEAVING_MS = 2000;

let lastPageId = 0;

export class ChromiumWindow extends Emitter<WindowEvents> implements AppWindow {
  readonly pageId = ++lastPageId;
  private readonly line: PageLine;
  private readonly frame: WindowFrame;
  private readonly spelling: PageSpelling;
  /** Set once we have told the browser to go, or it has gone by itself. */
  private ending: { crashed: boolean } | undefined;
  private hasLoaded = false;
  private isCovered = false;
  private readonly knownBubbles = new Set<string>();

  constructor(
    private readonly browser: Browser,
    readonly options: WindowOptions,
    private readonly rules: WindowRules,
  ) {
    super();
    this.line = new PageLine(browser, this.pageId, { request: rules.request, notice: notice => this.hear(notice) });
    this.frame = new WindowFrame(browser, options, value => this.emit('fullscreen', value));
    this.spelling = new PageSpelling(browser.page, this.line, rules.spellChecker);
    this.watchLife();
  }

  get processId(): number {
    return this.browser.processId;
  }

  async load(url: string, bridgeScript: string): Promise<void> {
    try {
      await this.navigate(url, bridgeScript);
      this.hasLoaded = true;
      this.on('closed', this.spelling.followChecker());
      this.emit('loaded');
    } catch (error) {
      // That the user closes the window at once is no failure. The browser breaks off its work a moment before it is gone.
      await Promise.race([this.browser.exited, sleep(LEAVING_MS, undefined, { ref: false })]);
      if (!this.ending || this.ending.crashed) throw error;
    }
  }

  send(channel: string, ...payload: unknown[]): void {
    this.line.send(channel, payload);
  }

  async show(): Promise<void> {
    // Brings a minimised window back as it was. To restore it would also end "maximised".
    await this.browser.page.send('Page.bringToFront');
    // Under Wayland no dialog belongs to the window, which would come to lie before it.
    if (!this.isCovered) await raiseInPlasma();
  }

  minimize(): Promise<void> {
    return this.frame.enter('minimized');
  }

  setMaximized(value: boolean): Promise<void> {
    return value ? this.frame.enter('maximized') : this.frame.leave('maximized');
  }

  async isMaximized(): Promise<boolean> {
    return (await this.frame.state()) === 'maximized';
  }

  setFullScreen(value: boolean): Promise<void> {
    return value ? this.frame.enter('fullscreen') : this.frame.leave('fullscreen');
  }

  async toggleFullScreen(): Promise<void> {
    await this.setFullScreen((await this.frame.state()) !== 'fullscreen');
  }

  close(): void {
    let isStopped = false;
    if (!this.ending) this.emit('close', { preventDefault: () => (isStopped = true) });
    if (!isStopped) this.destroy();
  }

  destroy(): void {
    this.end({ crashed: false });
  }

  async edit(command: EditCommand): Promise<void> {
    await this.browser.page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  }

  menuParameters(): Promise<MenuParameters> {
    return this.spelling.menuParameters();
  }

  replaceMisspelling(word: string): Promise<void> {
    return this.spelling.replaceMisspelling(word);
  }

  /** The bridge script then swallows keys and clicks. The browser could too, but its page never gets the keyboard back. */
  setCovered(value: boolean): void {
    this.isCovered = value;
    this.send(COVERED_EVENT, value);
  }

  private async navigate(url: string, bridgeScript: string): Promise<void> {
    const { page, session, canKeep } = this.browser;
    await Promise.all([
      page.send('Page.enable'),
      page.send('Inspector.enable'),
      interceptRequests(page, this.rules),
      this.line.open(bridgeScript),
      !canKeep && page.send('Page.addScriptToEvaluateOnNewDocument', { source: 'delete globalThis.caches' }),
      session.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      // To grant none is to deny all.
      this.rules.refusesPermissions && session.send('Browser.grantPermissions', { permissions: [] }),
    ]);
    const loaded = this.watchDocument(url);
    const { errorText } = await page.send('Page.navigate', { url: toBrowserUrl(url) });
    if (errorText) throw new Error(`${url} could not be loaded: ${errorText}`);
    if (!(await loaded)) throw new Error(`The window closed before ${url} was loaded.`);
    // Nothing to go back to.
    await page.send('Page.resetNavigationHistory');
  }

  private hear(notice: PageNotice): void {
    if (notice.kind === 'resized') this.frame.resized(notice.screen);
    else if (notice.kind === 'blurred') void this.takeKeyboardBack();
    else if (notice.kind === 'shortcut') this.rules.shortcut(notice.shortcut);
    else if (URL.canParse(notice.url)) this.rules.allow(toAppUrl(String(notice.url)));
  }

  /**
   * On a full disk the browser shows "Free up space to continue" in a bubble beside the screen, and gives it the keyboard. Another
   * program keeps it, and so does whatever else takes it while an old bubble is still there.
   */
  private async takeKeyboardBack(): Promise<void> {
    if (!this.options.show) return;
    const bubbles = await findBubblesInFront(this.processId);
    if (bubbles.some(id => !this.knownBubbles.has(id))) this.browser.page.send('Page.bringToFront').catch(ignoreGone);
    for (const id of bubbles) this.knownBubbles.add(id);
  }

  private watchLife(): void {
    const { page, exited } = this.browser;
    page.on('Inspector.targetCrashed', () => this.end({ crashed: true }));
    page.on('Page.javascriptDialogOpening', async ({ type }) => {
      // For this question the browser brings a minimised window back. Answered earlier, it would leave the window dark.
      if (type === 'beforeunload') await this.frame.whenBack().catch(ignoreGone);
      // The browser's own questions are never left standing. "Leave this page?" means that the user closes the window.
      page.send('Page.handleJavaScriptDialog', { accept: false }).catch(ignoreGone);
      if (type === 'beforeunload') this.close();
    });
    const stopWatching = watchResponse(
      () => page.send('Runtime.evaluate', { expression: '0' }),
      state => this.emit(state),
    );
    void exited.then(({ crashed }) => {
      stopWatching();
      // A loaded page is asked before its window closes. The end of a session, or a person, may end the browser without that.
      this.emit('closed', (this.ending ??= { crashed: crashed || this.hasLoaded }));
    });
  }

  /** Answers whether the document at `url` has loaded. A page that gets out of that document after all counts as crashed. */
  private watchDocument(url: string): Promise<boolean> {
    const { page, targetId, exited } = this.browser;
    return new Promise(resolve => {
      let hasArrived = false;
      page.on('Page.frameNavigated', ({ frame }) => {
        if (frame.id !== targetId) return;
        if (hasArrived) this.end({ crashed: true });
        if (toAppUrl(frame.url) !== url) return;
        hasArrived = true;
        // The browser asks before it closes a page only when the user has touched it.
        page.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(ignoreGone);
      });
      page.on('Page.loadEventFired', () => hasArrived && resolve(true));
      void exited.then(() => resolve(false));
    });
  }

  private end(how: { crashed: boolean }): void {
    if (this.ending) return;
    this.ending = how;
    void this.browser.close();
  }
}
