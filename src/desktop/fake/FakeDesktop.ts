// The whole desktop runtime without a browser. A test plays the page, the user and the system, and reads what the program did.
import { join } from 'node:path';
import type { PrintOutcome } from '../../shared/requests';
import { Lifetime } from '../Lifetime';
import type {
  Application,
  BrowserProfile,
  Desktop,
  Instance,
  Menu,
  MenuItem,
  NetworkGuard,
  Printer,
  PrintOrder,
  Requests,
  Scheme,
  Sender,
  Served,
  Windows,
} from '../types';
import { FakeDialogs } from './FakeDialogs';
import { FakeKeyring } from './FakeKeyring';
import { FakeSpellChecker } from './FakeSpellChecker';
import { FakeSystem } from './FakeSystem';
import { FakeWindow } from './FakeWindow';

export class FakeDesktop implements Desktop {
  /** What a test may change. */
  readonly script = {
    instance: 'first' as Instance,
    languages: ['en-US'],
    loadPage: async (): Promise<void> => {},
    print: async (_order: PrintOrder): Promise<PrintOutcome | null> => ({ text: 'Sent to Office.', isWaiting: false }),
  };
  /** What the program has done. */
  readonly seen = {
    isReady: false,
    refusesPermissions: false,
    switches: new Map<string, string | undefined>(),
    windows: [] as FakeWindow[],
    menu: [] as MenuItem[],
    printOrders: [] as PrintOrder[],
    exitCode: undefined as number | undefined,
  };
  /** `emit` raises the application's events. */
  readonly lifetime = new Lifetime(async () => {});
  readonly dialogs = new FakeDialogs();
  readonly keyring = new FakeKeyring();
  readonly spellChecker = new FakeSpellChecker();
  readonly system = new FakeSystem();
  readonly app: Application;

  private profileFolder: string;
  private readonly handlers = new Map<string, (payload: unknown, sender: Sender) => unknown>();
  private allow = (_url: string) => true;
  private serve: ((url: string) => Promise<Served>) | undefined;

  constructor(userData: string, facts: Partial<Application> = {}) {
    this.profileFolder = join(userData, 'browser');
    this.app = {
      version: '1.2.3',
      runtimeVersion: '45.3.2',
      platform: 'linux',
      packaged: false,
      fromStore: false,
      userData,
      engineVersion: async () => '100.0',
      preferredLanguages: () => this.script.languages,
      requestSingleInstance: async () => this.script.instance,
      ready: async () => void (this.seen.isReady = true),
      on: (event, listener) => this.lifetime.on(event, listener),
      quit: () => this.lifetime.quit(),
      exit: code => this.lifetime.exit(code),
      ended: this.lifetime.ended.then(code => (this.seen.exitCode = code)),
      ...facts,
    };
  }

  readonly profile: BrowserProfile = {
    folder: () => this.profileFolder,
    move: folder => {
      if (!this.seen.isReady) this.profileFolder = folder;
      return !this.seen.isReady;
    },
  };
  readonly scheme: Scheme = { serve: handler => (this.serve = handler) };
  readonly network: NetworkGuard = {
    appendSwitch: (name, value) => this.seen.switches.set(name, value),
    intercept: allow => (this.allow = allow),
    refusePermissions: () => (this.seen.refusesPermissions = true),
  };
  readonly requests: Requests = { handle: (channel, run) => this.handlers.set(channel, run) };
  readonly menu: Menu = { set: items => (this.seen.menu = items) };
  readonly printer: Printer = {
    checkSetUp: async () => {},
    print: order => {
      this.seen.printOrders.push(order);
      return this.script.print(order);
    },
  };
  readonly windows: Windows = {
    create: async options => {
      const window = new FakeWindow(this.seen.windows.length + 1, options, () => this.script.loadPage());
      this.seen.windows.push(window);
      this.lifetime.adopt(window);
      return window;
    },
  };

  /** The newest window. */
  get window(): FakeWindow {
    return this.seen.windows.at(-1)!;
  }

  /** Sends a request as the top frame of the newest window's page would, unless `sender` says otherwise. */
  async request(channel: string, payload?: unknown, sender: Partial<Sender> = {}): Promise<unknown> {
    const run = this.handlers.get(channel);
    if (!run) throw new Error(`No handler is registered for "${channel}".`);
    return run(payload, { pageId: this.window.pageId, url: this.window.url, isTopFrame: true, ...sender });
  }

  /** Loads an address as the page would. Answers nothing when the request is cancelled. */
  async fetch(url: string): Promise<Served | undefined> {
    return this.allow(url) ? this.serve?.(url) : undefined;
  }
}
