// Starts Chromium with its one window, and ends it. When our process dies, the pipe closes and the browser goes by itself.
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { prefersX11 } from '../linux/prefersX11';
import { utf8Locale } from '../linux/utf8Locale';
import { browserSwitches, type LaunchOptions } from './browserSwitches';
import { findChromium, isSnap } from './findChromium';
import { HandOverFolder } from './HandOverFolder';
import { hasRoom } from './hasRoom';
import { ignoreGone, Pipe, type Session } from './Pipe';
import { prepareProfile } from './prepareProfile';

export interface Browser {
  processId: number;
  version: string;
  hasOurPreferences: boolean;
  /** Whether the page may keep anything in the profile. */
  canKeep: boolean;
  session: Session;
  /** The window's page. Its id is also that of its top frame. */
  page: Session;
  targetId: string;
  handOverFolder: HandOverFolder;
  /** It then reads no files but those in that folder. */
  isSnap: boolean;
  exited: Promise<{ crashed: boolean }>;
  /** Asks nobody. */
  close(): Promise<void>;
}

const CLOSING_LIMIT_MS = 5000;

export async function launchBrowser(options: LaunchOptions): Promise<Browser> {
  const program = findChromium();
  const handOverFolder = new HandOverFolder(options.profile);
  const [hasOurPreferences, locale, isX11] = await Promise.all([
    prepareProfile(options.profile, options.preferences),
    utf8Locale(),
    options.window.show && prefersX11(),
  ]);
  handOverFolder.prepare();
  const canKeep = await hasRoom(options.profile).catch(() => false);
  const dumps = join(options.profile, 'Crash Reports');
  const platform = isX11 ? ['--ozone-platform=x11'] : [];
  // They name the click that started the program. GNOME would take X11 dialogs for as old as that, and give them no keyboard.
  if (isX11) for (const name of ['DESKTOP_STARTUP_ID', 'XDG_ACTIVATION_TOKEN']) delete process.env[name];
  const child = spawn(program, [...browserSwitches(options), ...platform], {
    env: { ...process.env, ...locale, BREAKPAD_DUMP_LOCATION: dumps },
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    detached: true, // Ctrl+C in the terminal reaches only our process, which then closes the browser
  });
  const lastWords = keepLastWords(child.stderr!);
  await once(child, 'spawn').catch((cause: Error) => {
    throw new Error(`Chromium could not be started: ${cause.message}`, { cause });
  });
  const exited = once(child, 'exit').then(([code]) => {
    handOverFolder.delete();
    return { crashed: code !== 0 };
  });
  const pipe = new Pipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const session = pipe.session();

  const targetId = await Promise.race([keepOnlyFirstPage(session), exited.then(() => undefined)]);
  if (!targetId) throw new Error(whyNoWindow(lastWords()));
  const [{ sessionId }, { product }] = await Promise.all([
    session.send('Target.attachToTarget', { targetId, flatten: true }),
    session.send('Browser.getVersion'),
    // A crashed page's memory holds the documents. No switch stops its dump, but the lack of the folder made at the start does.
    rm(dumps, { recursive: true, force: true }).catch(console.error),
  ]);

  const close = async () => {
    session.send('Browser.close').catch(ignoreGone);
    const limit = setTimeout(() => killWithHelpers(child), CLOSING_LIMIT_MS);
    await exited;
    clearTimeout(limit);
  };
  return {
    processId: child.pid!,
    version: product.split('/').at(-1)!,
    hasOurPreferences,
    canKeep,
    session,
    page: pipe.session(sessionId),
    targetId,
    handOverFolder,
    isSnap: isSnap(program),
    exited,
    close,
  };
}

/** Answers the page that the browser opens by itself, and closes every later one. */
function keepOnlyFirstPage(session: Session): Promise<string> {
  return new Promise(resolve => {
    let first: string | undefined;
    session.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
      if (type !== 'page') return;
      resolve((first ??= targetId));
      if (targetId !== first) session.send('Target.closeTarget', { targetId }).catch(ignoreGone);
    });
    session.send('Target.setDiscoverTargets', { discover: true }).catch(ignoreGone);
  });
}

/** The browser says much on standard error. It matters only when it doesn't start, or with PELLIX_LOG set. */
function keepLastWords(stderr: Readable): () => string {
  let text = '';
  stderr.setEncoding('utf8').on('data', (more: string) => {
    if (process.env.PELLIX_LOG) process.stderr.write(more);
    text = (text + more).slice(-1000);
  });
  return () => text.trim();
}

/** The two usual reasons get a sentence of ours: the browser's own advice is a switch that the user can't give. */
function whyNoWindow(lastWords: string): string {
  if (lastWords.includes('Missing X server')) return 'No screen was found. Start the program from within a desktop session.';
  if (lastWords.includes('No usable sandbox')) {
    return 'Chromium cannot set up its sandbox here. Install the package "chromium-sandbox", or allow unprivileged user namespaces.';
  }
  return `Chromium ended before its window came. ${lastWords}`.trim();
}

function killWithHelpers(child: ChildProcess): void {
  try {
    process.kill(-child.pid!, 'SIGKILL');
  } catch {
    // It has just gone.
  }
}
