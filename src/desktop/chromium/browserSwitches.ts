// The command line that makes a quiet application window of Chromium.
import { statfsSync } from 'node:fs';
import type { WindowOptions } from '../types';

export type Switch = [name: string, value?: string];

export interface LaunchOptions {
  profile: string;
  window: WindowOptions;
  switches: Switch[];
  /** By their dotted names, beside those that always hold. */
  preferences: Record<string, unknown>;
}

/** What would call home, or offer the user something. */
const UNWANTED_FEATURES = [
  'AutofillServerCommunication',
  'CertificateTransparencyComponentUpdater',
  'DialMediaRouteProvider',
  'GlobalMediaControls',
  'LensOverlay',
  'MediaRouter',
  'NetworkTimeServiceQuerying',
  'OptimizationHints',
  'OverscrollHistoryNavigation',
  'TouchpadOverscrollHistoryNavigation',
  'Translate',
  // A snap gets a passing path for a dropped file that it can't read, and not the file's own.
  'XdgFileTransferPortal',
];

/** What makes the start slower, and serves no single window. */
const NEEDLESS_FEATURES = ['PersistentHistograms', 'PreloadTopChromeWebUI', 'SpareRendererForSitePerProcess'];

const ALWAYS: Switch[] = [
  ['remote-debugging-pipe'],
  ['class', 'pellix-pdf'],
  // Switches off most of the browser's own commands, and its hint over a full screen.
  ['force-app-mode'],
  // The one whose preferences we set, whichever the browser remembers as its last.
  ['profile-directory', 'Default'],
  ['no-first-run'],
  ['no-default-browser-check'],
  ['no-pings'],
  ['hide-crash-restore-bubble'],
  // On a full disk it would say "Profile error occurred" several times, and the documents open all the same.
  ['noerrdialogs'],
  ['disable-breakpad'],
  ['disable-component-update'],
  ['disable-component-extensions-with-background-pages'],
  ['disable-default-apps'],
  ['disable-domain-reliability'],
  ['disable-extensions'],
  ['disable-sync'],
  ['disable-pinch'],
  // Recovery snapshots and the engine's time limits run on timers, also while the window is covered.
  ['disable-background-timer-throttling'],
  ['disable-features', [...UNWANTED_FEATURES, ...NEEDLESS_FEATURES].join(',')],
  ['disable-field-trial-config'],
  // One process less to start, for a service that has nothing to do.
  ['enable-features', 'NetworkServiceInProcess2'],
  ['disable-blink-features', 'FileSystemAccessLocal,DocumentPictureInPictureAPI'],
  // Lets the page accept words while the browser runs.
  ['enable-blink-features', 'SpellCheckCustomDictionaryAPI'],
  // The browser keeps no secret, and must not make the system ask for the keyring's password.
  ['password-store', 'basic'],
  // No warning bar about these switches.
  ['test-type'],
];

export function browserSwitches({ profile, window, switches }: LaunchOptions): string[] {
  const all: Switch[] = [
    ...ALWAYS,
    ['user-data-dir', profile],
    ['app', emptyPage(window)],
    ['window-size', `${window.width},${window.height}`],
    ...switches.map(inTodaysSpelling),
  ];
  if (!window.show) all.push(['headless']);
  if (process.getuid?.() === 0) all.push(['no-sandbox']);
  if (hasLittleSharedMemory()) all.push(['disable-dev-shm-usage']);
  return joinLists(all).map(([name, value]) => (value === undefined ? `--${name}` : `--${name}=${value}`));
}

/** The browser now hands "~NOTFOUND" on to its resolver, which opens a socket before it gives up. "^NOTFOUND" fails at once. */
function inTodaysSpelling([name, value]: Switch): Switch {
  return [name, value?.replace('~NOTFOUND', '^NOTFOUND')];
}

/**
 * Stands in the window until the page comes. With about:blank the browser would show its tabs and address bar.
 * What precedes the question mark is the window's class under Wayland, which heeds no --class.
 */
function emptyPage({ title, background }: WindowOptions): string {
  return `data:text/html;pellix-pdf?,${encodeURIComponent(`<title>${title}</title><body style="background:${background}">`)}`;
}

/** Of a switch that is given twice the browser takes only the last, so lists of features are joined. */
function joinLists(switches: Switch[]): Switch[] {
  const values = new Map<string, string | undefined>();
  for (const [name, value] of switches) {
    const earlier = name.endsWith('-features') && values.get(name);
    values.set(name, earlier ? `${earlier},${value}` : value);
  }
  return [...values];
}

/** As in most containers. Pages crash when it runs out. */
function hasLittleSharedMemory(): boolean {
  try {
    const { bavail, bsize } = statfsSync('/dev/shm');
    return bavail * bsize < 2 ** 30;
  } catch {
    return true;
  }
}
