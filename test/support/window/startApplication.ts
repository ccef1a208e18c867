// Starts the real application in a user-data folder of its own, and hands out its page and its scripted system.
import { spawn, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { programFolder } from '../../../src/main/programFolder';
import { ScriptedSystem } from './ScriptedSystem';

export interface StartOptions {
  args?: string[];
  /** A folder that outlives this run; without one, a new folder that `stop` removes. */
  userData?: string;
  /** With PELLIX_TEST "shown" and a DISPLAY, the window is shown. */
  env?: NodeJS.ProcessEnv;
}

export interface RunningApplication {
  /** It can't be reloaded or navigated: the program takes that for the user closing the window. */
  page: Page;
  userData: string;
  /** Of the main process. */
  processId: number;
  /** Answers the system's dialogs, and keeps what was printed and which links were opened. */
  system: ScriptedSystem;
  /** The exit code, or null after a signal that left no time for one. */
  ended: Promise<number | null>;
  /** Does what the close button of the window's frame does. */
  closeWindow(): Promise<void>;
  /** Crashes the page, and answers that of the window that opens in its place. */
  crashPage(): Promise<Page>;
  /** Ends the browser as the end of a session does, and answers the page that comes after it. */
  endBrowser(): Promise<Page>;
  /** Ends the program without a question about unsaved work; "SIGKILL" leaves it no time for anything. */
  stop(signal?: NodeJS.Signals): Promise<void>;
}

/** Runs the program, and leaves it to itself. */
export function spawnProgram(args: string[], env: NodeJS.ProcessEnv): ChildProcess {
  return spawn(process.execPath, [join(programFolder, 'test/support/launchForTests.mjs'), ...args], {
    // Without a session bus the user's own keyring is left alone.
    env: { ...process.env, DBUS_SESSION_BUS_ADDRESS: 'disabled:', ...env },
    stdio: ['ignore', 2, 2],
  });
}

export async function startApplication({ args = [], userData: given, env }: StartOptions = {}): Promise<RunningApplication> {
  const userData = given ?? mkdtempSync(join(tmpdir(), 'pellix-test-'));
  const portFile = join(userData, 'browser/DevToolsActivePort');
  const system = new ScriptedSystem();
  rmSync(portFile, { force: true });
  // On a screen, the desktop's own print dialog would wait for an answer that no test gives.
  const hidden = { PELLIX_TEST: 'hidden', DISPLAY: '', WAYLAND_DISPLAY: '' };
  const program = spawnProgram(args, { PELLIX_DATA: userData, PATH: await system.start(), ...hidden, ...env });
  const ended = once(program, 'exit').then(([code]) => code as number | null);
  const stopWithTests = () => program.kill();
  process.on('exit', stopWithTests);
  let page = await connect(program, portFile);

  return {
    page,
    userData,
    processId: program.pid!,
    system,
    ended,
    async closeWindow() {
      const session = await page.context().newCDPSession(page);
      await session.send('Page.close');
    },
    async crashPage() {
      const session = await page.context().newCDPSession(page);
      rmSync(portFile);
      session.send('Page.crash').catch(() => {}); // never answered
      return (page = await connect(program, portFile));
    },
    async endBrowser() {
      const browser = browserProcesses(userData).find(id => !textOf(`/proc/${id}/cmdline`).includes('--type=')); // not a helper
      rmSync(portFile);
      process.kill(browser!, 'SIGTERM');
      return (page = await connect(program, portFile));
    },
    async stop(signal = 'SIGTERM') {
      program.kill(signal);
      await ended;
      process.off('exit', stopWithTests);
      // After SIGKILL the browser goes by itself, a moment later.
      while (browserProcesses(userData).length) await sleep(20);
      system.stop();
      if (!given) await rm(userData, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

async function connect(program: ChildProcess, portFile: string): Promise<Page> {
  let port: string | undefined;
  while (!(port = /^(\d+)\n/.exec(textOf(portFile))?.[1])) {
    if (program.exitCode !== null) throw new Error(`The application ended with ${program.exitCode} before its window came.`);
    await sleep(20);
  }
  // Playwright would otherwise set the browser's downloads, focus and colour scheme its own way.
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  const context = browser.contexts()[0]!;
  context.on('dialog', () => {}); // the program answers them; without a listener Playwright would
  const page = context.pages()[0] ?? (await context.waitForEvent('page'));
  await page.waitForURL(/^https:/);
  return page;
}

/** The ids of the browser's processes that work in this folder. */
export function browserProcesses(userData: string): number[] {
  const ids = readdirSync('/proc').filter(name => /^\d+$/.test(name));
  return ids.filter(id => textOf(`/proc/${id}/cmdline`).includes(`--user-data-dir=${userData}/`)).map(Number);
}

/** Empty for a file that isn't there. */
function textOf(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
