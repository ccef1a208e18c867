// Starts the real application without showing it, in a user-data folder of its own, and hands out its page.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { programFolder } from '../../src/main/programFolder';

export interface StartOptions {
  args?: string[];
  /** A folder that outlives this run; without one, a new folder that `stop` removes. */
  userData?: string;
  env?: NodeJS.ProcessEnv;
}

export interface RunningApplication {
  page: Page;
  userData: string;
  /** Ends the program without a question about unsaved work; "SIGKILL" leaves it no time for anything. */
  stop(signal?: NodeJS.Signals): Promise<void>;
}

export async function startApplication({ args = [], userData: given, env }: StartOptions = {}): Promise<RunningApplication> {
  const userData = given ?? mkdtempSync(join(tmpdir(), 'pellix-test-'));
  const portFile = join(userData, 'browser/DevToolsActivePort');
  rmSync(portFile, { force: true });
  const program = spawn(process.execPath, [join(programFolder, 'scripts/start.mjs'), ...args], {
    env: { ...process.env, PELLIX_DATA: userData, PELLIX_TEST: '1', ...env },
    stdio: ['ignore', 2, 2],
  });
  const ended = once(program, 'exit');

  let port: string | undefined;
  while (!(port = readPort(portFile))) {
    if (program.exitCode !== null) throw new Error(`The application ended with ${program.exitCode} before its window came.`);
    await sleep(20);
  }
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const context = browser.contexts()[0]!;
  const page = context.pages()[0] ?? (await context.waitForEvent('page'));
  page.on('dialog', () => {}); // the program answers them; without a listener Playwright would
  await page.waitForURL(/^https:/);

  return {
    page,
    userData,
    async stop(signal = 'SIGTERM') {
      program.kill(signal);
      await ended;
      await browser.close();
      if (!given) rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

function readPort(file: string): string | undefined {
  try {
    return /^(\d+)\n/.exec(readFileSync(file, 'utf8'))?.[1];
  } catch {
    return undefined;
  }
}
