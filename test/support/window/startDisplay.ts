// A screen that nobody sees, with a window manager: for what only a real window shows, such as the browser's own shortcuts.
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';

export interface Display {
  /** For `startApplication`, which then shows its window on this screen. */
  env: NodeJS.ProcessEnv;
  /** Runs an X11 program such as xdotool, and answers what it prints. */
  run(program: string, ...args: string[]): Promise<string>;
  /** The ids of the open windows, the oldest first. */
  windows(): Promise<string[]>;
  stop(): void;
}

export async function startDisplay(): Promise<Display> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp', '-noreset'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const stop = () => void server.kill(); // the window manager goes with its screen
  process.on('exit', stop);
  const [number] = await once(server.stdout, 'data');
  const env = { DISPLAY: `:${String(number).trim()}`, WAYLAND_DISPLAY: '', XDG_SESSION_TYPE: 'x11', PELLIX_TEST: 'shown' };
  const options = { env: { ...process.env, ...env } };
  const run = async (program: string, ...args: string[]) => (await promisify(execFile)(program, args, options)).stdout.trim();
  const clientList = () => run('xprop', '-root', '_NET_CLIENT_LIST');

  spawn('openbox', [], { ...options, stdio: 'ignore' });
  while (!(await clientList()).includes('WINDOW')) await sleep(20);
  return { env, run, windows: async () => (await clientList()).match(/0x[0-9a-f]+/g) ?? [], stop };
}
