// The real desktop runtime: Chromium for the window, and the system's own programs for everything around it.
import { accessSync, constants, mkdirSync } from 'node:fs';
import { hostname } from 'node:os';
import { messageOf } from '../shared/errorCodes';
import type { Switch } from './chromium/browserSwitches';
import { ChromiumWindow, type WindowRules } from './chromium/ChromiumWindow';
import { profileFolder } from './chromium/findChromium';
import { launchBrowser, type Browser } from './chromium/launchBrowser';
import { lockOf } from './chromium/prepareProfile';
import { createKeyring } from './keyring';
import { Lifetime } from './Lifetime';
import { createDialogs } from './linux/createDialogs';
import { createPrinter } from './linux/createPrinter';
import { preferredLanguages } from './linux/preferredLanguages';
import { system } from './linux/system';
import { Zenity } from './linux/Zenity';
import { itemForShortcut } from './menuShortcuts';
import { lockInstance } from './singleInstance';
import { ChromiumSpellChecker } from './spelling/ChromiumSpellChecker';
import { Suggester, type SuggesterFiles } from './spelling/Suggester';
import type { Desktop, Dispose, MenuItem, Sender, WindowOptions } from './types';

/** Raised when Chromium looks for its dictionaries under other file names. */
const RUNTIME_VERSION = '45.3.2';

export interface DesktopOptions {
  name: string;
  version: string;
  userData: string;
  /** As users get it: without what only developers need. */
  packaged: boolean;
  suggestions: SuggesterFiles;
  /** For tests alone: opens a debugging port, through which any program on this machine can drive the window. */
  testing?: { hidden: boolean };
}

function makeDataFolder(folder: string): void {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    accessSync(folder, constants.W_OK);
  } catch (cause) {
    throw new Error(`The data folder ${folder} cannot be made or written: ${messageOf(cause)}`, { cause });
  }
}

export function createDesktop({ name, version, userData, packaged, suggestions, testing }: DesktopOptions): Desktop {
  let profile = profileFolder(userData);
  let launched: Promise<Browser> | undefined;
  /** Undefined before the first window, and kept after one has closed. */
  let window: ChromiumWindow | undefined;
  let unlock: Dispose | undefined;
  let menu: MenuItem[] = [];
  const switches: Switch[] = testing ? [['remote-debugging-port', '0']] : [];
  const handlers = new Map<string, (payload: unknown, sender: Sender) => unknown>();
  const zenity = new Zenity(() => (window?.options.show ? window : undefined));
  const spellChecker = new ChromiumSpellChecker(() => profile, new Suggester(suggestions));

  const lifetime = new Lifetime(async () => {
    unlock?.();
    zenity.closeAll();
    const browser = await launched?.catch(() => undefined);
    await browser?.close();
  });

  const rules: WindowRules = {
    refusesPermissions: false,
    spellChecker,
    allow: () => true,
    serve: async () => ({ status: 404, body: new Uint8Array() }),
    request(channel, payload, sender) {
      const run = handlers.get(channel);
      if (!run) throw new Error(`No handler is registered for "${channel}".`);
      return run(payload, sender);
    },
    shortcut(shortcut) {
      const item = itemForShortcut(menu, shortcut);
      item?.click?.();
      if (item?.role === 'quit') lifetime.quit();
      if (item?.role === 'minimize') window?.minimize().catch(console.error);
      if (item?.role === 'togglefullscreen') window?.toggleFullScreen().catch(console.error);
    },
  };

  const asLaunched = (options: WindowOptions) => ({ ...options, show: options.show && !testing?.hidden });

  function launch(options: WindowOptions): Promise<Browser> {
    if (lifetime.isEnding) throw new Error('The program was ended before its window came.');
    const preferences = spellChecker.preferencesAtStart();
    launched = launchBrowser({ profile, switches, preferences, window: asLaunched(options) }).then(browser => {
      // Left to itself it may ask for the dictionary of its own language. That request fails, but we would never see it.
      if (!browser.hasOurPreferences) spellChecker.emit('download-begins', 'default');
      return browser;
    });
    return launched;
  }

  /** A browser ends with its window, so each window but the first starts one of its own. */
  async function createWindow(options: WindowOptions): Promise<ChromiumWindow> {
    const browser = await (launched && !window ? launched : launch(options));
    window = new ChromiumWindow(browser, asLaunched(options), rules);
    window.on('closed', () => zenity.closeAll());
    lifetime.adopt(window);
    return window;
  }

  return {
    app: {
      version,
      runtimeVersion: RUNTIME_VERSION,
      platform: process.platform,
      packaged,
      fromStore: false,
      userData,
      engineVersion: async () => (await launched)?.version ?? '',
      preferredLanguages: () => preferredLanguages(process.env),
      async requestSingleInstance(argv, mayTakeFrom) {
        makeDataFolder(userData);
        function takeLater(later: string[]): boolean {
          if (!lifetime.isEnding) lifetime.emit('second-instance', later);
          return !lifetime.isEnding;
        }
        const lock = await lockInstance(userData, argv, takeLater, async () => {
          const { computer = hostname() } = lockOf(profile) ?? {};
          return computer === hostname() || mayTakeFrom(computer);
        });
        if (typeof lock === 'string') return lock;
        unlock = lock;
        return 'first';
      },
      ready: async firstWindow => void (await launch(firstWindow)),
      on: (event, listener) => lifetime.on(event, listener),
      quit: () => lifetime.quit(),
      exit: code => lifetime.exit(code),
      ended: lifetime.ended,
    },
    profile: {
      folder: () => profile,
      move(folder) {
        if (!launched) profile = folder;
        return !launched;
      },
    },
    scheme: { serve: handler => (rules.serve = handler) },
    network: {
      appendSwitch: (name, value) => switches.push([name, value]),
      intercept: allow => (rules.allow = allow),
      refusePermissions: () => (rules.refusesPermissions = true),
    },
    requests: { handle: (channel, run) => handlers.set(channel, run) },
    windows: { create: createWindow },
    dialogs: createDialogs(zenity, name),
    menu: { set: items => (menu = items) },
    system,
    keyring: createKeyring(userData),
    spellChecker,
    printer: createPrinter(zenity),
  };
}
